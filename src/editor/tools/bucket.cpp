// The tool that fills paint regions.
#include "editor/tool.h"

extern const ToolKind bucket_tool{
    .id = "bucket",
    .command = "vector::ToolBucket",
    .keys = canvas("k"),
    .find = {6, "Live Paint Bucket, Paint Bucket"},
    .icon = "paint-bucket",
    .label = tr("Bucket", "tool"),
    .name = tr("Paint bucket"),
    .description = tr("Click an area of a shape split into paint regions to fill it with the fill colour. Pro term: "
                      "Live Paint Bucket."),
    .hint = tr("Click an area of paint regions to fill it with the fill colour."),
};
