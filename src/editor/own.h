// What a feature keeps with something that many share, without a line in its header.
#pragma once

#include <memory>
#include <unordered_map>

#include "gui/core/entity.h"

// Has a value of each type. A type that one file alone knows stands there in an unnamed namespace: two types of one
// name would share their value.
class Owner {
public:
    template <class T>
    T& own() const {
        std::shared_ptr<void>& value = values_[gui::type_id<T>()];
        if (!value) value = std::make_shared<T>();
        return *static_cast<T*>(value.get());
    }

private:
    mutable std::unordered_map<gui::TypeId, std::shared_ptr<void>> values_;
};
