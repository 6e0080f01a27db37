/*
 * Runs JoinOutputs on short programs and checks whether the local memory of the image turns up in
 * the code. Each case pairs a program with the expected choice and gives the test its name; the
 * text __out.elements tells the two results apart.
 */
#include "korvane/compiler/translation/output_joining.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

struct JoinCase {
  const char* name;
  const char* code;
  bool is_joined = true;
};

class JoinOutputsTest : public testing::TestWithParam<JoinCase> {};

TEST_P(JoinOutputsTest, WritesWhatTheBlocksDid) {
  // Joining just refers to the memory by its name, so the buffers are declared again before the
  // code is checked.
  PassCase pass_case = MakePreparedCase(GetParam().code, [](Program* program) {
    JoinOutputs(program);
    DeclareBuffersAgain(program);
  });
  if (GetParam().is_joined) {
    pass_case.code = HasSubstr("__out.elements");
  } else {
    pass_case.code = Not(HasSubstr("__out.elements"));
  }
  CheckPass(pass_case);
}

// In the joined cases two blocks can write one component, an offset comes from a register, or a
// store may clear an element of another output. For example, components 2 and 3 in front of a loop
// over 1 and 2 share component 2. In the others, component 0 is apart from 1 and 2, or the block
// has values for both x offsets of what it writes: st0 + 1 computed twice in a block counts as one
// component.
INSTANTIATE_TEST_SUITE_P(
    Outputs, JoinOutputsTest,
    testing::Values(JoinCase{"InFrontOfALoopAndInIt", R"(
input t0 <- __in[x][y][0];
output __out[x*2][y][0] <- t0;
loop st0 <- 0, 3, 1;
add t0 <- t0, st0;
output __out[x*2+1][y][0] <- t0;
endloop;
)"},
                    JoinCase{"AtPlacesThatALoopChooses", R"(
loop st0 <- 0, 2, 1;
loop st1 <- 0, 3, 1;
input t0 <- __in[x+st1][y+st0][0];
output __out[x*2+st0][y*3+st1][1] <- t0;
endloop;
endloop;
)"},
                    JoinCase{"OfAComponentThatALoopChooses", R"(
output __out[x][y][2] <- x;
output __out[x][y][3] <- y;
loop st0 <- 1, 3, 1;
output __out[x][y][st0] <- st0;
endloop;
)"},
                    JoinCase{"OfComponentsThatMayBeTheSame", R"(
loop st0 <- 0, 3, 1;
sub st1 <- 2, st0;
output __out[x*2][y][st0] <- x;
output __out[x*2+1][y][st1] <- st0;
endloop;
)"},
                    JoinCase{"OfAComponentWithAnotherBetweenItsElements", R"(
loop st0 <- 0, 3, 1;
and st1 <- st0, 1;
output __out[x*2][y][1] <- x;
output __out[x*2][y][st1] <- y;
output __out[x*2+1][y][st1] <- st0;
output __out[x*2+1][y][1] <- y;
endloop;
)"},
                    JoinCase{"OfAComponentThatTwoBlocksCompute", R"(
loop st0 <- 0, 3, 1;
and st1 <- st0, 1;
loop st2 <- 0, 2, 1;
and st3 <- st0, 1;
output __out[x*2][y][st1] <- x;
output __out[x*2+1][y][st3] <- st2;
endloop;
endloop;
)"},
                    JoinCase{"OfOtherComponents", R"(
output __out[x][y][0] <- x;
loop st0 <- 1, 3, 1;
output __out[x][y][st0] <- st0;
endloop;
)",
                             false},
                    JoinCase{"OfAComponentThatIsComputedTwice", R"(
loop st0 <- 0, 3, 1;
add st1 <- st0, 1;
output __out[x*2][y][st1] <- x;
add st2 <- st0, 1;
output __out[x*2+1][y][st2] <- st0;
endloop;
)",
                             false},
                    JoinCase{"OfWholeComponentsThatMayBeTheSame", R"(
loop st0 <- 0, 3, 1;
output __out[x*2][y][st0] <- x;
output __out[x*2+1][y][st0] <- y;
output __out[x*2][y][1] <- st0;
output __out[x*2+1][y][1] <- 5;
endloop;
)",
                             false},
                    JoinCase{"InOneBlock", R"(
loop st0 <- 0, 3, 1;
output __out[x*2][y][st0] <- x;
output __out[x*2+1][y][st0] <- st0;
endloop;
)",
                             false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
