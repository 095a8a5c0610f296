// The pictures of drawings as pixels, decoded once for all threads that draw.
#pragma once

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "document/node.h"
#include "raster/picture.h"

class PictureCache {
public:
    // Null when the drawing has no such data, or data that is no picture: then the next call tries again.
    std::shared_ptr<const raster::Picture> picture(const Document& document, const std::string& key);

private:
    struct Entry {
        bool decoding = false;
        std::shared_ptr<const raster::Picture> picture;
    };
    std::mutex lock_;
    std::condition_variable decoded_;
    std::map<std::string, Entry> entries_;
};
