/*
 * Writes a stage's results, either as elements of its own for each position or as sums over cells
 * of positions. WriteImage settles the components and how many elements a position covers, then
 * picks one of three forms: writes one by one, a loop over columns, or a loop over components.
 * WriteSums adds into elements that many positions share, and may use the result as the index of a
 * histogram instead. Both expect the stage's result in t0, so they must come after its
 * computations.
 */
#include "korvane/compiler/testing/random_outputs.h"

#include <string>

#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

// Where a position's elements lie along an axis.
struct Axis {
  // A position has this many elements, beginning at first: a count of 2 and a first of -1 give the
  // offsets -1 and 0.
  int count = 1;
  int first = 0;
};

// With the ratio {count, 1}, neighbouring positions lie count elements apart, so their elements
// don't overlap. The column is text because it may be the counter of a loop, while the row is
// already known here.
std::string PlaceOf(const Axis& x, const std::string& column, const Axis& y,
                    int row, RandomStage* stage) {
  return PlaceOf("x", {x.count, 1}, column, stage) +
         PlaceOf("y", {y.count, 1}, absl::StrCat(y.first + row), stage);
}

void WriteElements(const RandomImage& image, const Axis& x, const Axis& y,
                   RandomStage* stage) {
  for (int row = 0; row < y.count; ++row) {
    for (int column = 0; column < x.count; ++column) {
      for (int component = 0; component < image.components; ++component) {
        // None of the three is negative, so the sum is zero for the very first element alone.
        std::string value =
            row + column + component == 0 ? "t0" : stage->AnyValue().name;
        if (image.type.width == 32 && stage->Has("steps") && stage->Chance(2)) {
          value = stage->AnyValue().name;  // With all of its bits.
        } else if (image.type.width == 32) {
          // Scaled so that the value can need more than 16 bits: 100 becomes 100000. The register
          // t98 is scratch, written anew for each element and read by the output right after.
          stage->Add("mad.b32 t98 <- ", value, ", 1000, ", stage->AnyInput());
          value = "t98";
        }
        const std::string place =
            PlaceOf(x, absl::StrCat(x.first + column), y, row, stage);
        stage->Add("output", image.type.modifiers(), " ", image.name, place,
                   "[", component, "] <- ", value);
      }
    }
  }
}

// The columns come one after the other.
void WriteElementsInLoop(const RandomImage& image, const Axis& x, const Axis& y,
                         RandomStage* stage) {
  const std::string column = stage->NewScalar();
  const std::string value = stage->NewRegister();
  // The limit is exclusive: a first of -1 and a count of 2 give the rounds -1 and 0. The counter
  // goes into the value as well as the place, so the columns differ.
  stage->BeginBlock("loop ", column, " <- ", x.first, ", ",
                    stage->Name(x.first + x.count), ", 1");
  stage->Add("add ", value, " <- t0, ", column);
  for (int row = 0; row < y.count; ++row) {
    for (int component = 0; component < image.components; ++component) {
      const std::string place = PlaceOf(x, column, y, row, stage);
      stage->Add("output", image.type.modifiers(), " ", image.name, place, "[",
                 component, "] <- ", value);
    }
  }
  stage->EndBlock("endloop");
}

// The components do. Each round may write elements of two.
void WriteComponentsInLoop(const RandomImage& image, const Axis& x,
                           const Axis& y, RandomStage* stage) {
  const std::string component = stage->NewScalar();
  const std::string other = stage->NewScalar();
  const std::string value = stage->NewRegister();
  stage->BeginBlock("loop ", component, " <- 0, ",
                    stage->Name(image.components), ", 1");
  // Counts the other way: with three components, 0, 1 and 2 become 2, 1 and 0. Either register
  // passes through each component once, so whichever an output below picks, the loop writes all
  // components of its element.
  stage->Add("sub ", other, " <- ", image.components - 1, ", ", component);
  for (int row = 0; row < y.count; ++row) {
    for (int column = 0; column < x.count; ++column) {
      stage->Add("mad ", value, " <- ", component, ", 100, ",
                 stage->AnyValue().name);
      const std::string place =
          PlaceOf(x, absl::StrCat(x.first + column), y, row, stage);
      stage->Add("output", image.type.modifiers(), " ", image.name, place, "[",
                 stage->Pick({component, other}), "] <- ", value);
    }
  }
  stage->EndBlock("endloop");
}

}  // namespace

void WriteImage(RandomImage* image, RandomStage* stage) {
  if (stage->Has("components") && stage->Chance(6)) {
    // Two or three. The caller's image is changed, so that those who read it later know how many
    // there are.
    image->components = 2 + stage->Number(2);
  }
  const bool is_shifted = stage->Has("shifts") && stage->Chance(5);
  const auto choose_axis = [stage, is_shifted] {
    return Axis{stage->Has("elements") && stage->Chance(10) ? 2 : 1,
                is_shifted ? stage->Number(7) - 3 : 0};
  };
  const Axis x = choose_axis();
  const Axis y = choose_axis();
  // Each loop is used only where it makes more than one round: over two or more components, or
  // over two columns.
  if (image->components > 1 && stage->Has("rounds") && stage->Chance(3)) {
    WriteComponentsInLoop(*image, x, y, stage);
  } else if (x.count > 1 && image->type.width != 32 && stage->Chance(3)) {
    WriteElementsInLoop(*image, x, y, stage);
  } else {
    WriteElements(*image, x, y, stage);
  }
  if (!stage->Has("branches") || !stage->Chance(8)) return;
  // Writes the same elements once more under a condition. The writes above come first, so each
  // element has a value even where the branch isn't taken.
  const std::string condition = stage->ScalarCondition();
  stage->BeginBlock("if <- ", condition);
  WriteElements(*image, x, y, stage);
  stage->EndBlock("endif");
}

void WriteSums(const RandomImage& image, RandomStage* stage) {
  const auto choose_size = [stage] {
    // A cell's side is 32, 48, 64 or 80 positions, or else 2, 4, 8 or 16.
    return stage->Chance(6) ? 16 * (2 + stage->Number(4))
                            : 1 << (1 + stage->Number(4));
  };
  const ElementRatio x = {1, choose_size()};
  const ElementRatio y = {1, choose_size()};
  if (y.divisor > 16) {
    stage->Declare(".property __translator_option_reduction_input_width=128");
  }
  const ElementType type = {stage->Has("wide") && stage->Chance(2) ? 32 : 16};
  const auto add = [&](const std::string& component, const std::string& value) {
    const std::string place =
        PlaceOf("x", x, "0", stage) + PlaceOf("y", y, "0", stage);
    stage->Add("aadd", type.modifiers(), " ", image.name, place, "[", component,
               "] <- ", value);
  };
  if (stage->Has("histograms") && stage->Chance(3)) {
    const std::string component = stage->NewRegister();
    // The mask decides which bins can be hit: 3 gives 0 to 3, but 6 gives 0, 2, 4 and 6, and 40
    // gives 0, 8, 32 and 40, with gaps between them.
    stage->Add("and ", component, " <- t0, ",
               // Tall cells have memory for few.
               y.divisor > 16 ? stage->Pick({"1", "3", "6"})
                              : stage->Pick({"1", "3", "6", "15", "40"}));
    add(component, stage->Pick({"1", "1", "7", "t0"}));
    // A second addition, to a bin that the first may have hit for the same position.
    if (stage->Chance(4)) add("0", "5");
    return;
  }
  add("0", "t0");
  if (stage->Chance(3)) add("1", stage->AnyValue().name);
}

}  // namespace korvane
