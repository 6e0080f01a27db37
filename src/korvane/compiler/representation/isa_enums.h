#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_ENUMS_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_ENUMS_H_

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <ostream>
#include <string>

#include "korvane/compiler/representation/isa_tables.h"

// The words of the image processor's instruction set. The numbers are stored in
// tables and compared across the compiler, so they are fixed.
namespace korvane {

enum Opcode : int32_t {
  OPCODE_NONE = 0,
  OPCODE_FUSED = 1,    // Two instructions in one; see FusedInstruction.
  OPCODE_BUNDLED = 2,  // See BundledInstruction.
  OPCODE_VLIW = 3,     // See VeryLargeInstructionWord.
#define KORVANE_ENUMERATOR(mnemonic, ...) OPCODE_##mnemonic,
  KORVANE_OPCODES(KORVANE_ENUMERATOR)
#undef KORVANE_ENUMERATOR
      OPCODE_unknown,
};

// "add"
const char* OpcodeName(Opcode opcode);
// What holds for every instruction with this opcode: InstructionAttributes.
uint32_t OpcodeAttributes(Opcode opcode);

struct OperandCount {
  size_t inputs;
  size_t outputs;
};
// What an instruction cannot run without; arithmetic takes missing inputs for
// 0. The ends of blocks are completed later, so they may have none.
OperandCount LeastOperands(Opcode opcode);

enum InstructionAttribute : uint32_t {
#define KORVANE_ENUMERATOR(name, bit) META_##name = 1u << bit,
  KORVANE_INSTRUCTION_ATTRIBUTES(KORVANE_ENUMERATOR)
#undef KORVANE_ENUMERATOR
};

// Like attributes, but no part of their word, whose numbers are fixed.
enum OpcodeTrait : uint32_t {
  // The result tells the width, as the number of leading zeros does.
  TRAIT_DEPENDS_ON_WIDTH = 1u << 29,
  TRAIT_EXCHANGES_LANES = 1u << 30,   // Reads an input of other lanes.
  TRAIT_GIVES_PREDICATES = 1u << 31,  // And numbers; see also META_PREDICATE.
};
bool HasTrait(Opcode opcode, OpcodeTrait trait);

enum InstructionModifier : int32_t {
#define KORVANE_ENUMERATOR(name) INSTRUCTION_MODIFIER_##name,
  KORVANE_INSTRUCTION_MODIFIERS(KORVANE_ENUMERATOR)
#undef KORVANE_ENUMERATOR
      INSTRUCTION_MODIFIER_COUNT,
};

// The modifiers of one instruction, and what they mean for its arithmetic:
//
//   InstructionModifiers modifiers = {INSTRUCTION_MODIFIER_s,
//                                     INSTRUCTION_MODIFIER_b32};
//   modifiers.width();  // 32
//
// At most one size (b8 to b64) and one precision (f1 to f16) fit into a set.
class InstructionModifiers {
 public:
  static InstructionModifiers Unsigned16();  // b16
  static InstructionModifiers Signed16();    // s, b16
  static InstructionModifiers Signed32();    // s, b32

  InstructionModifiers() = default;
  InstructionModifiers(std::initializer_list<InstructionModifier> modifiers);

  bool Has(InstructionModifier modifier) const {
    return (mask_ & Bit(modifier)) != 0;
  }
  // Whether Add() takes this modifier.
  bool HasRoomFor(InstructionModifier modifier) const;
  void Add(InstructionModifier modifier);
  void Remove(InstructionModifier modifier);
  // Writes out the default: b16, unless there is a size.
  void ApplyDefaultSize();

  // One bit for each modifier.
  uint32_t mask() const { return mask_; }
  bool empty() const { return mask_ == 0; }

  int32_t width() const { return width_; }  // In bits.
  int32_t fraction_bits() const { return fraction_bits_; }
  // Half of the last place that is left after fraction_bits() are cut off; 0
  // if the instruction cuts without rounding.
  int32_t rounding_addend() const;
  bool is_signed() const { return Has(INSTRUCTION_MODIFIER_s); }
  // Whether the lanes around the lane array compute, too.
  bool execute_in_halo() const { return !Has(INSTRUCTION_MODIFIER_nh); }

 private:
  static uint32_t Bit(InstructionModifier modifier);
  void Decode();

  uint32_t mask_ = 0;
  int32_t width_ = 16;
  int32_t fraction_bits_ = 0;
};

inline bool operator==(const InstructionModifiers& a,
                       const InstructionModifiers& b) {
  return a.mask() == b.mask();
}
inline bool operator!=(const InstructionModifiers& a,
                       const InstructionModifiers& b) {
  return !(a == b);
}

// ".s.b16": always in the order of the enumeration.
std::string ModifiersToString(uint32_t mask);
std::ostream& operator<<(std::ostream& stream,
                         const InstructionModifiers& modifiers);

// What an operand is. Where it matters, its sub-type tells more: a
// RegisterType, ConstantType or DependencyType.
enum OperandType : int32_t {
  OPERAND_TYPE_REGISTER = 1,
  OPERAND_TYPE_CONSTANT = 2,
  OPERAND_TYPE_POSITION = 3,
  OPERAND_TYPE_DEPENDENCY = 4,   // Orders instructions, has no value.
  OPERAND_TYPE_PLACEHOLDER = 5,  // A later pass fills it in.
  OPERAND_TYPE_OTHER = 6,
};

enum RegisterType : int32_t {
  OPERAND_REGISTER_NONE = 0,
  OPERAND_REGISTER_Temp = 1,
  OPERAND_REGISTER_Shift = 2,  // Covers the halo; neighbours can read it.
  OPERAND_REGISTER_Predicate = 3,
  OPERAND_REGISTER_ScalarTemp = 4,
  OPERAND_REGISTER_ScalarPredicate = 5,
  OPERAND_REGISTER_Broadcast = 6,  // Takes a scalar to all lanes.
  OPERAND_REGISTER_Bypass = 7,     // Takes a result through a bundled pair.
  OPERAND_REGISTER_PredicateBypass = 8,
  OPERAND_REGISTER_Interlock = 9,  // Tells when a transfer is done.
  OPERAND_REGISTER_Spill = 10,
  OPERAND_REGISTER_ScalarSpill = 11,
  OPERAND_REGISTER_ScalarConst = 12,
  OPERAND_REGISTER_Sheet = 13,  // Covers the halo.
  OPERAND_REGISTER_SheetGenerator = 14,
  OPERAND_REGISTER_Handle = 15,  // Ties the end of a block to its start.
  OPERAND_REGISTER_Vote = 16,
  OPERAND_REGISTER_LAST = 17,
};

// "OPERAND_REGISTER_Temp"; nothing for what is no register type.
std::ostream& operator<<(std::ostream& stream, RegisterType type);

enum ConstantType : int32_t {
  OPERAND_CONSTANT_NONE = 0,
  OPERAND_CONSTANT_Null = 1,  // Fills a place that an instruction does not use.
  OPERAND_CONSTANT_PredicateNull = 2,
  OPERAND_CONSTANT_Constant = 3,
  OPERAND_CONSTANT_PredicateConstant = 4,
  OPERAND_CONSTANT_ScalarPredicateConstant = 5,
  // Constants of the physical instruction set, named by where they are encoded.
  OPERAND_CONSTANT_MemImm = 6,
  OPERAND_CONSTANT_Zero = 7,
  OPERAND_CONSTANT_SourceEncoded = 8,
  OPERAND_CONSTANT_InternalConstant = 9,
  OPERAND_CONSTANT_Symbol = 10,
};

enum DependencyType : int32_t {
  OPERAND_DEPENDENCY_NONE = 0,
  OPERAND_DEPENDENCY_Generic = 1,
  OPERAND_DEPENDENCY_Null = 2,  // Fills the place of a missing one.
  OPERAND_DEPENDENCY_LocalMemory = 3,
  OPERAND_DEPENDENCY_GlobalMemory = 4,
  OPERAND_DEPENDENCY_Resource = 5,
};

// Operand::Meta() of registers, positions and plain constants.
enum OperandMeta : uint32_t {
  OPERAND_CONSTANT = 1 << 0,
  OPERAND_SCALAR = 1 << 1,
  OPERAND_REGISTER = 1 << 2,
  OPERAND_HALO = 1 << 3,  // Also exists in the lanes around the lane array.
  OPERAND_PREDICATE = 1 << 4,
  OPERAND_POSITION = 1 << 5,
  OPERAND_SRAM = 1 << 6,  // Lives in memory, not in a register file.
  OPERAND_SPECIAL = 1 << 7,
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_ISA_ENUMS_H_
