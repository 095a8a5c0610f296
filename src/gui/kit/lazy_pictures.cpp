#include "gui/kit/lazy_pictures.h"

#include "gui/window/app.h"

namespace gui {

Image LazyPictures::get(Object& owner, const std::string& name, std::move_only_function<Image()> make) {
    std::shared_ptr<Image>& picture = pictures_[name];
    if (!picture) {
        picture = std::make_shared<Image>();
        background(std::move(make)).then(Weak<Object>(owner), [picture](Object& owner, Image made) {
            *picture = std::move(made);
            owner.notify();
        });
    }
    return *picture;
}

}  // namespace gui
