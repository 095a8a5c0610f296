// The objects of a drawing and the drawing itself. Copies share every object that an edit did not touch.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "document/effects/effect.h"
#include "document/finder.h"
#include "document/list.h"
#include "document/movement.h"
#include "document/shared.h"
#include "document/text/text_object.h"
#include "geometry/shape.h"
#include "raster/picture.h"

struct Node;
using Nodes = List<Node>;  // bottom first

struct Layer {
    Nodes children;
    Color color;
    bool is_template = false;

    bool operator==(const Layer&) const = default;
    static const json::Record& record();
};
struct Group {
    Nodes children;
    bool knockout = false, isolated = false;

    bool operator==(const Group&) const = default;
    static const json::Record& record();
};
struct PathObject {
    Path path;
    FillRule fill_rule = FillRule::non_zero;
    Appearance appearance;

    bool operator==(const PathObject&) const = default;
    static const json::Record& record();
};
struct ShapeObject {
    LiveShape shape;
    Appearance appearance;

    bool operator==(const ShapeObject&) const = default;
    static const json::Record& record();
};

struct EmbeddedSource {
    std::string asset;  // its key in the drawing

    bool operator==(const EmbeddedSource&) const = default;
    static const json::Record& record();
};
struct LinkedSource {
    std::string path;
    std::optional<std::string> cached;  // the key of an asset with a copy of the file

    bool operator==(const LinkedSource&) const = default;
    static const json::Record& record();
};
struct ImageSource : std::variant<EmbeddedSource, LinkedSource> {
    using variant::variant;
    static const json::Tagged& record();
};
struct ImageObject {
    ImageSource source;
    Rect rect;
    std::uint32_t pixel_width = 0, pixel_height = 0;
    std::shared_ptr<const raster::Picture> pixels = {};  // what an effect drew, in place of the source; in no file

    bool operator==(const ImageObject&) const = default;
    static const json::Record& record();
};

struct ClipGroup {
    Shared<Node> clip;  // its outline clips the children
    Nodes children;

    bool operator==(const ClipGroup&) const = default;
    static const json::Record& record();
};
struct Instance {
    Id symbol = 0;

    bool operator==(const Instance&) const = default;
    static const json::Record& record();
};

struct NodeKind : std::variant<Layer, Group, PathObject, ShapeObject, TextObject, ImageObject, ClipGroup, Instance> {
    using variant::variant;
    // Defined once: else every file that copies them takes a fifth longer to compile.
    NodeKind();
    NodeKind(const NodeKind&);
    NodeKind(NodeKind&&) noexcept;
    NodeKind& operator=(const NodeKind&);
    NodeKind& operator=(NodeKind&&) noexcept;
    ~NodeKind();
    bool operator==(const NodeKind&) const;
    static const json::Tagged& record();
};

struct OpacityMask {
    Shared<Node> node;
    bool invert = false;
    bool clip = true;

    bool operator==(const OpacityMask&) const = default;
    static const json::Record& record();
};

// What a group of bars or modules says, so that it can be edited again.
enum class CodeKind : std::uint8_t { qr, ean13, upc_a, code128 };
struct Code {
    CodeKind kind = CodeKind::qr;
    std::string text;

    bool operator==(const Code&) const = default;
    static const json::Record& record();
};

struct Node {
    Id id = 0;
    std::string name, note;
    bool visible = true, locked = false;
    Transform transform;  // to the parent's coordinates
    float opacity = 1;
    BlendMode blend = BlendMode::normal;
    std::optional<OpacityMask> mask;
    NodeKind kind;
    std::vector<Effect> effects;  // applied one after the other
    std::optional<Code> code;
    bool live_paint = false;                   // of a group: its areas and edges are painted one by one
    std::map<std::string, json::Value> extra;  // what newer programs wrote

    bool operator==(const Node&) const = default;
    static const json::Record& record();
};

// What a layer, group or clip group holds; null for all others. The clip of a clip group is not among them.
const Nodes* children(const Node& node);
Nodes* children(Node& node);
// The fills and strokes of a path, shape or text; null for all others.
const Appearance* appearance(const Node& node);
Appearance* appearance(Node& node);
bool is_live_paint_group(const Node& node);
bool is_template(const Node& layer);  // to draw after: faint, and in no file for others
// Whether new objects may go into this top-level layer: visible, not locked and no template.
bool is_editable_layer(const Node& layer);

struct Artboard {
    std::string name;
    Rect rect;
    std::optional<Color> background;  // none: transparent

    bool operator==(const Artboard&) const = default;
    static const json::Record& record();
};

// A picture or another embedded file.
struct Asset {
    std::string mime;
    Shared<std::string> data;

    bool operator==(const Asset&) const = default;
    static const json::Record& record();
};

using Assets = std::map<std::string, Shared<Asset>>;  // by the hash of their bytes

struct Symbol {
    Id id = 0;
    std::string name;
    Nodes children;

    bool operator==(const Symbol&) const = default;
    static const json::Record& record();
};
struct PatternDef {
    Id id = 0;
    std::string name;
    Rect tile;
    Nodes children;

    bool operator==(const PatternDef&) const = default;
    static const json::Record& record();
};

struct Document {
    std::uint32_t version = 1;
    std::vector<Artboard> artboards;
    Nodes layers;
    List<Symbol> symbols;
    List<PatternDef> patterns;
    Shared<Assets> assets = Assets();
    Id next_id = 1;
    std::map<std::string, json::Value> extra;
    Finder finder;               // no part of the value
    LastMovement last_movement;  // nor is this

    bool operator==(const Document&) const = default;
    static const json::Record& record();
};
