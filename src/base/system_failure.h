// Why the system refused to read or write something, in words for the person drawing.
#pragma once

#include <cerrno>

#include "base/result.h"

inline constexpr Tr no_such_file = tr("there is no such file or folder");

std::unexpected<Error> system_failure(int code = errno);
