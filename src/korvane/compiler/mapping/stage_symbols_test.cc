/*
 * Compares the symbols of a pipeline with one compute stage to expected numbers. The fixture
 * builds it for an image of 640 by 480 and gives its input a line buffer size; the tests change
 * padding or size, then collect, declare or define the symbols and look at the map or at the
 * program.
 */
#include "korvane/compiler/mapping/stage_symbols.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using common::hardware::PaddingMethod;
using testing::ElementsAre;
using testing::Pair;

// A stage whose window reaches one pixel to each side.
class StageSymbolsTest : public testing::Test {
 protected:
  // With 2 reused rows the first updated row is 2, which is position 3 in the program, as its
  // window begins at -1. Tests that need an unknown size replace this one.
  StageSymbolsTest() {
    input()->set_preferred_size({common::hardware::MAPPING_FULLWIDTH,
                                 /*fb_rows=*/33, /*reuse_rows=*/2});
  }
  PipelineBuffer* input() {
    return pipeline_->FindBufferByProgramBufferName("__in");
  }
  PipelineStage* stage() { return pipeline_->compute_stages().front(); }

  const TestPipeline pipeline_ = MakeImagePipeline(R"([a]
!visa
input t0 <- __in[x+-1][y+-1][0];
input t1 <- __in[x+1][y+1][0];
add t0 <- t0, t1;
output __out[x][y][0] <- t0;
terminate;
)",
                                                   640, 480);
};

TEST_F(StageSymbolsTest, TellWhereLoopsAndPaddedImagesEnd) {
  input()->set_padding({PaddingMethod::MIRROR_IMAGE, 0, {}});
  // The last column, 639, is at position 640, so the right side ends at 641. The 33 at the right
  // are 1 beyond the image, a step of 16, and the window's reach of 2 rounded up to 16. Rows need
  // only the 1. The pairs stand in the map's order, by name.
  EXPECT_THAT(CollectStageMetadataSymbols(*stage(), false, false),
              ElementsAre(Pair("__a.__in.input.bottom", 481),
                          Pair("__a.__in.input.left", 1),
                          Pair("__a.__in.input.right", 641),
                          Pair("__a.__in.input.top", 1),
                          Pair("__a.__in.padding.bottom", 1),
                          Pair("__a.__in.padding.right", 33),
                          Pair("__a.__in.update_bound.top", 3),
                          Pair("__a.end.0", 640), Pair("__a.end.1", 480),
                          Pair("__a.start.0", 0), Pair("__a.start.1", 0)));
  // Nothing about rows is left, not even the update bound.
  EXPECT_THAT(CollectStageMetadataSymbols(*stage(), false, /*x_only=*/true),
              ElementsAre(Pair("__a.__in.input.left", 1),
                          Pair("__a.__in.input.right", 641),
                          Pair("__a.__in.padding.right", 33),
                          Pair("__a.end.0", 640), Pair("__a.start.0", 0)));
}

TEST_F(StageSymbolsTest, AreDeclaredBeforeTheirValuesAreKnown) {
  // An empty size isn't valid, so only names can be collected from here on.
  input()->set_preferred_size({});
  DeclareStageMetadataSymbols(pipeline_.get());
  const Program& program = *stage()->program();
  EXPECT_TRUE(program.IsLateBoundSymbol("__a.end.0"));
  EXPECT_TRUE(program.IsLateBoundSymbol("__a.__in.update_bound.top"));

  DefineStageMetadataSymbols(pipeline_.get(), /*include_buffer_symbols=*/false);
  EXPECT_EQ(program.SymbolValue("__a.step.1"), 16);
  EXPECT_EQ(program.SymbolValue("__meta_image_region_right"), 639);
  // Steps and regions have their values now, while the loop's end still waits.
  EXPECT_TRUE(program.IsLateBoundSymbol("__a.end.0"));
}

TEST_F(StageSymbolsTest, HaveTheirValuesFromTheStartIfTheyAreKnown) {
  // Nothing was declared before: defining alone makes the names.
  DefineStageMetadataSymbols(pipeline_.get(), /*include_buffer_symbols=*/true);
  const Program& program = *stage()->program();
  EXPECT_FALSE(program.IsLateBoundSymbol("__a.end.0"));
  EXPECT_EQ(program.SymbolValue("__a.end.0"), 640);
  EXPECT_EQ(program.SymbolValue("__a.__in.update_bound.top"), 3);
}

TEST_F(StageSymbolsTest, NeedTheSizesOfBuffersForValues) {
  // Runs the dying call in a newly started process, so that threads of this one can't disturb it.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  input()->set_preferred_size({});
  // Values are wanted but the size is missing, which the check of the update bound doesn't allow.
  EXPECT_DEATH(CollectStageMetadataSymbols(*stage(), false, false), "buffer");
}

}  // namespace
}  // namespace korvane::mapping
