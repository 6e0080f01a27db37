#ifndef KORVANE_COMPILER_TESTING_RANDOM_STAGE_H_
#define KORVANE_COMPILER_TESTING_RANDOM_STAGE_H_

#include <cstddef>
#include <initializer_list>
#include <random>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"

namespace korvane {

// Of pixels and registers.
struct ElementType {
  std::string modifiers() const;  // Such as ".s.b32".

  int width = 16;
  bool is_signed = false;
};

// The program of one stage as it grows, for generators of random programs:
//
//   stage.Declare(".external_type __lut UINT 16");
//   stage.Compute("lut", {}, "__lut, ", stage.AnyValue().name);
//
// What it hands out is written as people write it: a number may have a name,
// and conditions come from comparisons, parameters and other conditions.
class RandomStage {
 public:
  struct Value {
    std::string name;  // Of its register.
    ElementType type;
  };

  // The head declares what all stages have.
  RandomStage(std::mt19937* random, const std::set<std::string>& without,
              std::string head)
      : random_(*random), without_(without), head_(std::move(head)) {}

  // --- Choices

  int Number(int limit) {
    return static_cast<int>(random_() % static_cast<unsigned>(limit));
  }
  bool Chance(int one_in) { return Number(one_in) == 0; }
  template <typename T>
  T Pick(std::initializer_list<T> words) {
    return words.begin()[Number(static_cast<int>(words.size()))];
  }
  // See kPipelineFeatures.
  bool Has(const char* feature) const { return without_.count(feature) == 0; }
  ElementType ChooseType();

  // --- Lines

  template <typename... Parts>
  void Add(const Parts&... parts) {
    absl::StrAppend(&code_, parts..., ";\n");
  }
  // One of the declarations, of which each may stand there once.
  void Declare(const std::string& line) {
    if (!absl::StrContains(head_, line)) absl::StrAppend(&head_, line, "\n");
  }
  std::string NewRegister() { return absl::StrCat("t", num_registers_++); }
  std::string NewScalar() { return absl::StrCat("st", num_scalars_++); }

  // Adds "add.s t7 <- ..." for a new value.
  template <typename... Parts>
  Value Compute(const std::string& opcode, const ElementType& type,
                const Parts&... inputs) {
    const Value value = {NewRegister(), type};
    Add(opcode, type.modifiers(), " ", value.name, " <- ", inputs...);
    values_.push_back(value);
    return value;
  }
  // The same for all pixels.
  template <typename... Parts>
  Value ComputeScalar(const std::string& opcode, const ElementType& type,
                      const Parts&... inputs) {
    const Value value = {NewScalar(), type};
    Add(opcode, type.modifiers(), " ", value.name, " <- ", inputs...);
    scalars_.push_back(value);
    return value;
  }

  // "loop st3 <- 0, 4, 1" and "endloop", for example. What is computed between
  // them is of no use behind them.
  template <typename... Parts>
  void BeginBlock(const Parts&... parts) {
    Add(parts...);
    blocks_.push_back({values_.size(), scalars_.size()});
  }
  void EndBlock(const std::string& end);

  // --- Inputs

  // This number, or the name of a constant or parameter that is known when the
  // program is compiled.
  std::string Name(int number);
  // Rather one where something changes.
  int AnyNumber(int width);
  // One near the largest or smallest, perhaps of a narrower type.
  int AnyLimit(int width);
  // By how many bits, often those that a product may have behind the point.
  int AnyShift(int width) {
    return width > 8 && Chance(2) ? Pick({4, 8, 12}) : 1 + Number(width - 1);
  }
  // The name of a parameter that comes with each job, and has this value.
  std::string LateParameter(int number);

  const std::vector<Value>& values() const { return values_; }
  // There must be one.
  const Value& AnyValue() {
    return values_[Number(static_cast<int>(values_.size()))];
  }
  // Makes one if there is none.
  Value AnyScalar();
  // A value, scalar, position or number for an instruction of this width.
  std::string AnyInput(int width = 16);
  // A register such as "sp2".
  std::string ScalarCondition();

  // From now on, this is the only value.
  void SetResult(const std::string& code);

  // All that it has computed counts, in t0.
  void WriteSum();

  const std::string& head() const { return head_; }
  const std::string& code() const { return code_; }

 private:
  std::mt19937& random_;
  const std::set<std::string>& without_;
  std::string head_;
  std::string code_;
  std::vector<Value> values_;
  std::vector<Value> scalars_;
  int num_registers_ = 0;
  int num_scalars_ = 0;
  int num_conditions_ = 0;
  std::vector<std::pair<size_t, size_t>> blocks_;  // Values and scalars before.
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_STAGE_H_
