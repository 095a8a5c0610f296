#include "render/pictures.h"

#include "pictures/decode.h"

std::shared_ptr<const raster::Picture> PictureCache::picture(const Document& document, const std::string& key) {
    const auto asset = document.assets->find(key);
    if (asset == document.assets->end()) return nullptr;

    std::unique_lock guard(lock_);
    Entry& entry = entries_[key];  // stays where it is
    decoded_.wait(guard, [&] { return !entry.decoding; });
    if (entry.picture) return entry.picture;

    entry.decoding = true;
    guard.unlock();
    const auto image = decode_image(*asset->second->data);
    std::shared_ptr<const raster::Picture> picture;
    if (image) picture = raster::Picture::from_rgba(image->width, image->height, image->rgba);
    guard.lock();
    entry.decoding = false;
    entry.picture = picture;
    decoded_.notify_all();
    return picture;
}
