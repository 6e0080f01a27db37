#include "korvane/compiler/testing/random_pipelines.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "korvane/compiler/testing/random_programs.h"

namespace korvane {
namespace {

// Of elements and registers.
struct Type {
  int width = 16;
  bool is_signed = false;

  std::string modifiers() const {
    return absl::StrCat(is_signed ? ".s" : "",
                        width == 16 ? "" : absl::StrCat(".b", width));
  }
};

struct Image {
  std::string name;
  Type type;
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

struct Value {
  std::string name;
  Type type;
};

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

class PipelineWriter {
 public:
  PipelineWriter(std::mt19937* random, const RandomPipelineOptions& options)
      : random_(*random), options_(options) {}

  std::vector<std::string> Write() {
    for (int i = 0; i == 0 || (i < 3 && Chance(3)); ++i) {
      Image image = {absl::StrCat("__in", i), ChooseType()};
      if (Has("components") && Chance(6)) image.components = 2 + Number(2);
      images_.push_back(image);
    }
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
  bool Chance(int one_in) { return Number(one_in) == 0; }
  bool Has(const char* feature) const {
    return options_.without.count(feature) == 0;
  }
  std::string Pick(std::initializer_list<const char*> words) {
    return words.begin()[Number(static_cast<int>(words.size()))];
  }

  // --- Lines of a stage

  template <typename... Parts>
  void Add(const Parts&... parts) {
    absl::StrAppend(&code_, parts..., ";\n");
  }
  // One of its declarations, of which each may stand there once.
  void Declare(const std::string& line) {
    if (!absl::StrContains(head_, line)) absl::StrAppend(&head_, line, "\n");
  }

  const Value& AnyValue() {
    return values_[Number(static_cast<int>(values_.size()))];
  }
  // Adds "add.s t7 <- ..." for a new value.
  template <typename... Parts>
  Value Compute(const std::string& opcode, const Type& type,
                const Parts&... inputs) {
    const Value value = {absl::StrCat("t", num_registers_++), type};
    Add(opcode, type.modifiers(), " ", value.name, " <- ", inputs...);
    values_.push_back(value);
    return value;
  }
  std::string NewScalar() { return absl::StrCat("st", num_scalars_++); }

  Type ChooseType() {
    Type type;
    if (Has("bytes") && Chance(4)) type.width = 8;
    if (Has("wide") && Chance(8)) type.width = 32;
    type.is_signed = Has("signed") && Chance(4);
    return type;
  }

  // --- Stages

  // Programs that are merged must agree on them.
  void ChooseOptions() {
    if (Has("merging") && Chance(3)) {
      absl::StrAppend(&properties_, kOptionPrefix,
                      "stage_merge_strategy=", 1 + Number(2), "\n");
    }
    std::set<std::string> chosen;
    while (Number(100) < options_.options_percent) {
      const std::string option = kOptions[Number(std::size(kOptions))];
      if (!chosen.insert(option.substr(0, option.find('='))).second) continue;
      absl::StrAppend(&properties_, kOptionPrefix, option, "\n");
    }
  }

  std::string WriteStage(int number, bool is_last) {
    head_ = properties_;
    code_.clear();
    values_.clear();
    num_registers_ = num_scalars_ = 0;
    const std::vector<Image*> sources = ChooseSources(is_last);
    const Image& first = *sources.front();
    if (Has("large") && sources.size() == 1 && first.type.width == 16 &&
        !first.type.is_signed && Chance(8)) {
      WriteLargeStage(first);
    } else {
      for (Image* source : sources) WriteReads(source);
      for (int count = 1 + Number(5); count > 0; --count) WriteInstruction();
      WriteSum();
    }
    for (Image* source : sources) source->is_read = true;
    WriteOutputs(number, is_last);
    // The compiler gives this one blocks of pixels if it may.
    const bool is_for_blocks =
        number == 0 && absl::StrContains(properties_, "super_pixel");
    return absl::StrCat(
        is_for_blocks ? "[denoised]" : absl::StrCat("[s", number, "]"),
        "\n!visa\n", head_, code_, "terminate;\n");
  }

  // The last stage reads all that nobody has read yet.
  std::vector<Image*> ChooseSources(bool is_last) {
    auto num_free = static_cast<size_t>(
        std::count_if(images_.begin(), images_.end(),
                      [](const Image& image) { return !image.is_taken; }));
    if (num_free == 0) {
      images_.push_back({absl::StrCat("__in", images_.size()), ChooseType()});
      ++num_free;
    }
    std::vector<Image*> sources;
    for (Image& image : images_) {
      if (is_last && !image.is_read) sources.push_back(&image);
    }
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

  // --- Reading images

  Ratio ChooseRatio(Image* image) {
    if (Has("fractions") && !image->is_read && Chance(20)) {
      image->is_taken = true;
      constexpr Ratio kFractions[] = {
          {3, 2}, {2, 3}, {3072, 4096}, {6144, 4096}};
      return kFractions[Number(std::size(kFractions))];
    }
    if (!Has("ratios") || !Chance(5)) return {};
    constexpr Ratio kRatios[] = {{1, 2}, {1, 2}, {1, 3}, {1, 4},
                                 {2, 1}, {2, 1}, {3, 1}};
    return kRatios[Number(std::size(kRatios))];
  }

  // "[x]", "[x*2+1]" or "[(x*3+-1)/2]".
  static std::string Place(const char* axis, const Ratio& ratio,
                           const std::string& offset) {
    const std::string product =
        ratio.scale == 1 ? axis : absl::StrCat(axis, "*", ratio.scale);
    if (ratio.divisor == 1) {
      return absl::StrCat("[", product, offset == "0" ? "" : "+" + offset, "]");
    }
    if (ratio.scale == 1 && offset == "0") {
      return absl::StrCat("[", axis, "/", ratio.divisor, "]");
    }
    return absl::StrCat("[(", product, "+", offset, ")/", ratio.divisor, "]");
  }

  std::string Offset(const Ratio& ratio) {
    const int offset = Chance(2) ? 0 : Number(9) - 4;
    return absl::StrCat(ratio.divisor == 4096 ? 4096 * offset : offset);
  }

  // Lanes choose among few.
  std::string RunTimeOffset() {
    if (values_.empty() || !Chance(3)) return RunTimeScalar();
    const std::string offset = absl::StrCat("t", num_registers_++);
    Add("and ", offset, " <- ", AnyValue().name, ", ", Pick({"1", "3"}));
    return offset;
  }

  // A small number that the compiler does not know.
  std::string RunTimeScalar() {
    const std::string offset = NewScalar();
    if (Has("tables") && Chance(2)) {
      Declare(".external_type __k UINT 16");
      Add("ldc ", offset, " <- __k, ", Number(8));
      Add("and ", offset, " <- ", offset, ", 7");
    } else {
      Declare(".set __near=0 null[-1]");
      Add("and ", offset, " <- __near, 7");
    }
    return offset;
  }

  void WriteReads(Image* source) {
    const Image& image = *source;
    const Ratio x = ChooseRatio(source);
    const Ratio y = Chance(2) ? x : ChooseRatio(source);
    const std::string component =
        absl::StrCat("[", Number(image.components), "]");
    const auto read = [&](const std::string& column, const std::string& row) {
      return absl::StrCat(image.name, Place("x", x, column), Place("y", y, row),
                          component);
    };
    if (Has("windows") && Chance(4)) return WriteWindow(image, read);
    for (int count = 1 + Number(3); count > 0; --count) {
      std::string column = Offset(x);
      std::string row = Offset(y);
      if (Has("places") && Chance(10)) {
        (Chance(2) ? column : row) = RunTimeOffset();
      }
      Compute("input", image.type, read(column, row));
    }
  }

  // Adds up neighbours, or finds the largest one.
  template <typename Read>
  void WriteWindow(const Image& image, const Read& read) {
    Type type = image.type;
    if (type.width == 8) type.width = 16;
    const Value result = Compute("mov", type, Number(9));
    const bool finds_largest = Chance(4);
    const int weight = 1 + Number(5);
    const std::string row = NewScalar();
    const int half_height = Number(5);
    Add("loop.s ", row, " <- ", -half_height, ", ", half_height + 1, ", 1");
    const std::string pixel = absl::StrCat("t", num_registers_++);
    const auto add = [&](const std::string& column) {
      Add("input", image.type.modifiers(), " ", pixel, " <- ",
          read(column, row));
      if (finds_largest) {
        Add("max", type.modifiers(), " ", result.name, " <- ", result.name,
            ", ", pixel);
      } else {
        Add("mad", type.modifiers(), " ", result.name, " <- ", pixel, ", ",
            weight, ", ", result.name);
      }
    };
    if (Chance(2)) {
      const std::string column = NewScalar();
      const int half_width = Number(5);
      Add("loop.s ", column, " <- ", -half_width, ", ", half_width + 1, ", 1");
      add(column);
      Add("endloop");
    } else {
      for (const char* column : {"-1", "0", "1"}) add(column);
    }
    Add("endloop");
  }

  // --- Computing

  Type TypeOfBoth(const Value& a, const Value& b) {
    return {std::max({a.type.width, b.type.width, 16}),
            a.type.is_signed || b.type.is_signed};
  }

  void WriteInstruction() {
    const Value a = AnyValue();
    const Value b = AnyValue();
    const Type type = TypeOfBoth(a, b);
    switch (Number(14)) {
      case 0:
        Compute("shr", type, a.name, ", ", 1 + Number(6));
        return;
      case 1:
        Compute("add", type, a.name, ", ", Number(100));
        return;
      case 2:
        Compute("add", type, a.name, ", ", Pick({"x", "y"}));
        return;
      case 3:
        Add("slt", type.modifiers(), " p0 <- ", a.name, ", ", b.name);
        Compute("sel", type, "p0, ", AnyValue().name, ", ", Number(100));
        return;
      case 4:
        Compute(Pick({"div", "rem"}), type, a.name, ", ", 1 + Number(20));
        return;
      case 5:
        if (Has("tables")) return WriteLookup(a);
        break;
      case 6:
        if (Has("parameters")) return WriteParameter(a);
        break;
      case 7:
        if (Has("floats")) return WriteFloats(a);
        break;
    }
    Compute(Pick({"add", "sub", "mul", "max", "min", "xor", "absd"}), type,
            a.name, ", ", b.name);
  }

  // Stages share the tables, and look at different parts of them.
  void WriteLookup(const Value& index) {
    if (Chance(2)) {
      const std::string constant = NewScalar();
      Declare(".external_type __k UINT 16");
      Add("ldc ", constant, " <- __k, ", Number(10));
      Compute("add", {}, index.name, ", ", constant);
      return;
    }
    Compute("and", {}, index.name, ", ", Pick({"15", "63", "255"}));
    const std::string place = values_.back().name;
    if (Has("bytes") && Chance(3)) {
      Declare(".external_type __curve UINT 8");
      Compute("lut", {8}, "__curve, ", place);
    } else {
      Declare(".external_type __lut UINT 16");
      Compute("lut", {}, "__lut, ", place);
    }
  }

  void WriteParameter(const Value& value) {
    const char* const name = Chance(2) ? "__gain" : "__bias";
    Declare(absl::StrCat(".set ", name, "=0 null[-1]"));
    if (Has("unneeded") && Chance(6)) {
      Compute("mul", {}, name, ", 0");
    } else {
      Compute(Pick({"add", "mul"}), {}, value.name, ", ", name);
    }
  }

  // Whole numbers, so small that processors lose none of their digits.
  void WriteFloats(const Value& value) {
    const std::string number = absl::StrCat("t", num_registers_++);
    const std::string result = absl::StrCat("t", num_registers_++);
    // Half precision has whole numbers up to 2048.
    const bool is_half = Chance(3);
    const std::string width = is_half ? ".b16 " : ".b32 ";
    const char* const suffix = is_half ? ".0h" : ".0f";
    Add("and ", number, " <- ", value.name, is_half ? ", 31" : ", 63");
    Add("i2f.s", width, result, " <- ", number, ", 16");
    Add(Pick({"mulfp", "addfp", "subfp"}), width, result, " <- ", result, ", ",
        1 + Number(30), suffix);
    if (Chance(2)) {
      Add("madfp", width, result, " <- ", result, ", 2", suffix, ", ",
          Number(9), suffix);
    }
    Compute("f2i", {16, true}, result, is_half ? ", 16" : ", 32");
  }

  // All that the stage has computed counts, in t0.
  void WriteSum() {
    for (size_t i = 1; i < values_.size(); ++i) {
      const Value value = values_[i];
      if (value.type.width == 32) {
        Add("shr.b32 t99 <- ", value.name, ", ", 1 + Number(20));
        Add("mad t0 <- t0, 5, t99");
      }
      Add("mad t0 <- t0, 3, ", value.name);
    }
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
    values_ = {{"t0", {}}};
    num_registers_ = 1;
  }

  // --- Writing images

  void WriteOutputs(int number, bool is_last) {
    for (int i = 0; i == 0 || (i < 3 && Chance(5)); ++i) {
      const bool is_for_host = is_last || Chance(8);
      Image image = {absl::StrCat(is_for_host ? "__out" : "__mid", number,
                                  i == 0 ? "" : absl::StrCat("_", i)),
                     ChooseType()};
      image.is_read = is_for_host;
      if (is_for_host && Has("sums") && Chance(6)) {
        WriteSums(image);
        continue;
      }
      if (Has("components") && Chance(6)) image.components = 2 + Number(2);
      const Ratio x = {Has("elements") && Chance(10) ? 2 : 1, 1};
      const Ratio y = {Has("elements") && Chance(10) ? 2 : 1, 1};
      const bool has_branch = Has("branches") && Chance(8);
      WriteElements(image, x, y);
      if (has_branch) {
        const std::string condition = RunTimeScalar();
        Add("slt sp0 <- ", condition, ", ", Number(5));
        Add("if <- sp0");
        WriteElements(image, x, y);
        Add("endif");
      }
      images_.push_back(image);
    }
  }

  void WriteElements(const Image& image, const Ratio& x, const Ratio& y) {
    for (int row = 0; row < y.scale; ++row) {
      for (int column = 0; column < x.scale; ++column) {
        for (int component = 0; component < image.components; ++component) {
          std::string value =
              row + column + component == 0 ? "t0" : AnyValue().name;
          if (image.type.width == 32) {
            Add("mad.b32 t98 <- ", value, ", 1000, ", AnyValue().name);
            value = "t98";
          }
          Add("output", image.type.modifiers(), " ", image.name,
              Place("x", x, absl::StrCat(column)),
              Place("y", y, absl::StrCat(row)), "[", component, "] <- ", value);
        }
      }
    }
  }

  // Of cells: of one or two values, or of what pixels choose.
  void WriteSums(const Image& image) {
    const auto choose_size = [this] {
      return Chance(6) ? 16 * (2 + Number(4)) : 1 << (1 + Number(4));
    };
    const Ratio x = {1, choose_size()};
    const Ratio y = {1, choose_size()};
    if (y.divisor > 16) {
      Declare(absl::StrCat(kOptionPrefix, "reduction_input_width=72"));
    }
    const Type type = {Has("wide") && Chance(2) ? 32 : 16, false};
    const auto add = [&](const auto& component, const std::string& value) {
      Add("aadd", type.modifiers(), " ", image.name, Place("x", x, "0"),
          Place("y", y, "0"), "[", component, "] <- ", value);
    };
    if (Has("histograms") && Chance(3)) {
      const std::string component = absl::StrCat("t", num_registers_++);
      Add("and ", component, " <- t0, ", Pick({"1", "3", "6", "15", "40"}));
      add(component, Pick({"1", "1", "7", "t0"}));
      if (Chance(4)) add(0, "5");
      return;
    }
    add(0, "t0");
    if (Chance(3)) add(1, AnyValue().name);
  }

  std::mt19937& random_;
  const RandomPipelineOptions options_;
  std::vector<Image> images_;
  std::string properties_;  // Of all programs.

  // Of the stage.
  std::string head_;
  std::string code_;
  std::vector<Value> values_;
  int num_registers_ = 0;
  int num_scalars_ = 0;
};

}  // namespace

std::vector<std::string> MakeRandomPipeline(
    std::mt19937* random, const RandomPipelineOptions& options) {
  return PipelineWriter(random, options).Write();
}

}  // namespace korvane
