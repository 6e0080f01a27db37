/*
 * Wraps code that leaves its result in t9 into a case, to which the caller must still add the
 * pass.
 */
#include "korvane/compiler/testing/picture_case.h"

namespace korvane {

PassCase PictureCase(const std::string& code) {
  PassCase pass_case;
  // The code comes without its last semicolon.
  pass_case.program = code + ";\noutput __out[x][y][0] <- t9;";
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return 10 * y + x;
  };
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  return pass_case;
}

}  // namespace korvane
