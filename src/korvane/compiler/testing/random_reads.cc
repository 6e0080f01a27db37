/*
 * Writes the instructions with which a stage reads one image, in a randomly chosen way. The
 * constructor of ReadWriter settles what the reads of one call share: their type, and either
 * ratios of elements to positions, a zoom from a table, or that the image is read as a stack or
 * mirrored. Write() then picks a form, from single reads to windows and long lines. Pixel() turns
 * offsets and a component into the place that an instruction names. Places are built before that
 * instruction is added, because choosing their parts may add instructions, too.
 */
#include "korvane/compiler/testing/random_reads.h"

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

using Value = RandomStage::Value;

// Offsets are added before the division, so one element further means 4096 with this divisor.
// Offset() multiplies accordingly: -4 becomes -16384.
constexpr int kWhole = 4096;  // The divisor of ratios with many digits.
constexpr int kFar = 20;      // Lines have 41 pixels.

class ReadWriter {
 public:
  // ChooseType() reads image_ and stage_, so these must stay declared before type_. ChooseZoom()
  // comes last because it replaces both ratios. It may already add instructions to the stage.
  ReadWriter(RandomImage* image, RandomStage* stage)
      : image_(*image), stage_(*stage), type_(ChooseType()) {
    if (image_.components > 1 && stage_.Has("stacks") && stage_.Chance(3)) {
      is_stack_ = true;
      return;
    }
    if (stage_.Has("mirrors") && stage_.Chance(20)) {
      is_mirrored_ = true;
      return;
    }
    x_ = ChooseRatio();
    y_ = stage_.Chance(2) ? x_ : ChooseRatio();
    ChooseZoom();
  }

  void Write() {
    if (is_stack_) return WriteChoices();
    if (is_mirrored_) {
      const std::string place = Pixel("0", "0", ChooseComponent());
      stage_.Compute(
          stage_.Pick({"input.flip_x", "input.flip_y", "input.flip_x.flip_y"}),
          type_, place);
      return;
    }
    if (x_.IsWhole() && y_.IsWhole() && stage_.Has("lines") &&
        stage_.Chance(10)) {
      return WriteLines();
    }
    // Counters of windows, and the run-time offsets below, are not multiplied by kWhole. With a
    // zoom, 4 would move a read by 4/4096 of an element.
    if (zoom_.empty() && stage_.Has("windows") && stage_.Chance(4)) {
      return WriteWindow();
    }
    for (int count = 1 + stage_.Number(3); count > 0; --count) {
      std::string column = Offset(x_);
      std::string row = Offset(y_);
      if (zoom_.empty() && stage_.Has("places") && stage_.Chance(8)) {
        (stage_.Chance(2) ? column : row) = RunTimeOffset();
      }
      const std::string place = Pixel(column, row, ChooseComponent());
      stage_.Compute("input", type_, place);
    }
  }

 private:
  // Not always that of who writes the image.
  ElementType ChooseType() {
    ElementType type = image_.type;
    if (!stage_.Has("types") || !stage_.Chance(8)) return type;
    type.is_signed = !type.is_signed;
    // The sign may change for each image, but the width only for those that the host does not
    // provide.
    const bool is_for_host = absl::StartsWith(image_.name, "__in");
    if (!is_for_host && stage_.Chance(2)) type.width = stage_.Pick({8, 16, 32});
    return type;
  }

  ElementRatio ChooseRatio() {
    // Only images not yet marked as read get a fraction or a zoom, and both mark them as taken.
    // 3072 and 6144 over 4096 are 3/4 and 3/2.
    if (stage_.Has("fractions") && !image_.is_read && stage_.Chance(20)) {
      image_.is_taken = true;
      return stage_.Pick<ElementRatio>(
          {{3, 2}, {2, 3}, {3072, kWhole}, {6144, kWhole}});
    }
    if (!stage_.Has("ratios") || !stage_.Chance(5)) return {};
    return stage_.Pick<ElementRatio>(
        {{1, 2}, {1, 2}, {1, 3}, {1, 4}, {2, 1}, {2, 1}, {3, 1}});
  }

  // A table says how large the step from pixel to pixel is, within limits.
  void ChooseZoom() {
    if (!stage_.Has("zooms") || image_.is_read || !stage_.Chance(40)) return;
    image_.is_taken = true;
    // It comes with each job, and the host reads it, too.
    const std::string table = stage_.Pick({"__zoom_3000", "__zoom_5500"});
    stage_.Declare(absl::StrCat(".external_type ", table, " INT 16"));
    zoom_ = stage_.NewScalar();
    stage_.Add("ldc.s ", zoom_, " <- ", table, ", 0");
    // Whatever the table says, the step stays between 1/2 and 3/2 of an element: 8000 becomes
    // 6144, and 6144 / 4096 is 1.5.
    stage_.Add("max ", zoom_, " <- ", zoom_, ", ", stage_.Name(2048));
    stage_.Add("min ", zoom_, " <- ", zoom_, ", ", stage_.Name(6144));
    x_ = y_ = {kWhole, kWhole};
  }

  std::string Pixel(const std::string& column, const std::string& row,
                    const std::string& component) {
    // With a zoom of 6144 and a column of 4096, x = 10 gives (61440 + 4096) / 4096 = 16, one
    // element after 15.
    const std::string places =
        zoom_.empty()
            ? PlaceOf("x", x_, column, &stage_) + PlaceOf("y", y_, row, &stage_)
            : absl::StrCat("[(x*", zoom_, "+", column, " )/", kWhole, "][(y*",
                           zoom_, "+", row, " )/", kWhole, "]");
    return absl::StrCat(image_.name, places, "[", component, "]");
  }

  std::string Offset(const ElementRatio& ratio) {
    const int offset = stage_.Chance(2) ? 0 : stage_.Number(9) - 4;
    return stage_.Name(ratio.divisor == kWhole ? kWhole * offset : offset);
  }

  // The host's images have all of them; between stages, the writer decides.
  std::string ChooseComponent() {
    const int last = image_.components - 1;
    if (last == 0 || !stage_.Chance(3)) {
      return stage_.Name(stage_.Number(last + 1));
    }
    const std::string number = stage_.AnyScalar().name;
    const std::string component = stage_.NewScalar();
    stage_.Add("min ", component, " <- ", number, ", ", last);
    return component;
  }

  // Each pixel takes its component, or a near neighbour's.
  void WriteChoices() {
    stage_.Compute("input", type_, Pixel("0", "0", "0"));
    for (int count = 1 + stage_.Number(2); count > 0; --count) {
      const std::string component = stage_.NewRegister();
      const bool is_rest = stage_.Chance(2);
      // Both ways end at an existing component: of 4, the value 10 gives 10 rem 4 = 2 or min(10,
      // 3) = 3. For min, !is_rest takes off the 1.
      stage_.Add(is_rest ? "rem " : "min ", component, " <- ",
                 stage_.AnyValue().name, ", ", image_.components - !is_rest);
      const std::string column = stage_.Name(stage_.Number(4));
      const std::string row = stage_.Name(stage_.Number(4));
      const std::string place = Pixel(column, row, component);
      stage_.Compute("input", type_, place);
    }
  }

  // --- Offsets that are only known at run time

  std::string RunTimeOffset() {
    // Each case bounds the offset, whatever the number is. With the limit 7, 13 becomes 5 by the
    // mask, and 2 once -3 is added; max.s and min.s keep it from -3 to 3. AnyValue() is only asked
    // if there are values, and lanes draw from fewer cases, as the last one needs a scalar
    // condition.
    const bool is_for_lanes = !stage_.values().empty() && stage_.Chance(3);
    const std::string offset =
        is_for_lanes ? stage_.NewRegister() : stage_.NewScalar();
    const std::string number =
        is_for_lanes ? stage_.AnyValue().name : stage_.AnyScalar().name;
    // Lanes choose among few.
    const int limit = is_for_lanes ? 3 : 7;
    switch (stage_.Number(is_for_lanes ? 3 : 5)) {
      case 0:
        stage_.Add("and ", offset, " <- ", number, ", ", limit);
        break;
      case 1:
        stage_.Add("max.s ", offset, " <- ", number, ", ", -(limit / 2));
        stage_.Add("min.s ", offset, " <- ", offset, ", ", limit / 2);
        break;
      case 2:
        // Many leave out the sign.
        stage_.Add("and ", offset, " <- ", number, ", ", limit);
        stage_.Add(stage_.Pick({"add", "add.s"}), " ", offset, " <- ", offset,
                   ", ", stage_.Name(-1 - stage_.Number(limit)));
        break;
      case 3:
        stage_.Add("and ", offset, " <- ", number, ", ", limit);
        stage_.Add(stage_.Pick({"sub", "sub.s"}), " ", offset, " <- ",
                   stage_.Name(stage_.Number(3)), ", ", offset);
        break;
      default:
        stage_.Add(stage_.Pick({"sel", "sel.s"}), " ", offset, " <- ",
                   stage_.ScalarCondition(), ", ", -1 - stage_.Number(4), ", ",
                   stage_.Number(4));
    }
    return offset;
  }

  // --- Windows

  // Their sum, or the largest one.
  struct Collection {
    Value result;
    std::string component;
    bool finds_largest;
    int weight;
  };

  // Has to run before the loops begin, since inside of one, mov would start the result again in
  // each round. Component and weight are drawn once for all pixels.
  Collection BeginCollection() {
    ElementType type = type_;
    // One byte of 255 with the weight 5 already makes 1275, more than 8 bits can hold.
    if (type.width == 8) type.width = 16;
    const Value result = stage_.Compute("mov", type, stage_.Number(9));
    return {result, ChooseComponent(), stage_.Chance(4), 1 + stage_.Number(5)};
  }

  void Collect(const Collection& collection, const std::string& column,
               const std::string& row) {
    const auto& [result, component, finds_largest, weight] = collection;
    const std::string modifiers = result.type.modifiers();
    const std::string pixel = stage_.NewRegister();
    stage_.Add("input", type_.modifiers(), " ", pixel, " <- ",
               Pixel(column, row, component));
    if (finds_largest) {
      stage_.Add("max", modifiers, " ", result.name, " <- ", result.name, ", ",
                 pixel);
    } else {
      stage_.Add("mad", modifiers, " ", result.name, " <- ", pixel, ", ",
                 stage_.Name(weight), ", ", result.name);
    }
  }

  // The caller has to end the block, and the counter is meant for use until then.
  std::string BeginLoop(int start, int end, int step) {
    const std::string counter = stage_.NewScalar();
    stage_.BeginBlock(stage_.Pick({"loop.s ", "loop "}), counter, " <- ",
                      stage_.Name(start), ", ", stage_.Name(end), ", ", step);
    return counter;
  }

  // The end is not included, so a half size of 4 runs from -4 to 4. Doubled, that is -8 to 8,
  // which is only done where both ratios are 1.
  std::string BeginWindowLoop(int half_size) {
    const std::string counter =
        BeginLoop(-half_size, half_size + 1, 1 + stage_.Chance(6));
    // Every other pixel.
    if (!x_.IsOne() || !y_.IsOne() || !stage_.Chance(6)) return counter;
    const std::string offset = stage_.NewScalar();
    stage_.Add(stage_.Pick({"mul", "mul.s"}), " ", offset, " <- ", counter,
               ", ", 2);
    return offset;
  }

  void WriteWindow() {
    const Collection window = BeginCollection();
    const std::string row = BeginWindowLoop(stage_.Number(5));
    if (stage_.Chance(2)) {
      // The argument opens the second loop before Collect() adds its read, which therefore lands
      // inside both. The next EndBlock() closes the inner one only.
      Collect(window, BeginWindowLoop(stage_.Number(5)), row);
      stage_.EndBlock("endloop");
    } else {
      for (const char* column : {"-1", "0", "1"}) Collect(window, column, row);
    }
    stage_.EndBlock("endloop");
  }

  // Loops that go far along a row or column, each its own way, and pixels that
  // are as far away.
  void WriteLines() {
    const Collection lines = BeginCollection();
    const bool is_row = stage_.Chance(2);
    const auto collect = [&](const std::string& along, int across) {
      const std::string other = stage_.Name(across);
      Collect(lines, is_row ? along : other, is_row ? other : along);
    };
    for (int count = 1 + stage_.Number(3); count > 0; --count) {
      const int start = stage_.Number(2 * kFar) - kFar;
      // Leaves at least one round. As long as Number(n) stays below n, the end is at most kFar +
      // 1: from 19, it is 20 or 21, so the counter stops at 20.
      const int end = start + 1 + stage_.Number(kFar + 1 - start);
      const std::string counter = BeginLoop(start, end, 1 + stage_.Number(4));
      collect(counter, stage_.Number(3) - 1);
      while (stage_.Chance(2)) {
        const std::string neighbour = stage_.NewScalar();
        stage_.Add(stage_.Pick({"add", "add.s"}), " ", neighbour, " <- ",
                   counter, ", ", 1 + stage_.Number(4));
        collect(stage_.Chance(3) ? counter : neighbour, stage_.Number(7) - 3);
      }
      stage_.EndBlock("endloop");
    }
    // Single pixels outside of the loops, which still go into the same result.
    while (stage_.Chance(2)) {
      collect(stage_.Name(stage_.Number(2 * kFar + 1) - kFar),
              stage_.Number(2 * kFar + 1) - kFar);
    }
  }

  RandomImage& image_;
  RandomStage& stage_;
  const ElementType type_;
  ElementRatio x_, y_;
  std::string zoom_;       // The register.
  bool is_stack_ = false;  // Each pixel chooses the component.
  bool is_mirrored_ = false;
};

}  // namespace

// The offset counts in parts of the divisor: at 1/2, x = 5 with the offset 1 gives 6 / 2 = 3. Only
// the text "0" allows the shorter forms without an offset; a name that stands for zero stays.
// Negative numbers just follow the plus, as in "[x*2+-3]".
std::string PlaceOf(const char* axis, const ElementRatio& ratio,
                    const std::string& offset, RandomStage* stage) {
  const std::string product =
      ratio.scale == 1 ? axis
                       : absl::StrCat(axis, "*", stage->Name(ratio.scale));
  if (ratio.divisor == 1) {
    return absl::StrCat("[", product, offset == "0" ? "" : "+" + offset, "]");
  }
  const std::string divisor = stage->Name(ratio.divisor);
  if (ratio.scale == 1 && offset == "0") {
    return absl::StrCat("[", axis, "/", divisor, "]");
  }
  // Names may have parentheses, so a blank ends them.
  return absl::StrCat("[(", product, "+", offset, " )/", divisor, "]");
}

// Each call makes its choices anew, so a stage may read the same image again with another type or
// ratio.
void WriteReads(RandomImage* image, RandomStage* stage) {
  ReadWriter(image, stage).Write();
}

}  // namespace korvane
