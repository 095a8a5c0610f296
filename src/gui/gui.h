// All that a view needs.
#pragma once

#include "gui/core/action.h"
#include "gui/core/app.h"
#include "gui/core/entity.h"
#include "gui/core/style.h"
#include "gui/element/element.h"
#include "gui/element/event.h"
#include "gui/element/window.h"
#include "gui/paint/painter.h"
