/*
 * Loads sheets that reach two elements beyond each edge of a small image, and compares what the
 * program outputs with values from plain functions. One function per method maps a place outside
 * to the one inside that stands for it, and both the picture and the expected output go through
 * it. A PassCase carries program, picture, edge symbols, passes and results to CheckPass. A
 * separate test gives the mirror pass a load with shifts, which it refuses.
 */
#include "korvane/compiler/machine_specific/emulate_image_padding.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;
using testing::HasSubstr;

// A sheet of 20 columns that starts at element 30 has 14 inside the image and 6 beyond it, so
// neither part is empty.
constexpr int64_t kWidth = 44;
constexpr int64_t kHeight = 30;

// A pipeline with the buffer "__in", for programs that ask for its padding.
class PaddedPipeline {
 public:
  explicit PaddedPipeline(const BufferPadding& padding) {
    pipeline_.AddBuffer("__in", PipelineBuffer::INPUT_OUTPUT)
        ->set_padding(padding);
  }
  // For the pass only: the program does not belong to the pipeline.
  template <typename Pass>
  void Run(Program* program) {
    program->set_pipeline(&pipeline_);
    Pass(program).Translate();
    // The pipeline dies with this object, which can be before the program does, so the program
    // must not keep the pointer.
    program->set_pipeline(nullptr);
  }

 private:
  Pipeline pipeline_;
};

// The place in an image of this size that stands for one outside.
int64_t Mirror(int64_t place, int64_t size) {
  // With size 44, -2 becomes 1 and 45 becomes 88 - 1 - 45 = 42. One reflection is enough from
  // -size to 2 * size - 1.
  return place < 0 ? -1 - place : place < size ? place : 2 * size - 1 - place;
}
int64_t MirrorInterior(int64_t place, int64_t size) {
  // The outermost element isn't doubled: -1 becomes 1, and 44 becomes 88 - 2 - 44 = 42.
  return place < 0 ? -place : place < size ? place : 2 * size - 2 - place;
}
int64_t Repeat(int64_t place, int64_t size) {
  return base::remainder_round_minus_inf(place, size);
}

struct PaddingCase {
  const char* name;
  PaddingMethod method;
  int64_t (*place)(int64_t place, int64_t size);
  // The first elements at the left edge.
  std::vector<int64_t> columns;
};

class ImagePaddingTest : public testing::TestWithParam<PaddingCase> {};

// Every step loads two columns and rows more on each side.
TEST_P(ImagePaddingTest, ContinuesTheImage) {
  PassCase window;
  window.program = R"(
.buffer __in IN[0].b16 1/1:1/1 [-2..2][-2..2][0..0][0..0][0..0] 0 1 16
ldsheet interlock0, s0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
stall s1 <- interlock0, s0;
shift t0 <- s1, 4, 4;
mad t1 <- s1, 3, t0;
output __out[x][y][0] <- t1;
)";
  const PaddingCase& c = GetParam();
  const auto value = [&c](int64_t x, int64_t y) {
    // Columns stay below 100, so each element has its own value, and even four times the largest,
    // 2943, fits 16 bits.
    return 100 * c.place(y, kHeight) + c.place(x, kWidth);
  };
  window.pictures["__in"] = [&value](int64_t x, int64_t y, int64_t) {
    return value(x, y);
  };
  // As positions of the program, which see the element 2 places before them.
  const std::pair<const char*, int64_t> kEdges[] = {
      {"left", 2}, {"top", 2}, {"right", kWidth + 2}, {"bottom", kHeight + 2}};
  // The end is exclusive: position 46 sees column 44, the first beyond the image.
  for (const auto& [edge, place] : kEdges) {
    const std::string symbol =
        common::software::MakeInputSymbolName("test", "__in", edge);
    window.symbols[symbol] = place;
  }
  window.pass = [&c](Program* program) {
    PaddedPipeline pipeline({c.method, 0, {}});
    pipeline.Run<EmulateMirrorPadding>(program);
    pipeline.Run<EmulateRepeatImagePadding>(program);
  };
  window.code = testing::ContainsRegex("(ldsheet(.|\n)*){4}");
  window.results["__out"] = [&value](int64_t x, int64_t y, int64_t) {
    // Lane 0 holds the element at x - 2, and the shift by 4 brings the one at x + 2.
    return 3 * value(x - 2, y - 2) + value(x + 2, y + 2);
  };
  CheckPass(window);
  for (size_t i = 0; i < c.columns.size(); ++i) {
    // The picture and the expected output share c.place, so these numbers check it by itself. In
    // row 0 the value is the column alone.
    EXPECT_EQ(value(static_cast<int64_t>(i) - 2, 0), c.columns[i]);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Methods, ImagePaddingTest,
    testing::Values(PaddingCase{"MirrorsImage",
                                PaddingMethod::MIRROR_IMAGE,
                                Mirror,
                                {1, 0, 0, 1, 2}},
                    PaddingCase{"MirrorsInterior",
                                PaddingMethod::MIRROR_INTERIOR,
                                MirrorInterior,
                                {2, 1, 0, 1, 2}},
                    PaddingCase{"RepeatsImage",
                                PaddingMethod::PERIODIC,
                                Repeat,
                                {42, 43, 0, 1, 2}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ImagePaddingTest, NeedsWholeSheets) {
  const auto program = ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
ldsheet interlock0, s0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 2, 2;
stall s1 <- interlock0, s0;
)");
  PaddedPipeline pipeline({PaddingMethod::MIRROR_IMAGE, 0, {}});
  // Input 12, counted from 0 at the buffer, is the first of the two shifts at the end.
  EXPECT_DEATH(pipeline.Run<EmulateMirrorPadding>(program.get()),
               "12 of ldsheet");
}

}  // namespace
}  // namespace korvane::translation
