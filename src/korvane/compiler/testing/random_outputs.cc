#include "korvane/compiler/testing/random_outputs.h"

#include <string>

#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

void WriteElements(const RandomImage& image, const ElementRatio& x,
                   const ElementRatio& y, RandomStage* stage) {
  for (int row = 0; row < y.scale; ++row) {
    for (int column = 0; column < x.scale; ++column) {
      for (int component = 0; component < image.components; ++component) {
        std::string value =
            row + column + component == 0 ? "t0" : stage->AnyValue().name;
        if (image.type.width == 32) {
          stage->Add("mad.b32 t98 <- ", value, ", 1000, ", stage->AnyInput());
          value = "t98";
        }
        const std::string place = PlaceOf("x", x, absl::StrCat(column), stage) +
                                  PlaceOf("y", y, absl::StrCat(row), stage);
        stage->Add("output", image.type.modifiers(), " ", image.name, place,
                   "[", component, "] <- ", value);
      }
    }
  }
}

// The columns come one after the other.
void WriteElementsInLoop(const RandomImage& image, const ElementRatio& x,
                         const ElementRatio& y, RandomStage* stage) {
  const std::string column = stage->NewScalar();
  const std::string value = stage->NewRegister();
  stage->BeginBlock("loop ", column, " <- 0, ", stage->Name(x.scale), ", 1");
  stage->Add("add ", value, " <- t0, ", column);
  for (int row = 0; row < y.scale; ++row) {
    for (int component = 0; component < image.components; ++component) {
      const std::string place = PlaceOf("x", x, column, stage) +
                                PlaceOf("y", y, absl::StrCat(row), stage);
      stage->Add("output", image.type.modifiers(), " ", image.name, place, "[",
                 component, "] <- ", value);
    }
  }
  stage->EndBlock("endloop");
}

}  // namespace

void WriteImage(RandomImage* image, RandomStage* stage) {
  if (stage->Has("components") && stage->Chance(6)) {
    image->components = 2 + stage->Number(2);
  }
  const auto choose_ratio = [stage] {
    return ElementRatio{stage->Has("elements") && stage->Chance(10) ? 2 : 1, 1};
  };
  const ElementRatio x = choose_ratio();
  const ElementRatio y = choose_ratio();
  if (x.scale > 1 && image->type.width != 32 && stage->Chance(3)) {
    WriteElementsInLoop(*image, x, y, stage);
  } else {
    WriteElements(*image, x, y, stage);
  }
  if (!stage->Has("branches") || !stage->Chance(8)) return;
  const std::string condition = stage->ScalarCondition();
  stage->BeginBlock("if <- ", condition);
  WriteElements(*image, x, y, stage);
  stage->EndBlock("endif");
}

void WriteSums(const RandomImage& image, RandomStage* stage) {
  const auto choose_size = [stage] {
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
    stage->Add("and ", component, " <- t0, ",
               stage->Pick({"1", "3", "6", "15", "40"}));
    add(component, stage->Pick({"1", "1", "7", "t0"}));
    if (stage->Chance(4)) add("0", "5");
    return;
  }
  add("0", "t0");
  if (stage->Chance(3)) add("1", stage->AnyValue().name);
}

}  // namespace korvane
