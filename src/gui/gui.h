// All that a view needs.
#pragma once

#include "gui/core/action.h"
#include "gui/core/entity.h"
#include "gui/core/event.h"
#include "gui/core/style.h"
#include "gui/element/element.h"
#include "gui/window/app.h"
#include "gui/window/painter.h"
#include "gui/window/window.h"
