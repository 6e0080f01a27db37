/*
 * One atomic flag backs both functions, so a thread may set it while others read it.
 */
#include "korvane/compiler/translation/util/debug_output.h"

#include <atomic>

namespace korvane::translation {
namespace {

std::atomic<bool> shows_debug_output = {false};

}  // namespace

bool ShowsDebugOutput() { return shows_debug_output; }

void SetDebugOutput(bool shows) { shows_debug_output = shows; }

}  // namespace korvane::translation
