/*
 * Builds small pipelines from program text, merges their stages in place and compares what is left
 * with lists of names. A table of cases covers merges that happen and merges that must not.
 * Further tests look at an image between two stages, at who still reads it and how its padding
 * keeps stages apart, and at the messages of calls that fail.
 */
#include "korvane/compiler/mapping/pipeline_stage_merger.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using testing::ElementsAreArray;
using testing::HasSubstr;

using Names = std::vector<std::string>;

util::Status MergeStages(MergeStrategy strategy, Pipeline* pipeline) {
  return PipelineStageMerger({}, {}, strategy, pipeline).Transform();
}

// Order counts in both lists. Stages stand as the pipeline holds them and buffers follow stage by
// stage, so a name that two stages list, like __m, appears twice.
struct MergeCase {
  const char* name;
  std::string stages;
  MergeStrategy strategy;
  Names merged;
  Names buffers;
};

class PipelineStageMergerTest : public testing::TestWithParam<MergeCase> {};

TEST_P(PipelineStageMergerTest, KeepsOnlyBuffersThatOthersNeed) {
  const MergeCase& c = GetParam();
  const TestPipeline pipeline = MakeImagePipeline(c.stages, 48, 64);
  ASSERT_TRUE(MergeStages(c.strategy, pipeline.get()).ok());
  Names stages, buffers;
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    stages.push_back(stage->program()->name());
    for (const PipelineBuffer* buffer : stage->output_buffers()) {
      buffers.push_back(buffer->program_buffer_name());
      // The name just added must still be known to the fused program and to the dependencies of
      // the same stage.
      EXPECT_TRUE(stage->program()->WritesBuffer(buffers.back()));
      EXPECT_TRUE(stage->buffer_dependencies().HasDependencies(buffers.back()));
    }
  }
  EXPECT_THAT(stages, ElementsAreArray(c.merged));
  EXPECT_THAT(buffers, ElementsAreArray(c.buffers));
}

// b reads __x only at its own position, so SAME_ACCESS_MERGE joins it with a. c reads __y at the
// offsets -1 to 1, which takes ALWAYS_MERGE or a hint.
std::string Chain() {
  return SumStage("a", {{"__in"}}, "__x") + SumStage("b", {{"__x"}}, "__y") +
         SumStage("c", {{"__y", -1, 1}}, "__out");
}

// The names as programs list them: with quotes between them.
std::string Hint(const std::string& names, std::string text) {
  // The 6 is the length of the header with its newline, so the property goes right below the first
  // header, which the text must have. In Chain() that is a's program, even if the group names only
  // b and c.
  return text.insert(text.find("!visa\n") + 6,
                     ".property __hint_stage_merge_group=\"" + names + "\"\n");
}

// Two stages that use one name, each in its own way.
std::string TwoStagesWith(const std::string& lines_of_a,
                          const std::string& lines_of_b) {
  // Both snippets must leave their result in t0, and the lines of b must read __x to make b a
  // consumer of a.
  return "[a]\n!visa\n" + lines_of_a +
         "output __x[x][y][0] <- t0;\nterminate;\n"
         "[b]\n!visa\n" +
         lines_of_b + "output __out[x][y][0] <- t0;\nterminate;\n";
}

INSTANTIATE_TEST_SUITE_P(
    Pipelines, PipelineStageMergerTest,
    testing::Values(
        MergeCase{"Never",
                  Chain(),
                  NO_MERGE,
                  {"a", "b", "c"},
                  {"__x", "__y", "__out"}},
        MergeCase{"WithoutNeighbours",
                  Chain(),
                  SAME_ACCESS_MERGE,
                  {"a.b", "c"},
                  {"__y", "__out"}},
        // Neighbours come from other positions, so the buffer stays.
        MergeCase{"Always", Chain(), ALWAYS_MERGE, {"a.b.c"}, {"__y", "__out"}},
        MergeCase{"AsTheAuthorWishes",
                  Hint("b\",\"c", Chain()),
                  NO_MERGE,
                  {"a", "b.c"},
                  {"__x", "__y", "__out"}},
        MergeCase{"OneInput",
                  SumStage("a", {{"__in"}}, "__x") +
                      SumStage("b", {{"__in", 0, 1}}, "__y") +
                      SumStage("c", {{"__x", 0, 1}, {"__y", 0, 1}}, "__out"),
                  SAME_ACCESS_MERGE,
                  {"a.b", "c"},
                  {"__x", "__y", "__out"}},
        // A program has one ratio for each image.
        MergeCase{"ImageAtTwoRatios",
                  SumStage("a", {{"__in"}}, "__x") + R"([b]
!visa
input t0 <- __x[x][y][0];
input t1 <- __in[x*2][y][0];
add t0 <- t0, t1;
output __out[x][y][0] <- t0;
terminate;
)",
                  ALWAYS_MERGE,
                  {"a", "b"},
                  {"__x", "__out"}},
        // Lanes that share an element can't pass it on to others.
        MergeCase{"NeighboursOfSharedElements",
                  R"([a]
!visa
input t0 <- __in[x/2][y][0];
output __x[x/2][y][0] <- t0;
terminate;
[b]
!visa
input t0 <- __x[(x+2)/2][y][0];
input t1 <- __x[x/2][y][0];
add t0 <- t0, t1;
output __out[x/2][y][0] <- t0;
terminate;
)",
                  ALWAYS_MERGE,
                  {"a", "b"},
                  {"__x", "__out"}},
        MergeCase{"ConstantsOfOneName",
                  TwoStagesWith(".set __n=3\ninput t0 <- __in[x][y][0];\n"
                                "add t0 <- t0, __n;\n",
                                ".set __n=5\ninput t0 <- __x[x][y][0];\n"
                                "add t0 <- t0, __n;\n"),
                  ALWAYS_MERGE,
                  {"a", "b"},
                  {"__x", "__out"}},
        MergeCase{"ImageWithAndWithoutSign",
                  TwoStagesWith("input t0 <- __in[x][y][0];\n",
                                "input.s t0 <- __x[x][y][0];\n"),
                  ALWAYS_MERGE,
                  {"a", "b"},
                  {"__x", "__out"}},
        MergeCase{"MemoriesOfOneName",
                  TwoStagesWith("input t0 <- __in[x][y][0];\n"
                                "store __m, 0 <- t0;\nload t0 <- __m, 0;\n",
                                "input t0 <- __x[x][y][0];\n"
                                "store __m, 0 <- t0;\nload t0 <- __m, 0;\n"),
                  ALWAYS_MERGE,
                  {"a", "b"},
                  {"__x", "__m", "__out", "__m"}},
        // a and c read one image, and so do b and d. Both pairs would feed each
        // other.
        MergeCase{"CrossedPairs",
                  SumStage("a", {{"__in"}}, "__x") +
                      SumStage("b", {{"__in2"}}, "__y") +
                      SumStage("c", {{"__in"}, {"__y", 0, 1}}, "__z") +
                      SumStage("d", {{"__in2"}, {"__x", 0, 1}}, "__w") +
                      SumStage("e", {{"__z", 0, 1}, {"__w", 0, 1}}, "__out"),
                  SAME_ACCESS_MERGE,
                  {"a.c", "b", "d", "e"},
                  {"__x", "__z", "__y", "__w", "__out"}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PipelineStageMergerTest, OtherReadersKeepTheBuffer) {
  const TestPipeline pipeline = MakeImagePipeline(
      SumStage("a", {{"__in"}}, "__x") + SumStage("b", {{"__x"}}, "__y") +
          SumStage("c", {{"__x", 0, 1}, {"__y", 0, 1}}, "__out"),
      48, 64);
  ASSERT_TRUE(MergeStages(SAME_ACCESS_MERGE, pipeline.get()).ok());
  const PipelineStage* const stage = pipeline->compute_stages().front();
  const PipelineBuffer* const x =
      pipeline->FindBufferByProgramBufferName("__x");
  ASSERT_EQ(stage->program()->name(), "a.b");
  ASSERT_NE(x, nullptr);
  // The stage goes on writing __x because c reads it, while b's part gets the value inside the
  // stage.
  EXPECT_TRUE(x->HasWriter(stage));
  EXPECT_FALSE(x->HasReader(stage));
  // Before the merge __y depended on __x. Now its dependencies have to lead back to what the
  // merged stage itself reads.
  EXPECT_EQ(
      stage->GetInputBuffersOf(*pipeline->FindBufferByProgramBufferName("__y")),
      stage->input_buffers());
}

// With a constant padding on __x even ALWAYS_MERGE leaves the stages apart, while a hint that
// names both still makes one of them.
TEST(PipelineStageMergerTest, ImagesKeepTheirPadding) {
  for (const bool is_hinted : {false, true}) {
    const TestPipeline pipeline = MakeImagePipeline(
        is_hinted ? Hint("a\",\"b", TwoStages()) : TwoStages(), 48, 64);
    pipeline->FindBufferByProgramBufferName("__x")->set_padding(
        {common::hardware::PaddingMethod::CONSTANT, 5, {}});
    ASSERT_TRUE(MergeStages(ALWAYS_MERGE, pipeline.get()).ok());
    EXPECT_EQ(pipeline->compute_stages().size(), is_hinted ? 1u : 2u);
  }
}

// -1 and 3 lie just outside the values 0 to 2. The cast is well defined because the enum has a
// fixed underlying type.
TEST(PipelineStageMergerTest, KnowsThreeStrategies) {
  for (const int32_t strategy : {-1, 3}) {
    const TestPipeline pipeline = MakeImagePipeline(Chain(), 48, 64);
    EXPECT_THAT(std::string(MergeStages(static_cast<MergeStrategy>(strategy),
                                        pipeline.get())
                                .message()),
                HasSubstr("Unknown stage merge strategy: "));
  }
}

struct BadHint {
  const char* names;
  const char* error;
};

class BadHintTest : public testing::TestWithParam<BadHint> {};

// NO_MERGE leaves the hint as the only reason to merge, so the failure comes from the group.
TEST_P(BadHintTest, AuthorsLearnWhatIsWrong) {
  const TestPipeline pipeline =
      MakeImagePipeline(Hint(GetParam().names, Chain()), 48, 64);
  EXPECT_THAT(std::string(MergeStages(NO_MERGE, pipeline.get()).message()),
              HasSubstr(GetParam().error));
}

// Of two unknown names the first is reported. a and c do exist, but b reads __x from a and writes
// __y for c, so a stage a.c would have to run both before and after b.
INSTANTIATE_TEST_SUITE_P(
    Hints, BadHintTest,
    testing::Values(BadHint{"a\",\"a.b", "cannot specify stage names"},
                    BadHint{"a\",\"b\",\"a",
                            "Duplicate entry in merge group: a"},
                    BadHint{"d\",\"e", "No stage to merge is called d"},
                    BadHint{"a\",\"e", "No stage to merge is called e"},
                    BadHint{"a\",\"c",
                            "Stages failed to merge: a & c due to "
                            "producer/consumer relation"}));

}  // namespace
}  // namespace korvane::mapping
