#ifndef KORVANE_COMPILER_TESTING_PASS_CHECK_H_
#define KORVANE_COMPILER_TESTING_PASS_CHECK_H_

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>

#include "gmock/gmock.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/testing/program_pictures.h"
#include "korvane/interfaces/hardware/hw_config.h"

// How passes of the compiler are tested: a program must write the same pictures
// before and after them.
//
//   PassCase sum;
//   sum.program = R"(
//   input t0 <- __in[x][y][0];
//   mul t1 <- t0, 3;
//   add t2 <- t0, 1;
//   output __out[x][y][0] <- t2;)";
//   sum.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
//     return 10 * y + x;
//   };
//   sum.pass = [](Program* program) {
//     DeadCodeElimination(program).Translate();
//   };
//   sum.code = Not(HasSubstr("mul"));
//   CheckPass(sum);
namespace korvane {

struct PassCase {
  using Pass = std::function<void(Program*)>;
  // Only its code. Buffers are declared as it uses them, but for those with an
  // address, and what sheets do not show. Or all of a program, from its
  // "[name]" on.
  std::string program;
  // What its inputs and tables hold, by their names.
  std::map<std::string, Picture> pictures;
  // Parameters that the host would tell.
  std::map<std::string, int64_t> symbols;
  // Passes that have to come before.
  Pass prepare;
  Pass pass;
  // The positions for which the program runs, before and after a pass that
  // changes what they stand for.
  struct Region {
    int32_t width = 48;
    int32_t height = 32;
  };
  Region region;
  Region region_after;
  // Types of registers whose numbers the pass chooses. Others can have one
  // number and different values, as long as the program knows them apart.
  std::set<RegisterType> allocated;
  // Of the processor.
  common::hardware::IsaVersion isa_version =
      common::hardware::IsaVersion::PELMAR;
  // A pass that does nothing also keeps all results: this says what it has
  // done. It sees the code as CodeOf() gives it.
  testing::Matcher<std::string> code = testing::_;
  // Buffers that only the program itself needed, and that it no longer has.
  std::set<std::string> removed_buffers;
  // What the program must write, by buffer: pictures to look at with the eyes
  // of its author. Others are only compared.
  std::map<std::string, Picture> results;
};

// Runs the program with and without the pass on a picture of 48 x 32 positions,
// or what the case says, sheet by sheet unless it moves by itself. Fails the
// test unless both write the same elements and texts. The pass may make two
// elements of each in a buffer: the low half, then the high one.
void CheckPass(const PassCase& pass_case);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_PASS_CHECK_H_
