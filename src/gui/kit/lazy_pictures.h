// Pictures that a view shows once they are ready.
//
//     El shown = row().size(132);
//     if (const Image image = pictures.get(*this, "card", [] { return draw_card(); })) shown.add(picture(image));
#pragma once

#include <functional>
#include <map>
#include <string>

#include "gui/core/entity.h"
#include "gui/element/element.h"

namespace gui {

class LazyPictures {
public:
    // Null until another thread has made it; then the owner renders again. One that can't be made stays null.
    Image get(Object& owner, const std::string& name, std::move_only_function<Image()> make);

private:
    std::map<std::string, std::shared_ptr<Image>> pictures_;
};

}  // namespace gui
