/*
 * Checks how a stage is split into a program for the places and one that reads fetched pixels.
 * CheckKernel extracts the kernel from kStage, looks at the text of both programs, and runs the
 * kernel on a made-up shift picture to compare what it stores. Another test makes sure that a
 * stage with near reads stays untouched, and a table of stages checks the message for each
 * refusal. Default processor descriptions are used throughout, and the numbers expected here
 * follow from their sheets of 16 by 16 lanes.
 */
#include "korvane/compiler/translation/coordinate_kernel.h"

#include <memory>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/program_preparation.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

// Looks up how far away the pixels are that belong to a sheet.
constexpr char kStage[] =
    "input t0 <- __shift[x/16][y/16][0]; broadcast st0 <- t0, 0, 0, 16, 16;"
    "and st1 <- st0, 255; add st2 <- st1, 7;"
    "input t1 <- __in[x+st1][y*2+st2][0]; output __out[x][y][0] <- t1;";

// Declarations have to come before the code, and the terminating instruction is added here, so
// callers pass neither header nor end.
std::unique_ptr<Program> ReadStage(const std::string& code,
                                   const std::string& declarations = "") {
  auto program = ParseProgramFromString("[stage]\n!visa\n" + declarations +
                                        code + "\nterminate;\n");
  EXPECT_TRUE(program.ok()) << program.status();
  PrepareVisaProgram(program->get(), {}, {});
  return *std::move(program);
}

// What the coordinates are for the sheet in column x and row y.
int64_t ExpectedX(int64_t x, int64_t y) { return 16 * x + 3 * y + x; }
// The 32 is 16 rows times the scale of 2 in y*2, and 3 * y + x is what the shift picture holds for
// the sheet. For column 1 and row 2 the shift is 7, so x is 16 + 7 = 23 and y is 64 + 7 + 7 = 78.
int64_t ExpectedY(int64_t x, int64_t y) { return 32 * y + 3 * y + x + 7; }

// Compares what a kernel for the stage writes.
void CheckKernel(const std::string& declarations, const Picture& expected) {
  const std::unique_ptr<Program> stage = ReadStage(kStage, declarations);
  auto kernel = ExtractCoordinateKernel({}, stage.get());
  ASSERT_TRUE(kernel.ok()) << kernel.status();
  ASSERT_NE(kernel->program, nullptr);
  EXPECT_EQ(kernel->buffer_name, "__in");
  EXPECT_EQ(kernel->name, "__in.coordinates" + std::to_string(kernel->id));
  EXPECT_EQ(kernel->step_x, 16);
  EXPECT_EQ(kernel->step_y, 32);
  // The offsets have become 0 while the scale of 2 for y stays. As nothing needs the shift any
  // more, its broadcast has to be gone as well.
  EXPECT_THAT(stage->ToString(),
              HasSubstr("<- __in, x, 1, 0, 1, y, 2, 0, 1, 0;"));
  EXPECT_THAT(stage->ToString(), Not(HasSubstr("broadcast")));

  PassCase kernel_case;
  kernel_case.program = kernel->program->ToString();
  // Has to match the shift in ExpectedX and ExpectedY. It must also stay below 256, as the stage
  // masks it with 255.
  kernel_case.pictures["__shift"] = [](int64_t x, int64_t y, int64_t) {
    return 3 * y + x;
  };
  // The kernel is complete already, so it runs as it is.
  kernel_case.pass = [](Program*) {};
  kernel_case.results[kernel->name] = expected;
  CheckPass(kernel_case);
}

TEST(CoordinateKernelTest, ASheetComputesOnePlace) {
  CheckKernel("", [](int64_t x, int64_t y, int64_t) -> int64_t {
    // Each sheet owns four rows: y / 4 is its row among the sheets and y % 4 chooses x, y, z or 1.
    // Row 9 thus holds the z of sheet row 2.
    const int64_t values[] = {ExpectedX(x, y / 4), ExpectedY(x, y / 4), 0, 1};
    return values[y % 4];
  });
}

TEST(CoordinateKernelTest, LanesComputeAPlaceEach) {
  CheckKernel(".property __translator_option_fast_coordinate_kernel=1\n",
              [](int64_t x, int64_t y, int64_t) -> int64_t {
                const int64_t values[] = {ExpectedX(x, y / 4),
                                          ExpectedY(x, y / 4), 0, 1};
                return values[y % 4];
              });
}

// Masking with 127 gives a range of 127, within the 128 that lanes reach. The mask of 255 in
// kStage goes beyond it.
TEST(CoordinateKernelTest, LanesReachWhatIsNear) {
  const std::unique_ptr<Program> stage = ReadStage(
      "input t0 <- __shift[x/16][y/16][0]; broadcast st0 <- t0, 0, 0, 16, 16;"
      "and st1 <- st0, 127; input t1 <- __in[x+st1][y][0];"
      "output __out[x][y][0] <- t1;");
  const std::string before = stage->ToString();
  const auto kernel = ExtractCoordinateKernel({}, stage.get());
  ASSERT_TRUE(kernel.ok()) << kernel.status();
  EXPECT_EQ(kernel->program, nullptr);
  // Comparing the text shows that the stage is returned before any pass has run on it.
  EXPECT_EQ(stage->ToString(), before);
}

// The declarations are properties to set, and the error is a part of the message that is enough to
// tell the refusals apart.
struct RefusedCase {
  std::string declarations;
  std::string code;
  const char* error;
};

class RefusedCoordinateKernelTest : public testing::TestWithParam<RefusedCase> {
};

TEST_P(RefusedCoordinateKernelTest, SaysWhy) {
  const std::unique_ptr<Program> stage =
      ReadStage(GetParam().code, GetParam().declarations);
  const auto kernel = ExtractCoordinateKernel({}, stage.get());
  // A stage that is accepted by mistake has an empty message, so it fails here too.
  EXPECT_THAT(std::string(kernel.status().message()),
              HasSubstr(GetParam().error));
}

// The range of st1 is 255, so reads that use it count as too far away and reach the checks behind
// that decision.
constexpr char kShift[] =
    "input t0 <- __shift[x/16][y/16][0]; broadcast st0 <- t0, 0, 0, 16, 16;"
    "and st1 <- st0, 255;";

// Two stages fail within an element for different reasons. In the first the offset is 2 * st1 + 1,
// always odd, so it can't be divided by 2. Its range of 510 counts as 255, which is still too far.
// In the second the offset is a multiple of 3, but 16 lanes are not. The last two need the option
// for a place in each lane, as the messages come from vectorizing: one broadcasts from 8, 8
// instead of 16, 16, the other reads the shift at x/8.
INSTANTIATE_TEST_SUITE_P(
    Stages, RefusedCoordinateKernelTest,
    testing::Values(
        RefusedCase{"",
                    std::string(kShift) +
                        "input t1 <- __in[x+st1][y][0]; input t2 <- "
                        "__in[x][y+st1][0]; add t3 <- t1, t2; output "
                        "__out[x][y][0] <- t3;",
                    "Multiple gather instructions"},
        RefusedCase{"",
                    std::string(kShift) +
                        "mov t3 <- 0; loop st3 <- 0, 3, 1; input t1 <- "
                        "__in[x+st1][y][0]; add t3 <- t3, t1; endloop; output "
                        "__out[x][y][0] <- t3;",
                    "inside of a loop/if block"},
        RefusedCase{"",
                    std::string(kShift) +
                        "input t1 <- __in[y+st1][x][0]; output "
                        "__out[x][y][0] <- t1;",
                    "[x+st0][y+st1][st2] is supported"},
        RefusedCase{"",
                    std::string(kShift) +
                        "mad st1 <- st1, 2, 1; input t1 <- "
                        "__in[(x+st1)/2][y][0]; output __out[x][y][0] <- t1;",
                    "within an element"},
        RefusedCase{"",
                    std::string(kShift) +
                        "mul st1 <- st1, 3; input t1 <- __in[(x+st1)/3][y][0]; "
                        "output __out[x][y][0] <- t1;",
                    "within an element"},
        RefusedCase{"",
                    std::string(kShift) +
                        "input.b32 t1 <- __in[x+st1][y][0]; output.b32 "
                        "__out[x][y][0] <- t1;",
                    "more than 16 bits"},
        RefusedCase{"",
                    std::string(kShift) +
                        "input t1 <- __in[x+st1][y][0]; input t2 <- "
                        "__in[x][y][0]; add t3 <- t1, t2; output "
                        "__out[x][y][0] <- t3;",
                    "Can't also read the image"},
        RefusedCase{".property __translator_option_subsample_rate=2\n",
                    std::string(kShift) + "input t1 <- __in[x+st1][y][0]; aadd "
                                          "__out[x/4][y/4][0] <- t1;",
                    "subsample_rate doesn't suit"},
        RefusedCase{".property __translator_option_supersample_rate=2\n",
                    std::string(kShift) +
                        "input t1 <- __in[x+st1][y][0]; output "
                        "__out[x/2][y][0] <- t1;",
                    "supersample_rate doesn't suit"},
        RefusedCase{".property __translator_option_fast_coordinate_kernel=1\n",
                    "input t0 <- __shift[x/16][y/16][0]; broadcast st0 <- t0, "
                    "0, 0, 8, 8; and st1 <- st0, 255; input t1 <- "
                    "__in[x+st1][y][0]; output __out[x][y][0] <- t1;",
                    "Broadcast is only vectorizable"},
        RefusedCase{".property __translator_option_fast_coordinate_kernel=1\n",
                    "input t0 <- __shift[x/8][y/16][0]; broadcast st0 <- t0, "
                    "0, 0, 16, 16; and st1 <- st0, 255; input t1 <- "
                    "__in[x+st1][y][0]; output __out[x][y][0] <- t1;",
                    "Vectorizable input instruction"}));

}  // namespace
}  // namespace korvane::translation
