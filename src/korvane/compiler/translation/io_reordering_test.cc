#include "korvane/compiler/translation/io_reordering.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

constexpr char kCode[] =
    "input t0 <- __second[x][y][0]; input t1 <- __first[x][y+1][0]; input t2 "
    "<- __first[x][y][0]; add t3 <- t0, t1; add t3 <- t3, t2; output "
    "__out[x][y][0] <- t3;";

TEST(IoReorderingTest, RowsOfLanesReadOneBufferAfterTheOther) {
  for (const bool is_array : {true, false}) {
    PassCase pass_case = MakePreparedCase(kCode, [&](Program* program) {
      common::hardware::StencilProcessorDescription processor;
      if (!is_array) processor.simd_height = 1;
      ReorderIo(program, processor);
    });
    for (const char* name : {"__first", "__second"}) {
      pass_case.pictures[name] = pass_case.pictures["__in"];
    }
    pass_case.code =
        testing::ContainsRegex(is_array ? "input t0.*input t1.*input t2"
                                        : "input t2.*input t1.*input t0");
    CheckPass(pass_case);
  }
}

}  // namespace
}  // namespace korvane::translation
