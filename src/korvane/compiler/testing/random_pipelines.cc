/*
 * Builds the texts of a random pipeline, one program for each stage, where stages read images of
 * the host or of earlier stages. Write adds host images and fixes the shared options, then writes
 * the stages in order, because each draws its sources from images_ and adds outputs there for
 * later ones. Within a stage come the reads and computations, or one large program in their place,
 * and then the outputs, which start from t0. The stages share the caller's random generator.
 */
#include "korvane/compiler/testing/random_pipelines.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "korvane/compiler/testing/random_computations.h"
#include "korvane/compiler/testing/random_outputs.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/testing/random_reads.h"
#include "korvane/compiler/testing/random_stage.h"

namespace korvane {
namespace {

constexpr char kOptionPrefix[] = ".property __translator_option_";

// Those that may stand together in one pipeline.
constexpr const char* kOptions[] = {
    "automatic_super_pixel=1",
    "linearize_pipeline=1",
    "optimize_communication=0",
    "do_spatial_load_balancing=1",
    "clone_pipeline=2",
    "match_boundaries=0",
    "allow_shifted_dma_stages=0",
    "cover_input_regions=1",
    "fast_boundary_matcher=0",
    "reuse_sheets=0",
    "unroll_loops=1",
    "pipeline_inner_loops=1",
    "use_new_pipeliner=1",
    "early_loop_hoisting=1",
    "merge_blocks=1",
    "use_affinity_mapper=0",
    "enable_sliding_buffer=0",
};

// Keeps what outlives a single stage: the images so far and the properties repeated in each
// program. It serves one call of Write, as both only grow.
class PipelineWriter {
 public:
  PipelineWriter(std::mt19937* random, const RandomPipelineOptions& options)
      : random_(random),
        options_(options),
        choices_(random, options_.without, "") {}

  std::vector<std::string> Write() {
    for (int i = 0; i == 0 || (i < 3 && choices_.Chance(3)); ++i) {
      AddHostImage();
    }
    // Both ends are included: 2 and 5 give 2 + Number(4), so 2 to 5 stages. The maximum must not
    // be less than the minimum.
    const int num_stages =
        options_.min_stages +
        choices_.Number(options_.max_stages - options_.min_stages + 1);
    // Must come before the stages, since each is given properties_ when it starts.
    ChooseOptions();
    std::vector<std::string> programs;
    for (int i = 0; i < num_stages; ++i) {
      programs.push_back(WriteStage(i, i + 1 == num_stages));
    }
    return programs;
  }

 private:
  void AddHostImage() {
    RandomImage image;
    image.name = absl::StrCat("__in", images_.size());
    image.type = choices_.ChooseType();
    if (choices_.Has("components") && choices_.Chance(6)) {
      image.components = 2 + choices_.Number(2);
    }
    images_.push_back(image);
  }

  // Programs that are merged must agree on them.
  void ChooseOptions() {
    if (choices_.Has("merging") && choices_.Chance(3)) {
      absl::StrAppend(&properties_, kOptionPrefix,
                      "stage_merge_strategy=", 1 + choices_.Number(2), "\n");
    }
    std::set<std::string> chosen;
    // Each draw decides whether another option follows. The percentage must be below 100:
    // Number(100) gives at most 99, so the loop would not end otherwise.
    while (choices_.Number(100) < options_.options_percent) {
      const std::string option = kOptions[choices_.Number(std::size(kOptions))];
      // Compares names without their values, such as clone_pipeline for clone_pipeline=2, so that
      // no option is set twice.
      if (!chosen.insert(option.substr(0, option.find('='))).second) continue;
      absl::StrAppend(&properties_, kOptionPrefix, option, "\n");
    }
  }

  std::string WriteStage(int number, bool is_last) {
    RandomStage stage(random_, options_.without, properties_);
    const std::vector<RandomImage*> sources = ChooseSources(is_last);
    const RandomImage& first = *sources.front();
    // MakeLargeStage puts one image's name into a finished program, so only a stage with a single
    // source of unsigned 16-bit elements qualifies.
    if (stage.Has("large") && sources.size() == 1 && first.type.width == 16 &&
        !first.type.is_signed && stage.Chance(8)) {
      stage.SetResult(MakeLargeStage(first.name));
    } else {
      for (RandomImage* source : sources) WriteReads(source, &stage);
      for (int count = 1 + stage.Number(5); count > 0; --count) {
        WriteComputation(&stage);
      }
      stage.WriteSum();
    }
    // Must precede WriteOutputs, which appends to images_ and may thereby move its elements. The
    // pointers in sources and the reference first can't be used after that.
    for (RandomImage* source : sources) source->is_read = true;
    WriteOutputs(number, is_last, &stage);
    // The compiler gives this one blocks of pixels if it may.
    const bool is_for_blocks =
        number == 0 && absl::StrContains(properties_, "super_pixel");
    // Joined only now, as the outputs above still add to the stage's text.
    return absl::StrCat(
        is_for_blocks ? "[denoised]" : absl::StrCat("[s", number, "]"),
        "\n!visa\n", stage.head(), stage.code(), "terminate;\n");
  }

  // The last stage reads all that nobody has read yet.
  std::vector<RandomImage*> ChooseSources(bool is_last) {
    auto num_free = static_cast<size_t>(std::count_if(
        images_.begin(), images_.end(),
        [](const RandomImage& image) { return !image.is_taken; }));
    if (num_free == 0) {
      // Appends to images_, so it must happen before pointers to its elements are collected below.
      AddHostImage();
      ++num_free;
    }
    std::vector<RandomImage*> sources;
    for (RandomImage& image : images_) {
      if (is_last && !image.is_read) sources.push_back(&image);
    }
    // Limited to the free images, or the loop below could look forever for a second one. The last
    // stage may already have this many or more, and then the loop adds none.
    const size_t wanted = std::min<size_t>(1 + choices_.Number(2), num_free);
    while (sources.size() < wanted) {
      // Rather new ones.
      RandomImage* const image =
          choices_.Chance(2)
              ? &images_.back()
              : &images_[choices_.Number(static_cast<int>(images_.size()))];
      if (!image->is_taken &&
          std::find(sources.begin(), sources.end(), image) == sources.end()) {
        sources.push_back(image);
      }
    }
    return sources;
  }

  // It leaves its result in t0.
  std::string MakeLargeStage(const std::string& source) {
    RandomProgramOptions options;
    options.vectors = 4;
    options.scalars = 2;
    options.reads_far = false;
    options.images = RandomProgramOptions::Images::kOneInput;
    // Both replacements match the text exactly. The comma keeps longer names that begin with __in
    // untouched, and without its output line the program leaves t0 for WriteOutputs to store.
    return absl::StrReplaceAll(
        MakeRandomProgram(random_, options),
        {{"__in,", source + ","}, {"output __out[x][y][0] <- t0;\n", ""}});
  }

  void WriteOutputs(int number, bool is_last, RandomStage* stage) {
    for (int i = 0; i == 0 || (i < 3 && stage->Chance(5)); ++i) {
      const bool is_for_host = is_last || stage->Chance(8);
      RandomImage image;
      // The stage's number and a suffix keep names apart: stage 2 may write __mid2, __mid2_1 and
      // __mid2_2.
      image.name = absl::StrCat(is_for_host ? "__out" : "__mid", number,
                                i == 0 ? "" : absl::StrCat("_", i));
      // An image for the host needs no reader among the stages, so the last one doesn't have to
      // take it, though later stages may.
      image.is_read = is_for_host;
      if (is_for_host && stage->Has("sums") && stage->Chance(6)) {
        // Sums don't enter images_, so no later stage chooses them as a source.
        WriteSums(image, stage);
        continue;
      }
      image.type = stage->ChooseType();
      // Comes before the copy into images_, because WriteImage may raise the number of components
      // and readers need the final one.
      WriteImage(&image, stage);
      images_.push_back(image);
    }
  }

  std::mt19937* const random_;
  // Must stay declared before choices_, whose initializer reads options_: members are initialized
  // in the order of their declaration.
  const RandomPipelineOptions options_;
  RandomStage choices_;  // Without a program.
  std::vector<RandomImage> images_;
  std::string properties_;  // Of all programs.
};

}  // namespace

std::vector<std::string> MakeRandomPipeline(
    std::mt19937* random, const RandomPipelineOptions& options) {
  return PipelineWriter(random, options).Write();
}

}  // namespace korvane
