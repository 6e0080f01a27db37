#ifndef KORVANE_COMPILER_ASSEMBLER_MACHINE_OPERATIONS_H_
#define KORVANE_COMPILER_ASSEMBLER_MACHINE_OPERATIONS_H_

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "absl/types/span.h"
#include "korvane/compiler/assembler/instruction_word.h"
#include "korvane/interfaces/hardware/hw_config.h"

// What the processor can do, and how its instruction words say so. The table of
// operations is in machine_operations.cc.
namespace korvane::assembler {

struct VersionRange {
  constexpr bool Has(common::hardware::IsaVersion version) const {
    return first <= version && version <= last;
  }

  common::hardware::IsaVersion first;
  common::hardware::IsaVersion last;
};
inline constexpr VersionRange kNever = {common::hardware::IsaVersion::PELMAR,
                                        common::hardware::IsaVersion::TAVIK};

// Codes mean something else in each set.
enum class OperationSet {
  kMath,     // Of the scalar and the math lane.
  kMad,      // Multiplications, in place of these.
  kControl,  // Of the scalar lane alone.
  kMemory,
};

// An operand of an operation, and the lane's field that it is encoded in.
struct Place {
  // By the letters of the table, which explains them.
  enum Kind : char {
    kRegister = 'r',
    kSigned = 'i',
    kDistance = 'd',
    kPredicate = 'p',
    kAddress = 'a',
    kSource = 's',
    kInterlock = 'l',
    kNothing = '_',
    // Without a field of their own.
    kSharedPredicate = '=',
    kSharedFlag = '~',
    kWordAddress = '@',
    kOldResult = 'o',
    kOptionalOldResult = '?',
    kInterlockRegisters = 'g',
  };

  constexpr bool HasField() const {
    return std::string_view("ridpasl_").find(kind) != std::string_view::npos;
  }
  // Whether it is a predicate that shares the field of a register.
  constexpr bool SharesField() const {
    return kind == kSharedPredicate || kind == kSharedFlag;
  }

  Kind kind = kNothing;
  uint8_t field = 0;
};

// All of them, as in the text of a program.
class OperandPlaces {
 public:
  // Implicit, and only for the table.
  constexpr OperandPlaces(const char* letters);

  absl::Span<const Place> outputs() const {
    return {places_.data(), num_outputs_};
  }
  absl::Span<const Place> inputs() const {
    return {places_.data() + num_outputs_, num_places_ - num_outputs_};
  }
  // The inputs that a store has on its left.
  size_t num_inputs_on_left() const {
    return num_places_on_left_ - num_outputs_;
  }

 private:
  std::array<Place, 9> places_ = {};
  size_t num_places_ = 0;
  size_t num_places_on_left_ = 0;
  size_t num_outputs_ = 0;
};

struct MachineOperation {
  // What may stand behind the name, as in "add.s.ci". Each adds its index to
  // the code.
  using Forms = std::array<std::string_view, 8>;

  bool HasForm(size_t index, common::hardware::IsaVersion version) const;
  // Whether there is a form with it.
  bool Takes(std::string_view modifier) const;

  bool WritesRegister() const { return Writes(Place::kRegister); }
  // Whether it makes a predicate of numbers.
  bool IsComparison() const {
    return Writes(Place::kPredicate) &&
           places.inputs()[0].kind == Place::kRegister;
  }
  // Whether it takes both halves of a number of 32 bits, like "addw".
  bool IsWide() const {
    return set == OperationSet::kMath && places.outputs().size() == 2;
  }
  // Whether numbers are signed in every form.
  bool IsSigned() const;
  // Whether a selection in the same pair can use its result.
  bool FeedsSelection(common::hardware::IsaVersion version) const;

  OperationSet set;
  std::string_view name;
  uint32_t code;
  VersionRange versions;
  OperandPlaces places;
  Forms forms = {};
  // Which have a second operation of its name and "w", for 32 bits.
  VersionRange wide_versions = kNever;

 private:
  bool Writes(Place::Kind kind) const {
    return !places.outputs().empty() && places.outputs()[0].kind == kind;
  }
};

// One of its forms, as an instruction has it.
struct OperationForm {
  bool Has(std::string_view modifier) const {
    return name.find(modifier) != std::string::npos;
  }

  const MachineOperation* machine;
  std::string name;  // "add.s.ci"
};

absl::Span<const MachineOperation> MachineOperations();

// By its name without form; that of 32 bits finds the same as that of 16. Null
// if the lane has no such operation in any version.
const MachineOperation* FindOperation(Lane lane, std::string_view name);

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_MACHINE_OPERATIONS_H_
