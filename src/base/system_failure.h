// Why the system refused to read or write something, in words for the person drawing.
#pragma once

#include <cerrno>

#include "base/result.h"

std::unexpected<Error> system_failure(int code = errno);
