/*
 * Applies transforms to pipelines, plays the result and compares the elements of __out. One test
 * runs each transform alone on three stages whose picture follows a formula, and also checks which
 * stages and buffers come out. The other runs random selections in a row and compares with an
 * untouched pipeline of the same text. Both play through one helper, which first computes order,
 * regions and ranges anew.
 */
#include <algorithm>
#include <cstdint>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "absl/strings/str_join.h"
#include "absl/strings/str_replace.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/buffer_splitter.h"
#include "korvane/compiler/mapping/communication_optimizer.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/pipeline_linearizer.h"
#include "korvane/compiler/mapping/pipeline_player.h"
#include "korvane/compiler/mapping/pipeline_pruner.h"
#include "korvane/compiler/mapping/pipeline_stage_merger.h"
#include "korvane/compiler/mapping/spatial_load_balancer.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/mapping/test_stages.h"

// Whatever happens to a pipeline, its pictures stay the same.
namespace korvane::mapping {
namespace {

constexpr int32_t kWidth = 48;
constexpr int32_t kHeight = 48;

// A transform returns nothing, so those that can fail report it themselves, with an EXPECT that
// lets the test go on to the picture.
struct Transform {
  const char* name;
  std::function<void(Pipeline* pipeline)> run;
};

// The strategy is captured by value because the function outlives this call. The name is kept as a
// bare pointer, so it has to be a literal.
Transform MergeWith(MergeStrategy strategy, const char* name) {
  return {name, [strategy](Pipeline* pipeline) {
            const util::Status status =
                PipelineStageMerger({}, {}, strategy, pipeline).Transform();
            EXPECT_TRUE(status.ok()) << status;
          }};
}

// Built once, at the first call. The order matters to the random test, which skips entries but
// never reorders them.
const std::vector<Transform>& Transforms() {
  static const std::vector<Transform> transforms = {
      {"split",
       [](Pipeline* pipeline) {
         const util::Status status = SplitBuffers({}, {}, pipeline);
         EXPECT_TRUE(status.ok()) << status;
       }},
      MergeWith(SAME_ACCESS_MERGE, "merge"),
      {"linearize",
       [](Pipeline* pipeline) { LinearizePipeline({}, {}, pipeline); }},
      {"optimize",
       [](Pipeline* pipeline) { OptimizeCommunication({}, {}, pipeline); }},
      {"prune", PrunePipeline},
      {"balance",
       [](Pipeline* pipeline) {
         // Earlier transforms may have changed the stages, so the regions are calculated right
         // before the balancing.
         ImageRegionCalculator({}, pipeline).Calculate();
         const util::Status status =
             BalanceSpatialLoad(*MakeRingTarget(8, 16), 0, false, pipeline);
         EXPECT_TRUE(status.ok()) << status;
       }},
  };
  return transforms;
}

TestPipeline MakePipeline(const std::string& text) {
  return MakeImagePipeline(text, kWidth, kHeight);
}

// Changes the pipeline it plays, despite the const reference. The checks are EXPECTs because an
// ASSERT can't stand in a function that returns a value. The elements are returned by value, as
// the player that holds them ends here.
PipelinePlayer::Elements Play(const TestPipeline& pipeline) {
  EXPECT_TRUE(pipeline->ComputeTopologicalOrder().ok());
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  UpdateComponentRanges(/*emulate_32bit_io=*/false, pipeline.get());
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    buffer->set_preferred_size({common::hardware::MAPPING_FULLWIDTH, 1000, 0});
  }
  PipelinePlayer player(*pipeline, Gradient);
  EXPECT_TRUE(player.Play());
  return player.results().at("__out");
}

// "a(__x __y) b(__out) ": each stage and what it writes.
std::string ListStages(const Pipeline& pipeline) {
  std::string text;
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    std::vector<std::string> images;
    for (const PipelineBuffer* output : stage->output_buffers()) {
      images.push_back(output->program_buffer_name());
    }
    text += stage->program()->name() + "(" + absl::StrJoin(images, " ") + ") ";
  }
  return text;
}

TEST(PipelineTransformsTest, EachKeepsThePicture) {
  const std::string kUnchanged = "a(__a) b(__b) c(__out) ";
  // Transforms without an entry, such as "prune", must leave the list as it was. Balancing lists
  // all three stages twice, which works as plain concatenation because ListStages() ends each
  // stage with a space.
  const std::map<std::string, std::string> changed = {
      {"split", "a(__a.splitted_one __a.splitted_two) b(__b) c(__out) "},
      {"merge", "a.b(__a __b) c(__out) "},
      {"merge all", "a.b.c(__out) "},
      {"linearize", "a(__a) b(__b __a.bypass.0) c(__out) "},
      {"balance", kUnchanged + kUnchanged}};
  // What stands in components there are pixels here, two for each position.
  const std::string pixels =
      absl::StrReplaceAll(kThreeStages, {{"__a[x][y][0]", "__a[x*2][y][0]"},
                                         {"__a[x][y][1]", "__a[x*2+1][y][0]"}});
  std::vector<Transform> transforms = Transforms();
  transforms.push_back(MergeWith(ALWAYS_MERGE, "merge all"));
  for (const Transform& transform : transforms) {
    for (const std::string& text : {std::string(kThreeStages), pixels}) {
      const TestPipeline pipeline = MakePipeline(text);
      transform.run(pipeline.get());
      if (text != pixels) {
        const auto expected = changed.find(transform.name);
        EXPECT_EQ(ListStages(*pipeline),
                  expected == changed.end() ? kUnchanged : expected->second)
            << transform.name;
      }
      const PipelinePlayer::Elements picture = Play(pipeline);
      // Without this an empty picture would pass, as the loop below would check nothing.
      ASSERT_EQ(picture.size(), size_t{kWidth * kHeight});
      for (const auto& [element, value] : picture) {
        // Elements are keyed with z first, while Gradient() takes x first. Where it gives 10, the
        // picture must hold 3 * 10 + 2 = 32.
        const auto [z, y, x] = element;
        ASSERT_EQ(value, 3 * Gradient(x, y, z) + 2) << transform.name << "\n"
                                                    << text;
      }
    }
  }
}

// Each stage reads one or two images of earlier stages, and the last one all
// that nobody has read yet.
std::string MakeRandomStages(std::mt19937* random) {
  // A plain remainder gives the same numbers with every standard library, which the standard's
  // distributions don't promise. The count must not be 0.
  const auto pick = [random](size_t count) { return (*random)() % count; };
  std::string text;
  std::vector<std::string> images = {"__in"};
  std::vector<std::string> unread;
  const size_t num_stages = 2 + pick(7);
  for (size_t i = 0; i < num_stages; ++i) {
    const bool is_last = i + 1 == num_stages;
    std::set<std::string> sources;
    if (is_last) sources.insert(unread.begin(), unread.end());
    const size_t num_sources = 1 + pick(2);
    // The set drops repeated draws, so this goes on until there are enough different images. The
    // minimum keeps it from running forever at the first stage, where __in is the only one.
    while (sources.size() < std::min(num_sources, images.size())) {
      sources.insert(images[pick(images.size())]);
    }
    std::vector<TestInput> inputs;
    for (const std::string& source : sources) {
      const auto reach = static_cast<int32_t>(pick(2));
      inputs.push_back({source, -reach, reach});
      unread.erase(std::remove(unread.begin(), unread.end(), source),
                   unread.end());
    }
    const std::string output = is_last ? "__out" : "__b" + std::to_string(i);
    text += SumStage("s" + std::to_string(i), inputs, output);
    // Added only after the inputs are chosen, so no stage can read its own output.
    images.push_back(output);
    unread.push_back(output);
  }
  return text;
}

TEST(PipelineTransformsTest, AllTogetherKeepThePicturesOfRandomPipelines) {
  std::mt19937 random(23);
  for (int i = 0; i < 30; ++i) {
    const std::string text = MakeRandomStages(&random);
    // Played on a pipeline of its own, since playing and transforming both change one.
    const PipelinePlayer::Elements expected = Play(MakePipeline(text));
    const TestPipeline pipeline = MakePipeline(text);
    std::string applied;
    for (const Transform& transform : Transforms()) {
      // A skipped transform uses up a number too. The fixed seed makes each run repeat the same
      // pipelines and selections.
      if (random() % 2 == 0) continue;
      applied += std::string(transform.name) + ", ";
      transform.run(pipeline.get());
    }
    ASSERT_EQ(Play(pipeline), expected) << applied << "\n" << text;
  }
}

}  // namespace
}  // namespace korvane::mapping
