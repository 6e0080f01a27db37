/*
 * Runs the calculator on small pipelines written as program text and checks the size that it
 * leaves in a buffer. A case builds its pipeline, lets Calculate() fill in the preferred sizes and
 * looks the buffer up by name; SizeOfX does all of that for two stages that share __x. The
 * expected row counts fit stages that advance in steps of 16 rows, where a row has to stay until
 * its last reader is past it. CheckReaders is tried on its own, without a calculation.
 */
#include "korvane/compiler/mapping/buffer_size_calculator.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using common::hardware::LineBufferSize;
using common::hardware::MAPPING_FULLWIDTH;
using common::hardware::MAPPING_SLIDING;

class BufferSizeCalculatorTest : public testing::Test {
 protected:
  BufferSizeCalculatorTest() {
    // The threadsafe style runs the test again from its start in a new process, so the code in
    // front of a death check is executed there, too.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
  }

  // Of a pipeline whose stage b reads __x.
  LineBufferSize SizeOfX(int32_t first_row = 0, int32_t last_row = 0) {
    // A new pipeline for each call: buffers that have a size keep it, so a second calculation on
    // the same one would show nothing of changed options.
    const TestPipeline pipeline =
        MakeImagePipeline(TwoStages(first_row, last_row), 640, 480);
    // With an empty text the property is not set at all, which differs from asking for 0 rows.
    if (!extra_rows_.empty()) {
      pipeline->FindStageById(1)->program()->properties().SetStringProperty(
          "__translator_option_fb_extra_rows", {extra_rows_});
    }
    BufferSizeCalculator({}, options_, pipeline.get()).Calculate();
    return pipeline->FindBufferByProgramBufferName("__x")->preferred_size();
  }

  // Tests change these two between calls of SizeOfX, which reads them anew each time.
  translation::TranslatorOptions options_;
  std::string extra_rows_;
};

// At 16 rows a step, the reader's second step needs rows 15 to 32. Row 32 comes with the writer's
// third step, which goes on to row 47, and 15 to 47 are 33 rows. Alignment makes 36 of them, the
// next multiple of four.
TEST_F(BufferSizeCalculatorTest, KeepsTheRowsThatStagesNeed) {
  const LineBufferSize size = SizeOfX(-1, 1);
  EXPECT_EQ(size.type, MAPPING_FULLWIDTH);
  EXPECT_EQ(size.fb_rows, 36);
  options_.align_linebuffer_params = false;
  EXPECT_EQ(SizeOfX(-1, 1).fb_rows, 33);
}

// A reader that needs just the row and column it works on can follow the writer directly, so a
// window of 16 rows and 32 columns will do and no whole row is kept. Switching the option off
// gives whole rows for the same pipeline.
TEST_F(BufferSizeCalculatorTest, SlidesWhereReaderAndWriterAreInStep) {
  const LineBufferSize size = SizeOfX();
  EXPECT_EQ(size.type, MAPPING_SLIDING);
  EXPECT_EQ(size.fb_rows, 0);
  EXPECT_EQ(size.sb_rows, 16);
  EXPECT_EQ(size.sb_cols, 32);
  EXPECT_EQ(size.fb_offset, 0);
  options_.enable_sliding_buffer = false;
  EXPECT_EQ(SizeOfX().type, MAPPING_FULLWIDTH);
}

// Stage b waits for rows of __y two steps below, while __x goes on.
TEST_F(BufferSizeCalculatorTest, KeepsWholeRowsWhereTheReaderFallsBehind) {
  // The first step of b needs rows 20 to 35 of __y, and row 35 comes with the writer's third step,
  // rows 32 to 47. By then __x has rows 0 to 47, all of them still unread, which makes 48.
  const TestPipeline pipeline = MakeImagePipeline(
      "[a]\n!visa\ninput t0 <- __in[x][y][0];\noutput __x[x][y][0] <- t0;\n"
      "output __y[x][y][0] <- t0;\nterminate;\n" +
          SumStage("b", {{"__y", 20, 20}, {"__x"}}, "__out"),
      640, 470);
  BufferSizeCalculator({}, options_, pipeline.get()).Calculate();
  const LineBufferSize size =
      pipeline->FindBufferByProgramBufferName("__x")->preferred_size();
  EXPECT_EQ(size.type, MAPPING_FULLWIDTH);
  EXPECT_EQ(size.fb_rows, 48);
}

// A cell of 32 rows is there after two steps.
TEST_F(BufferSizeCalculatorTest, KeepsTheImageUntilItsSumsAreThere) {
  // Both stages read __in, but b also waits for __sums. Its first rows need cell 0, which is
  // complete after rows 0 to 31, so these 32 rows of __in have to wait with it.
  const TestPipeline pipeline = MakeImagePipeline(
      "[a]\n!visa\ninput t0 <- __in[x][y][0];\n"
      "aadd __sums[x/32][y/32][0] <- t0;\nterminate;\n"
      "[b]\n!visa\ninput t0 <- __in[x][y][0];\n"
      "input t1 <- __sums[x/32][y/32][0];\nadd t0 <- t0, t1;\n"
      "output __out[x][y][0] <- t0;\nterminate;\n",
      640, 480);
  BufferSizeCalculator({}, options_, pipeline.get()).Calculate();
  EXPECT_EQ(
      pipeline->FindBufferByProgramBufferName("__in")->preferred_size().fb_rows,
      32);
}

// The first steps only see rows that are mirrored, down to row 52. That comes
// with all up to row 63.
TEST_F(BufferSizeCalculatorTest, KeepsRowsUntilMirroredEdgesShowThem) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in", -37, -37}}, "__out"), 640, 480);
  PipelineBuffer* const image = pipeline->FindBufferByProgramBufferName("__in");
  // The image begins at row 8. Mirrored with the edge row repeated, row -37 is row 2 * 8 - 1 + 37
  // = 52, and from row 8 to row 63 there are 56 rows.
  image->set_image_region({0, 639, 8, 442});
  image->set_padding({common::hardware::PaddingMethod::MIRROR_IMAGE, 0, {}});
  BufferSizeCalculator({}, options_, pipeline.get()).Calculate();
  EXPECT_EQ(image->preferred_size().fb_rows, 56);
}

TEST_F(BufferSizeCalculatorTest, AddsRowsThatAProgramAsksFor) {
  extra_rows_ = "__x:3";
  // Alignment would hide the exact sum, 16 rows for a step and 3 extra ones.
  options_.align_linebuffer_params = false;
  const LineBufferSize size = SizeOfX();
  EXPECT_EQ(size.type, MAPPING_FULLWIDTH);
  EXPECT_EQ(size.fb_rows, 19);
  // Even a request for 0 extra rows rules out the sliding window that the same pipeline gets
  // without a request.
  extra_rows_ = "__x:0";
  EXPECT_EQ(SizeOfX().type, MAPPING_FULLWIDTH);
  // A second number after the name is malformed and ends the process with a message that names the
  // buffer.
  extra_rows_ = "__x:3:4";
  EXPECT_DEATH(SizeOfX(), "__x");
}

// Stage a writes __x, but b reads __in instead. The buffer still gets a size, of 4 rows.
TEST_F(BufferSizeCalculatorTest, WhatNobodyReadsTakesTheLeast) {
  const TestPipeline pipeline = MakeImagePipeline(
      SumStage("a", {{"__in"}}, "__x") + SumStage("b", {{"__in"}}, "__out"),
      640, 480);
  BufferSizeCalculator({}, options_, pipeline.get()).Calculate();
  EXPECT_EQ(
      pipeline->FindBufferByProgramBufferName("__x")->preferred_size().fb_rows,
      4);
}

TEST_F(BufferSizeCalculatorTest, OnlyOneMayReadAtAFraction) {
  // Stage b reads __x at the given column, and c reads it pixel by pixel, so __x has a second
  // reader whatever the ratio is.
  const auto read_at = [](const std::string& column) {
    return MakeImagePipeline(
        SumStage("a", {{"__in"}}, "__x") + "[b]\n!visa\ninput t0 <- __x[" +
            column + "][y][0];\noutput __y[x][y][0] <- t0;\nterminate;\n" +
            SumStage("c", {{"__x"}, {"__y"}}, "__out"),
        640, 480);
  };
  // Half the columns are no obstacle to a second reader; three quarters are.
  EXPECT_TRUE(CheckReaders(*read_at("x/2")).ok());
  const TestPipeline pipeline = read_at("(x*3+0)/4");
  EXPECT_THAT(std::string(CheckReaders(*pipeline).message()),
              testing::HasSubstr("resampling: __x. A stage can write a copy"));
  // A size that is set beforehand leaves the calculator nothing to decide, so the same readers
  // pass.
  pipeline->FindBufferByProgramBufferName("__x")->set_preferred_size(
      {MAPPING_FULLWIDTH, 64, 0});
  EXPECT_TRUE(CheckReaders(*pipeline).ok());
}

// Stage a cannot write the row that b waits for before it has room for all rows
// in front of it.
TEST_F(BufferSizeCalculatorTest,
       KeepsRowsForFractionsUntilOtherImagesAreThere) {
  // The first row of __z needs row 60 of __y, which a writes together with row 60 of __x. Stage c
  // starts at row 0 of __x and waits for __z, so rows 0 to 60 have to fit, and that is more than
  // 60.
  const TestPipeline pipeline = MakeImagePipeline(
      "[a]\n!visa\ninput t0 <- __in[x][y][0];\noutput __x[x][y][0] <- t0;\n"
      "output __y[x][y][0] <- t0;\nterminate;\n" +
          SumStage("b", {{"__y", 60, 60}}, "__z") +
          "[c]\n!visa\ninput t0 <- __x[(x*2+0)/3][(y*2+0)/3][0];\n"
          "input t1 <- __z[x][y][0];\nadd t0 <- t0, t1;\n"
          "output __out[x][y][0] <- t0;\nterminate;\n",
      640, 480);
  BufferSizeCalculator({}, options_, pipeline.get()).Calculate();
  EXPECT_GT(
      pipeline->FindBufferByProgramBufferName("__x")->preferred_size().fb_rows,
      60);
}

struct ConstantsCase {
  PipelineBuffer::Kind kind;
  int32_t num_components;
  int32_t num_entries;
};

// In CONSTANTS, 30 components come to 32 entries. Both local kinds get 512, with 2 components as
// well as with 40.
TEST_F(BufferSizeCalculatorTest, ConstantsTakeAnEntryForEachUse) {
  const ConstantsCase kCases[] = {{PipelineBuffer::CONSTANTS, 30, 32},
                                  {PipelineBuffer::LOCAL, 2, 512},
                                  {PipelineBuffer::GROUP_LOCAL, 40, 512}};
  for (const ConstantsCase& c : kCases) {
    const TestPipeline pipeline =
        MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 48, 64);
    // The program of stage a knows nothing of __k, so the region, the components and the reader
    // that the calculation goes by are set by hand.
    PipelineBuffer* const buffer = pipeline->AddBuffer("__k", c.kind);
    buffer->set_image_region({0, 0, 0, 0});
    buffer->set_component_range({0, c.num_components - 1});
    buffer->AddReader(pipeline->FindStageById(0));
    BufferSizeCalculator({}, options_, pipeline.get()).Calculate();
    EXPECT_EQ(buffer->preferred_size().cb_num_entries, c.num_entries) << c.kind;
  }
}

}  // namespace
}  // namespace korvane::mapping
