// The connections to servers, as their client has them.

#pragma once

namespace client_lines {

void install();   // once, when the broker starts

}   // namespace client_lines
