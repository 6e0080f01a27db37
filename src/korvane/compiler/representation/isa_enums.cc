/*
 * Holds the tables behind opcodes, modifiers and register types, and the logic of modifier sets. A
 * table's row is found by its enum value, so rows and enums must keep the same order. A modifier
 * set is a mask with one bit for each modifier. The constructor, Add and Remove end in Decode,
 * which stops the program on contradictory sizes or precisions and then refreshes the width and
 * fraction bits kept beside the mask.
 */
#include "korvane/compiler/representation/isa_enums.h"

#include <cstddef>
#include <iterator>

#include "base/check.h"

namespace korvane {
namespace {

// Attributes and traits share one word, so their bits must not overlap: OpcodeAttributes masks the
// traits out, and HasTrait tests for them.
struct OpcodeRecord {
  const char* name;
  OperandCount least_operands;
  uint32_t attributes;  // And traits.
};

// As the table calls them.
#define KORVANE_CONSTANT(name, bit) constexpr uint32_t name = META_##name;
KORVANE_INSTRUCTION_ATTRIBUTES(KORVANE_CONSTANT)
#undef KORVANE_CONSTANT

constexpr uint32_t kTraits =
    TRAIT_DEPENDS_ON_WIDTH | TRAIT_EXCHANGES_LANES | TRAIT_GIVES_PREDICATES;

// Four rows stand before those of the list, so the list begins at opcode 4.
constexpr OpcodeRecord kOpcodes[] = {
    {"NONE", {0, 0}, 0},
    {"Fused", {1, 1}, 0},
    {"Bundled", {0, 0}, 0},
    {"VLIW", {0, 0}, 0},
#define KORVANE_RECORD(mnemonic, Base, inputs, outputs, attributes) \
  {#mnemonic, {inputs, outputs}, attributes},
    KORVANE_OPCODES(KORVANE_RECORD)
#undef KORVANE_RECORD
        {"unknown", {0, 0}, 0},
};
static_assert(std::size(kOpcodes) == OPCODE_unknown + 1);
// An opcode added or removed between these two would shift makehalo away from 178 and stop the
// build.
static_assert(OPCODE_add == 4 && OPCODE_makehalo == 178);

const OpcodeRecord& GetOpcodeRecord(Opcode opcode) {
  CHECK(opcode >= OPCODE_NONE && opcode <= OPCODE_unknown) << opcode;
  return kOpcodes[opcode];
}

// The place of a name is the number of its bit in the mask.
constexpr const char* kModifierNames[] = {
#define KORVANE_NAME(name) #name,
    KORVANE_INSTRUCTION_MODIFIERS(KORVANE_NAME)
#undef KORVANE_NAME
};

struct ModifierValue {
  InstructionModifier modifier;
  int32_t value;
};

constexpr ModifierValue kWidths[] = {{INSTRUCTION_MODIFIER_b8, 8},
                                     {INSTRUCTION_MODIFIER_b16, 16},
                                     {INSTRUCTION_MODIFIER_b32, 32},
                                     {INSTRUCTION_MODIFIER_b64, 64}};

// f0 says what holds without it, and so goes with every precision.
constexpr ModifierValue kFractionBits[] = {
    {INSTRUCTION_MODIFIER_f1, 1},   {INSTRUCTION_MODIFIER_f2, 2},
    {INSTRUCTION_MODIFIER_f4, 4},   {INSTRUCTION_MODIFIER_f8, 8},
    {INSTRUCTION_MODIFIER_f12, 12}, {INSTRUCTION_MODIFIER_f16, 16}};

// Takes the first row that is set. After Decode's checks there is at most one, so the order of
// rows does not matter.
template <size_t N>
int32_t FindValue(const InstructionModifiers& modifiers,
                  const ModifierValue (&values)[N], int32_t fallback) {
  for (const ModifierValue& row : values) {
    if (modifiers.Has(row.modifier)) return row.value;
  }
  return fallback;
}

// True if the mask has two or more of these modifiers. Subtracting 1 and masking clears the lowest
// bit: 0110 & 0101 leaves 0100, while 0100 & 0011 leaves 0. With none chosen, the result is 0 as
// well.
template <size_t N>
bool Excludes(const ModifierValue (&values)[N], uint32_t mask) {
  uint32_t chosen = 0;
  for (const ModifierValue& row : values) chosen |= mask & 1u << row.modifier;
  return (chosen & (chosen - 1)) != 0;
}

constexpr const char* kRegisterTypeNames[] = {
    "NONE",        "Temp",       "Shift",
    "Predicate",   "ScalarTemp", "ScalarPredicate",
    "Broadcast",   "Bypass",     "PredicateBypass",
    "Interlock",   "Spill",      "ScalarSpill",
    "ScalarConst", "Sheet",      "SheetGenerator",
    "Handle",      "Vote",       "LAST"};
// Compares only the lengths; two swapped names would still compile.
static_assert(std::size(kRegisterTypeNames) == OPERAND_REGISTER_LAST + 1);

}  // namespace

const char* OpcodeName(Opcode opcode) { return GetOpcodeRecord(opcode).name; }

uint32_t OpcodeAttributes(Opcode opcode) {
  return GetOpcodeRecord(opcode).attributes & ~kTraits;
}

OperandCount LeastOperands(Opcode opcode) {
  return GetOpcodeRecord(opcode).least_operands;
}

bool HasTrait(Opcode opcode, OpcodeTrait trait) {
  return (GetOpcodeRecord(opcode).attributes & trait) != 0;
}

InstructionModifiers InstructionModifiers::Unsigned16() {
  return {INSTRUCTION_MODIFIER_b16};
}

InstructionModifiers InstructionModifiers::Signed16() {
  return {INSTRUCTION_MODIFIER_s, INSTRUCTION_MODIFIER_b16};
}

InstructionModifiers InstructionModifiers::Signed32() {
  return {INSTRUCTION_MODIFIER_s, INSTRUCTION_MODIFIER_b32};
}

InstructionModifiers::InstructionModifiers(
    std::initializer_list<InstructionModifier> modifiers) {
  for (InstructionModifier modifier : modifiers) mask_ |= Bit(modifier);
  Decode();
}

// The check comes before the shift, which is undefined for negative or too large numbers.
uint32_t InstructionModifiers::Bit(InstructionModifier modifier) {
  CHECK(modifier >= 0 && modifier < INSTRUCTION_MODIFIER_COUNT) << modifier;
  return 1u << modifier;
}

// Tells whether Add would pass Decode's checks, without stopping the program. With b16 set, b16
// itself still fits, but b32 does not.
bool InstructionModifiers::HasRoomFor(InstructionModifier modifier) const {
  const uint32_t mask = mask_ | Bit(modifier);
  return !Excludes(kWidths, mask) && !Excludes(kFractionBits, mask);
}

void InstructionModifiers::Add(InstructionModifier modifier) {
  mask_ |= Bit(modifier);
  Decode();
}

void InstructionModifiers::Remove(InstructionModifier modifier) {
  mask_ &= ~Bit(modifier);
  Decode();
}

// Asks the mask with fallback 0, because the decoded width is 16 even without a size. Afterwards
// the size is in the mask, and so is printed too.
void InstructionModifiers::ApplyDefaultSize() {
  if (FindValue(*this, kWidths, 0) == 0) Add(INSTRUCTION_MODIFIER_b16);
}

// Half of the last place that is kept: with f8 this is 1 << 7 = 128. Without fraction bits there
// is nothing to round, and the shift would be by -1.
int32_t InstructionModifiers::rounding_addend() const {
  return Has(INSTRUCTION_MODIFIER_rtn) && fraction_bits_ > 0
             ? 1 << (fraction_bits_ - 1)
             : 0;
}

void InstructionModifiers::Decode() {
  CHECK(!Excludes(kWidths, mask_))
      << "Multiple size modifiers specified for " << ModifiersToString(mask_);
  CHECK(!Excludes(kFractionBits, mask_))
      << "Multiple precision modifiers specified for "
      << ModifiersToString(mask_);
  width_ = FindValue(*this, kWidths, 16);
  fraction_bits_ = FindValue(*this, kFractionBits, 0);
}

// Names come in the order of their bits, not in that of adding them. An empty mask gives an empty
// text.
std::string ModifiersToString(uint32_t mask) {
  std::string text;
  for (size_t i = 0; i < std::size(kModifierNames); ++i) {
    if ((mask & 1u << i) != 0) text.append(".").append(kModifierNames[i]);
  }
  return text;
}

std::ostream& operator<<(std::ostream& stream,
                         const InstructionModifiers& modifiers) {
  return stream << ModifiersToString(modifiers.mask());
}

std::ostream& operator<<(std::ostream& stream, RegisterType type) {
  // A value outside the enum prints nothing, where GetOpcodeRecord would stop the program.
  if (type < OPERAND_REGISTER_NONE || type > OPERAND_REGISTER_LAST) {
    return stream;
  }
  return stream << "OPERAND_REGISTER_" << kRegisterTypeNames[type];
}

}  // namespace korvane
