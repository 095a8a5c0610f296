// Files and answers from servers, over HTTPS alone.
#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

struct Request {
    std::string url;
    std::string agent;                 // who asks
    std::vector<std::string> headers;  // "Accept: application/json"
    bool allow_local = false;          // tests run a server on this computer, which speaks plain HTTP
};

// Hands on what the server sends, piece by piece, until all is there. An error of `take` ends the request. Blocks its
// thread; when told to stop, it ends at once, also while it looks up a name or connects.
Result<void> fetch(const Request& request, const std::function<Result<void>(std::string_view)>& take,
                   std::stop_token stop = {});

bool is_https(std::string_view url);
inline constexpr const char* not_https = "an update file is not offered over HTTPS";
