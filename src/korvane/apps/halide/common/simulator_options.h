#ifndef KORVANE_APPS_HALIDE_COMMON_SIMULATOR_OPTIONS_H_
#define KORVANE_APPS_HALIDE_COMMON_SIMULATOR_OPTIONS_H_

#include <string>

namespace korvane::halide {

// Passes options on to the software of the image processor, which reads them
// when its session begins: "<key0>:<value0>,<key1>:<value1>,...", as in the
// flag simulator_options. A text with an error is logged, and none of it is
// used.
//
// The flag dump_to_lumbra adds the test's output folder as "dump_path", and
// takes precedence over one in the text.
void ApplySimulatorOptions(const std::string& text);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_COMMON_SIMULATOR_OPTIONS_H_
