#include "korvane/compiler/testing/random_pipelines.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <set>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "korvane/compiler/testing/random_programs.h"

namespace korvane {
namespace {

struct Image {
  std::string name;
  std::string modifiers;
  int components = 1;
  bool is_read = false;
  // Only one stage may read an image at a fractional ratio.
  bool is_taken = false;
};

// How a program goes over an image along one axis.
struct Ratio {
  int scale = 1;
  int divisor = 1;
};

constexpr char kPropertyPrefix[] = ".property __translator_option_";

// Those that may stand together in one pipeline.
constexpr const char* kOptions[] = {
    "stage_merge_strategy=1",
    "stage_merge_strategy=2",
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

class PipelineWriter {
 public:
  PipelineWriter(std::mt19937* random, const RandomPipelineOptions& options)
      : random_(*random), options_(options) {}

  std::vector<std::string> Write() {
    images_.push_back({"__in", ""});
    if (Number(4) == 0) images_.push_back({"__in2", ""});
    const int num_stages =
        options_.min_stages +
        Number(options_.max_stages - options_.min_stages + 1);
    ChooseOptions();
    std::vector<std::string> programs;
    for (int i = 0; i < num_stages; ++i) {
      programs.push_back(WriteStage(i, i + 1 == num_stages));
    }
    return programs;
  }

 private:
  int Number(int limit) {
    return static_cast<int>(random_() % static_cast<unsigned>(limit));
  }
  template <typename... Parts>
  void Add(const Parts&... parts) {
    absl::StrAppend(&code_, parts..., ";\n");
  }
  std::string NewValue() { return absl::StrCat("t", num_values_++); }
  std::string Value() { return absl::StrCat("t", Number(num_values_)); }

  std::string WriteStage(int number, bool is_last) {
    code_.clear();
    num_values_ = 0;
    std::vector<Image*> sources = ChooseSources(is_last);
    const Image& first = *sources.front();
    if (options_.has_large_stages && sources.size() == 1 &&
        first.modifiers.empty() && Number(4) == 0) {
      WriteLargeStage(first);
    } else {
      for (Image* source : sources) WriteReads(source);
      for (int count = 1 + Number(4); count > 0; --count) WriteInstruction();
      WriteSum();
    }
    for (Image* source : sources) source->is_read = true;
    WriteOutputs(number, is_last);
    // The compiler gives this one blocks of pixels if it may.
    const bool is_for_blocks =
        number == 0 && absl::StrContains(properties_, "super_pixel");
    std::string header =
        is_for_blocks ? "[denoised]" : absl::StrCat("[s", number, "]");
    absl::StrAppend(&header, "\n!visa\n", properties_);
    if (!properties_.empty() && Number(8) == 0) {
      absl::StrAppend(&header, kPropertyPrefix, "subsample_rate=2\n");
    }
    return absl::StrCat(header, code_, "terminate;\n");
  }

  // Programs that are merged must agree on them.
  void ChooseOptions() {
    std::set<std::string> chosen;
    while (Number(100) < options_.options_percent) {
      const std::string option = kOptions[Number(std::size(kOptions))];
      if (!chosen.insert(option.substr(0, option.find('='))).second) continue;
      absl::StrAppend(&properties_, kPropertyPrefix, option, "\n");
    }
  }

  // The last stage reads all that nobody has read yet.
  std::vector<Image*> ChooseSources(bool is_last) {
    std::vector<Image*> sources;
    for (Image& image : images_) {
      if (is_last && !image.is_read) sources.push_back(&image);
    }
    const auto num_free = static_cast<size_t>(
        std::count_if(images_.begin(), images_.end(),
                      [](const Image& image) { return !image.is_taken; }));
    const size_t wanted = std::min<size_t>(1 + Number(2), num_free);
    while (sources.size() < wanted) {
      // Rather new ones.
      Image* const image =
          Number(2) == 0 ? &images_.back()
                         : &images_[Number(static_cast<int>(images_.size()))];
      if (!image->is_taken &&
          std::find(sources.begin(), sources.end(), image) == sources.end()) {
        sources.push_back(image);
      }
    }
    return sources;
  }

  // Each leaves the images that it reads larger than those that it writes.
  Ratio ChooseRatio(Image* image) {
    if (!options_.scales || num_scales_ == 2) return {};
    switch (Number(12)) {
      case 0:
        ++num_scales_;
        return {2, 1};
      case 1:
        return {1, 2};
      case 2:
        if (image->is_read) return {};
        image->is_taken = true;
        return {3072, 4096};
      default:
        return {};
    }
  }

  std::string Offset(const Ratio& ratio) {
    const int offset = Number(2) == 0 ? 0 : Number(9) - 4;
    return absl::StrCat(ratio.divisor == 4096 ? 4096 * offset : offset);
  }

  static std::string Place(const std::string& x, const Ratio& x_ratio,
                           const std::string& y, const Ratio& y_ratio) {
    return absl::StrCat(", x, ", x_ratio.scale, ", ", x, ", ", x_ratio.divisor,
                        ", y, ", y_ratio.scale, ", ", y, ", ", y_ratio.divisor,
                        ", ");
  }

  void WriteReads(Image* source) {
    const Ratio x = ChooseRatio(source);
    const Ratio y = ChooseRatio(source);
    const Image& image = *source;
    if (Number(5) == 0 && x.divisor == 1 && y.divisor == 1) {
      return WriteWindow(image, x, y);
    }
    for (int count = 1 + Number(3); count > 0; --count) {
      const std::string column = Offset(x);
      const std::string row = Offset(y);
      const std::string pixel = NewValue();
      Add("input", image.modifiers, " ", pixel, " <- ", image.name,
          Place(column, x, row, y), Number(image.components));
      if (absl::StrContains(image.modifiers, "b32")) {
        Add("shr.b32 ", NewValue(), " <- ", pixel, ", ", 1 + Number(20));
      }
    }
  }

  // Adds up several neighbours.
  void WriteWindow(const Image& image, const Ratio& x, const Ratio& y) {
    const std::string sum = NewValue();
    const bool is_column = Number(2) == 0;
    const std::string other = Offset({});
    Add("mov ", sum, " <- ", Number(9));
    const int first = Number(3);
    Add("loop st100 <- ", first, ", ", first + 1 + Number(4), ", 1");
    Add("input", image.modifiers, " t90 <- ", image.name,
        Place(is_column ? other : "st100", x, is_column ? "st100" : other, y),
        Number(image.components));
    Add("mad ", sum, " <- ", sum, ", 3, t90");
    Add("endloop");
  }

  void WriteInstruction() {
    constexpr const char* kInstructions[] = {"add", "sub", "mul", "max",
                                             "min", "xor", "absd"};
    const std::string a = Value();
    const std::string b = Value();
    switch (Number(8)) {
      case 0:
        return Add("shr ", NewValue(), " <- ", a, ", ", 1 + Number(6));
      case 1:
        return Add("add ", NewValue(), " <- ", a, ", ", Number(100));
      case 2:
        return Add("add ", NewValue(), " <- ", a, Number(2) ? ", x" : ", y");
      case 3: {
        Add("slt p0 <- ", a, ", ", b);
        const std::string c = Value();
        return Add("sel ", NewValue(), " <- p0, ", c, ", ", Number(100));
      }
      default:
        return Add(kInstructions[Number(std::size(kInstructions))], " ",
                   NewValue(), " <- ", a, ", ", b);
    }
  }

  // All that the stage has computed counts, in t0.
  void WriteSum() {
    for (int i = 1; i < num_values_; ++i) Add("mad t0 <- t0, 3, t", i);
  }

  // It leaves its result in t0.
  void WriteLargeStage(const Image& source) {
    RandomProgramOptions options;
    options.vectors = 4;
    options.scalars = 2;
    options.reads_far = false;
    options.images = RandomProgramOptions::Images::kOneInput;
    code_ = absl::StrReplaceAll(
        MakeRandomProgram(&random_, options),
        {{"__in,", source.name + ","}, {"output __out[x][y][0] <- t0;\n", ""}});
    num_values_ = 1;
  }

  void WriteOutputs(int number, bool is_last) {
    for (int i = 0; i == 0 || (i == 1 && Number(5) == 0); ++i) {
      const bool is_for_host = is_last || Number(8) == 0;
      Image image = {absl::StrCat(is_for_host ? "__out" : "__mid", number,
                                  i == 0 ? "" : "b"),
                     ""};
      if (!is_for_host && options_.mixes_types) {
        constexpr const char* kModifiers[] = {"",    "",   "",     "",
                                              ".b8", ".s", ".b32", ".s.b8"};
        image.modifiers = kModifiers[Number(std::size(kModifiers))];
        if (Number(6) == 0) image.components = 2;
      }
      const bool is_wide = options_.scales && !is_for_host && Number(10) == 0;
      for (int column = 0; column <= (is_wide ? 1 : 0); ++column) {
        for (int component = 0; component < image.components; ++component) {
          std::string value = column + component == 0 ? "t0" : Value();
          if (absl::StrContains(image.modifiers, "b32")) {
            Add("mad.b32 t91 <- ", value, ", 1000, ", Value());
            value = "t91";
          }
          Add("output", image.modifiers, " ", image.name,
              Place(absl::StrCat(column), {is_wide ? 2 : 1, 1}, "0", {}),
              component, " <- ", value);
        }
      }
      image.is_read = is_for_host;
      images_.push_back(image);
    }
  }

  std::mt19937& random_;
  const RandomPipelineOptions options_;
  std::vector<Image> images_;
  std::string properties_;
  int num_scales_ = 0;
  std::string code_;  // Of the stage.
  int num_values_ = 0;
};

}  // namespace

std::vector<std::string> MakeRandomPipeline(
    std::mt19937* random, const RandomPipelineOptions& options) {
  return PipelineWriter(random, options).Write();
}

}  // namespace korvane
