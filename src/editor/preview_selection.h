// What is selected while a preview is shown: a copy that is being dragged stands for its original.
#pragma once

#include <vector>

#include "document/node.h"

struct PreviewSelection {
    std::vector<Id> ids;
};
