/*
 * Runs small pipelines, written as text, through the five compile steps and checks what comes out:
 * processors, line buffers, copies, dumps, dropped inputs and errors. The tests share one path: a
 * description gives a target, MakePipeline() gives the pipeline, and Compile() changes both. A
 * target keeps the mapping of its last pipeline, so a test that compiles twice calls
 * ClearMapping() in between. Compile() stops at the first error, which the last two tests look
 * for.
 */
#include "korvane/compiler/driver/compile_driver.h"

#include <filesystem>
#include <regex>
#include <set>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/driver/pipeline_dumps.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::translation {
namespace {

namespace fs = std::filesystem;
using common::hardware::IpuDescription;
using common::hardware::TranslatorConfig;
using testing::Contains;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::StartsWith;

constexpr int32_t kWidth = 48;
constexpr int32_t kHeight = 64;

// Stage a writes __x and b reads it: a chain from __in to __out with two compute stages, which the
// test on copies counts on.
std::string TwoStages() {
  return mapping::SumStage("a", {{"__in", -1, 1}}, "__x") +
         mapping::SumStage("b", {{"__x", -1, 1}}, "__out");
}

TestPipeline MakePipeline(const std::string& text) {
  return mapping::MakeImagePipeline(text, kWidth, kHeight);
}

// The changes come after SetTranslatorOptionsForConfig(), so that they hold whatever the
// configuration sets.
TranslatorOptions TavikOptions() {
  TranslatorOptions options;
  SetTranslatorOptionsForConfig(&options, TranslatorConfig::TAVIK);
  options.dump_path.clear();
  options.validate_pisa = true;
  return options;
}

// Takes the options by value: ApplyTranslatorOptions() adds what the programs ask for to this
// copy, so a caller can use its own options for a second pipeline. After a failure the remaining
// steps are skipped, since each works on what the one before has left in the pipeline.
util::Status Compile(const IpuDescription& ipu, TranslatorOptions options,
                     mapping::IpuTarget* target, Pipeline* pipeline) {
  util::Status status = ApplyTranslatorOptions(*pipeline, &options);
  if (status.ok()) status = PreparePipeline(ipu, options, true, pipeline);
  if (status.ok()) status = TransformPipeline(ipu, options, pipeline);
  if (status.ok()) status = TranslatePipeline(ipu, options, true, pipeline);
  if (status.ok()) {
    status = PostProcessPipeline(ipu, options, target, pipeline);
  }
  return status;
}

// Without comments, and without the numbers of loops, which are unique in the
// process.
std::string CodeOf(const PipelineStage& stage) {
  // A comment goes together with its line break, so "a // b\nhandle7 c" becomes "a  c". Joined
  // lines do no harm, because both sides of the comparison go through this.
  return std::regex_replace(stage.program()->ToString(),
                            std::regex("//[^\n]*\n|handle[0-9]+"), "");
}

TEST(CompileDriverTest, MakesWordsForEveryProcessor) {
  const IpuDescription ipu = mapping::DescribeIpu(kTavik);
  const auto target = mapping::MakeWholeTarget(ipu);
  const TestPipeline pipeline = MakePipeline(TwoStages());
  const util::Status status =
      Compile(ipu, TavikOptions(), target.get(), pipeline.get());
  ASSERT_TRUE(status.ok()) << status;
  EXPECT_EQ(pipeline->GetProgramType(), PROGRAM_PISA);
  std::set<const IpuNode*> processors;
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    processors.insert(stage->GetMappedIpuNode());
    // For a program named a this asks for __a.step.0, the columns from one sheet of lanes to the
    // next.
    EXPECT_EQ(stage->program()->SymbolValue("__" + stage->program()->name() +
                                            ".step.0"),
              16);
  }
  // As many different processors as stages means that no two stages share one; the next check
  // rules out a stage without any, which would count as nullptr.
  EXPECT_EQ(processors.size(), pipeline->compute_stages().size());
  EXPECT_EQ(processors.count(nullptr), 0u);
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    EXPECT_EQ(buffer->IsAllocated(), buffer->RequiresLineBuffer()) << *buffer;
  }
}

TEST(CompileDriverTest, CopiesFinishedPrograms) {
  const IpuDescription ipu = mapping::DescribeIpu(kTavik);
  const auto target = mapping::MakeWholeTarget(ipu);
  TranslatorOptions options = TavikOptions();
  // Two stages, each there twice, make the four below.
  options.clone_pipeline = 2;
  const TestPipeline pipeline = MakePipeline(TwoStages());
  const util::Status status =
      Compile(ipu, options, target.get(), pipeline.get());
  ASSERT_TRUE(status.ok()) << status;
  EXPECT_EQ(pipeline->compute_stages().size(), 4u);
}

TEST(CompileDriverTest, DumpsChangeNothing) {
  const IpuDescription ipu = mapping::DescribeIpu(kTavik);
  const auto target = mapping::MakeWholeTarget(ipu);
  TranslatorOptions options = TavikOptions();
  const TestPipeline expected = MakePipeline(TwoStages());
  ASSERT_TRUE(Compile(ipu, options, target.get(), expected.get()).ok());

  // The first pipeline still occupies the target.
  target->ClearMapping();
  options.dump_path = testing::TempDir() + "compile_driver_test";
  options.print_profile = true;
  fs::create_directories(options.dump_path);
  const TestPipeline pipeline = MakePipeline(TwoStages());
  // GetDumpPath() turns the slash into an underscore, so the files below start with ".._camera"
  // and stay in the folder.
  pipeline->set_name("../camera");
  ASSERT_TRUE(Compile(ipu, options, target.get(), pipeline.get()).ok());
  DumpPipeline(*pipeline, options, "final");
  DumpPipelineGraphs(*pipeline, options);
  DumpLoweredPipeline(*pipeline, options, "lowered");
  std::set<std::string> files;
  for (const auto& file : fs::directory_iterator(options.dump_path)) {
    files.insert(file.path().filename());
  }
  // Comes before the checks, as a failing ASSERT leaves the test at once.
  fs::remove_all(options.dump_path);
  EXPECT_THAT(
      files, IsSupersetOf({".._camera.init", ".._camera.init.visa",
                           ".._camera.final.pisa", ".._camera.lowered.pisa",
                           ".._camera.dot", ".._camera.translator_options.txt",
                           "stage0.a.translator_options.txt", "a_resources.csv",
                           "a.profile"}));
  EXPECT_THAT(pipeline->compute_stages().front()->program()->comments(),
              Contains(StartsWith("Resources: ")));
  ASSERT_EQ(pipeline->compute_stages().size(),
            expected->compute_stages().size());
  for (size_t i = 0; i < expected->compute_stages().size(); ++i) {
    EXPECT_EQ(CodeOf(*pipeline->compute_stages()[i]),
              CodeOf(*expected->compute_stages()[i]));
  }
}

// The stage's second input, without a use for its pixels.
std::string DropSecondInput(std::string stage) {
  // The last such line goes, so that t1 is still read but adds nothing to the output. In a stage
  // without it, rfind() gives npos and erase() throws std::out_of_range.
  const std::string sum = "add t0 <- t0, t1;\n";
  return stage.erase(stage.rfind(sum), sum.size());
}

// Stage c names __x as an input without using it. After pruning, b must be the only reader left.
TEST(CompileDriverTest, DisconnectsImagesThatProgramsDoNotUse) {
  const IpuDescription ipu = mapping::DescribeIpu(kTavik);
  const auto target = mapping::MakeWholeTarget(ipu);
  const TestPipeline pipeline = MakePipeline(
      mapping::SumStage("a", {{"__in"}}, "__x") +
      mapping::SumStage("b", {{"__x", -1, 1}}, "__y") +
      DropSecondInput(mapping::SumStage("c", {{"__y"}, {"__x"}}, "__out")));
  TranslatorOptions options = TavikOptions();
  options.prune_pipeline = true;
  const util::Status status =
      Compile(ipu, options, target.get(), pipeline.get());
  ASSERT_TRUE(status.ok()) << status;
  const PipelineBuffer* const x =
      pipeline->FindBufferByProgramBufferName("__x");
  EXPECT_EQ(x->GetUniqueReader()->program()->name(), "b");

  // The host goes on giving it.
  target->ClearMapping();
  const TestPipeline unused = MakePipeline(
      DropSecondInput(mapping::SumStage("c", {{"__in"}, {"__in2"}}, "__out")));
  ASSERT_TRUE(Compile(ipu, options, target.get(), unused.get()).ok());
  EXPECT_TRUE(
      unused->FindBufferByProgramBufferName("__in2")->readers().empty());
}

// A loop that goes on with so many values.
std::string CarryValues(int count) {
  // For a count of 3 the start is t1 = t0 + x, t2 = t1 + x; each round adds t0 to t1 and t1 to t2;
  // the end adds t1 and t2 to t0. As t1 and up are changed in the loop and read after it, they all
  // need room at the same time.
  std::string start, round, sum;
  for (int i = 1; i < count; ++i) {
    const std::string value = absl::StrCat("t", i);
    const std::string last = absl::StrCat("t", i - 1);
    absl::StrAppend(&start, "add ", value, " <- ", last, ", x;\n");
    absl::StrAppend(&round, "add ", value, " <- ", value, ", ", last, ";\n");
    absl::StrAppend(&sum, "add t0 <- t0, ", value, ";\n");
  }
  return absl::StrCat("[a]\n!visa\ninput t0 <- __in[x][y][0];\n", start,
                      "loop st0 <- 0, 9, 1;\n", round, "endloop;\n", sum,
                      "output __out[x][y][0] <- t0;\nterminate;\n");
}

TEST(CompileDriverTest, PrintsProgramsWithoutRoomOnce) {
  const IpuDescription ipu = mapping::DescribeIpu(kTavik);
  const auto target = mapping::MakeWholeTarget(ipu);
  const TestPipeline pipeline = MakePipeline(CarryValues(150));
  testing::internal::CaptureStderr();
  const util::Status status =
      Compile(ipu, TavikOptions(), target.get(), pipeline.get());
  // Splitting gives one part more than there are matches, so two parts mean one message, although
  // TranslatePipeline() tries a program without room again.
  const std::vector<std::string> parts = absl::StrSplit(
      testing::internal::GetCapturedStderr(), "Error when allocating ");
  EXPECT_EQ(status.CanonicalCode(), util::error::RESOURCE_EXHAUSTED) << status;
  EXPECT_EQ(parts.size(), 2u);
}

TEST(CompileDriverTest, TellsAuthorsWhatIsWrong) {
  const IpuDescription ipu = mapping::DescribeIpu(kTavik);
  const auto target = mapping::MakeWholeTarget(ipu);
  const TestPipeline pipeline = MakePipeline(TwoStages());
  // The pipeline has a stage a but none named blur. An OK status has an empty message and would
  // fail the check too.
  pipeline->FindStageById(0)->program()->properties().SetStringProperty(
      "__hint_stage_merge_group", {"a", "blur"});
  const util::Status status =
      Compile(ipu, TavikOptions(), target.get(), pipeline.get());
  EXPECT_THAT(std::string(status.message()), HasSubstr("blur"));
}

}  // namespace
}  // namespace korvane::translation
