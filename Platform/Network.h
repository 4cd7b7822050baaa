#pragma once

#include "Platform/Clock.h"

#include <cstddef>
#include <string>

namespace platform {

struct NetworkRequest {
    std::string url;       ///< http, https or file
    std::string agentText; ///< how we introduce ourselves
    size_t largestReply = 256 * 1024 * 1024;
    Milliseconds timeout = Milliseconds(60'000); ///< for the whole of it
};

struct NetworkReply {
    std::string bytes;     ///< empty when the reply did not come whole
    int status = 0;        ///< what the server says of it, 200 when all is well; 0 for a file
    int error = 0;         ///< 0 when a reply came, whatever its status
    std::string errorText; ///< the error in words
};

/// Gets what the URL names from its source, past every cache, and waits for it.
NetworkReply readUrl(const NetworkRequest& request);

} // namespace platform
