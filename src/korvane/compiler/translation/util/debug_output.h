#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_DEBUG_OUTPUT_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_DEBUG_OUTPUT_H_

namespace korvane::translation {

// Whether passes print what they do to standard output, for those who work on
// them. One switch for the process, off at first; threads may share it.
bool ShowsDebugOutput();
void SetDebugOutput(bool shows);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_DEBUG_OUTPUT_H_
