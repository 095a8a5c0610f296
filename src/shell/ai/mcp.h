// The Model Context Protocol, which assistants speak with the programs that they start: one JSON message a line.
// Answers what is asked about the tools, and passes their calls on to the running application.
#pragma once

#include <iosfwd>

#include "shell/ai/forward.h"

void serve_mcp(std::istream& in, std::ostream& out, ai::Forwarder app);  // until the input ends
