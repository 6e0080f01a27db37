#ifndef KORVANE_COMPILER_TESTING_PICTURE_CASE_H_
#define KORVANE_COMPILER_TESTING_PICTURE_CASE_H_

#include <string>

#include "korvane/compiler/testing/pass_check.h"

namespace korvane {

// A program whose whole picture is what this code leaves in t9. It can read
// "__in", where the value at (x, y) is 10 * y + x. Blocks import what they
// read.
PassCase PictureCase(const std::string& code);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_PICTURE_CASE_H_
