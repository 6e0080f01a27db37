#ifndef KORVANE_COMPILER_REPRESENTATION_OPERAND_H_
#define KORVANE_COMPILER_REPRESENTATION_OPERAND_H_

#include <cstdint>
#include <ostream>
#include <string>
#include <utility>

#include "korvane/base/indexed_list.h"
#include "korvane/compiler/representation/isa_enums.h"

namespace korvane {

class Instruction;
class Program;
struct ExecutionContext;

// What an instruction reads or writes: a register, a constant, a position, a
// symbol, or the mere order of two instructions. Operands are the edges of a
// program: each knows the instruction that produces it and those that consume
// it.
//
// An operand lives as long as somebody needs it: an instruction that lists it
// or whoever has pinned it. Who takes the last of them away calls
// DeleteIfUnused(), or leaves the operand to the program with Program::Keep().
class Operand {
 public:
  Operand(const Operand&) = delete;
  Operand& operator=(const Operand&) = delete;
  virtual ~Operand();

  // Unique in the process, in the order of creation.
  int32_t id() const { return id_; }

  // The instruction that writes it. Null for constants, symbols, positions, and
  // registers that are read before the program writes them.
  Instruction* producer() const { return producer_; }
  // The instructions that read it, once for each of their inputs that holds it.
  const base::IndexedList<Instruction*>& consumers() const {
    return consumers_;
  }

  // The value for a lane.
  virtual int64_t Read(const ExecutionContext& context) const = 0;
  virtual void Write(const ExecutionContext& context, int64_t value) = 0;

  // As in the text of a program: "t0", "-7", "pt".
  virtual std::string ToString() const = 0;

  OperandType Type() const { return type_; }
  // NONE unless the operand is a register, constant or dependency.
  korvane::RegisterType RegisterType() const;
  korvane::ConstantType ConstantType() const;
  korvane::DependencyType DependencyType() const;
  // OperandMeta. None for symbols, dependencies and what comes after them here.
  uint32_t Meta() const { return meta_; }

  // Whether it carries a value, and does not only order instructions.
  virtual bool IsData() const { return true; }
  // Whether all lanes see the same value.
  virtual bool IsScalar() const { return (meta_ & OPERAND_SCALAR) != 0; }
  virtual bool IsPredicate() const { return (meta_ & OPERAND_PREDICATE) != 0; }
  // Whether the compiler knows the value.
  virtual bool IsConstant() const { return type_ == OPERAND_TYPE_CONSTANT; }
  virtual bool IsSymbol() const { return false; }
  bool IsRegister() const { return type_ == OPERAND_TYPE_REGISTER; }
  bool IsPosition() const { return type_ == OPERAND_TYPE_POSITION; }
  bool HasHalo() const { return (meta_ & OPERAND_HALO) != 0; }

  // The number of a register or dependency, the value of a constant, the axis
  // of a position.
  int64_t Index() const { return index_; }
  void SetIndex(int64_t index);

  // An operand for a second definition of the same register: like this one, but
  // with links of its own. From now on the program hands out that one.
  virtual Operand* Clone(Program* program);

  // For messages, in place of its text.
  const std::string& display_name() const { return display_name_; }
  void set_display_name(std::string name) { display_name_ = std::move(name); }

  void Pin() { ++pin_count_; }
  // Deletes the operand if nobody else needs it.
  void Unpin();
  bool IsUnused() const {
    return producer_ == nullptr && consumers_.empty() && pin_count_ == 0;
  }
  void DeleteIfUnused();

 protected:
  Operand(OperandType type, int32_t sub_type, uint32_t meta, int64_t index);

  int64_t index_;

 private:
  friend class Instruction;  // Keeps the links.
  friend class Program;      // Keeps unused operands.

  const int32_t id_;
  const OperandType type_;
  const int32_t sub_type_;
  const uint32_t meta_;
  int32_t pin_count_ = 0;
  Instruction* producer_ = nullptr;
  base::IndexedList<Instruction*> consumers_;
  Program* keeper_ = nullptr;  // Deletes the operand at its end.
  std::string display_name_;
};

std::ostream& operator<<(std::ostream& stream, const Operand& operand);

// The operands that are no more than a kind and a number.
enum SimpleOperandKind : int32_t {
  // In the order of ConstantType.
  SIMPLE_OPERAND_Null,
  SIMPLE_OPERAND_PredicateNull,
  SIMPLE_OPERAND_Constant,
  SIMPLE_OPERAND_PredicateConstant,
  SIMPLE_OPERAND_ScalarPredicateConstant,
  SIMPLE_OPERAND_MemImm,
  SIMPLE_OPERAND_Zero,
  SIMPLE_OPERAND_SourceEncoded,
  SIMPLE_OPERAND_InternalConstant,
  // In the order of RegisterType.
  SIMPLE_OPERAND_Temp,
  SIMPLE_OPERAND_Shift,
  SIMPLE_OPERAND_Predicate,
  SIMPLE_OPERAND_ScalarTemp,
  SIMPLE_OPERAND_ScalarPredicate,
  SIMPLE_OPERAND_Broadcast,
  SIMPLE_OPERAND_Bypass,
  SIMPLE_OPERAND_PredicateBypass,
  SIMPLE_OPERAND_Interlock,
  SIMPLE_OPERAND_Spill,
  SIMPLE_OPERAND_ScalarSpill,
  SIMPLE_OPERAND_ScalarConst,
  SIMPLE_OPERAND_Sheet,
  SIMPLE_OPERAND_SheetGenerator,
  SIMPLE_OPERAND_Handle,
  SIMPLE_OPERAND_Vote,

  SIMPLE_OPERAND_Position,        // 0 x, 1 y, 2 id, 3 lx, 4 ly
  SIMPLE_OPERAND_ScalarPosition,  // 0 sx, 1 sy
  SIMPLE_OPERAND_COUNT,
};

class SimpleOperand : public Operand {
 public:
  SimpleOperand(SimpleOperandKind kind, int64_t index);

  SimpleOperandKind kind() const { return kind_; }

  int64_t Read(const ExecutionContext& context) const override;
  // Lane positions and nulls ignore it, and so do constants unless they are
  // writable. A scalar position moves the processor.
  void Write(const ExecutionContext& context, int64_t value) override;
  // Lets an instruction write its result into a constant.
  void SetWritable(bool writable);

  std::string ToString() const override;
  Operand* Clone(Program* program) override;

 private:
  const SimpleOperandKind kind_;
  bool writable_ = false;
};

// 0 for x and 1 for y. The operand must be a position on one of these axes.
int32_t PositionAxis(const Operand* operand);

// The value that the operand's program defines under a name. It is a constant
// unless the program reads the value from a buffer at run time.
class SymbolOperand final : public Operand {
 public:
  explicit SymbolOperand(std::string name);

  int64_t Read(const ExecutionContext& context) const override;
  void Write(const ExecutionContext& context, int64_t value) override;
  std::string ToString() const override { return name_; }
  bool IsScalar() const override { return true; }
  bool IsSymbol() const override { return true; }
  // Needs a consumer: its program knows the symbol.
  bool IsConstant() const override;

 private:
  const std::string name_;
};

// Says that its consumers must run after its producer.
class ImpliedDependency final : public Operand {
 public:
  ImpliedDependency(korvane::DependencyType type, int64_t index);

  int64_t Read(const ExecutionContext& context) const override;
  void Write(const ExecutionContext& context, int64_t value) override;
  std::string ToString() const override;
  bool IsData() const override { return false; }
  bool IsScalar() const override { return true; }
};

// An input that a later pass fills in.
class PatchOperand final : public Operand {
 public:
  explicit PatchOperand(int64_t index);

  int64_t Read(const ExecutionContext&) const override { return index_; }
  void Write(const ExecutionContext& context, int64_t value) override;
  std::string ToString() const override;
  bool IsScalar() const override { return true; }
};

class StringOperand final : public Operand {
 public:
  explicit StringOperand(std::string text);

  int64_t Read(const ExecutionContext& context) const override;
  void Write(const ExecutionContext& context, int64_t value) override;
  std::string ToString() const override;
  bool IsData() const override { return false; }
  bool IsScalar() const override { return true; }

 private:
  const std::string text_;
};

// Takes one result to two operands.
class TeeOperand final : public Operand {
 public:
  TeeOperand(Operand* first, Operand* second);
  ~TeeOperand() override;

  int64_t Read(const ExecutionContext& context) const override;
  void Write(const ExecutionContext& context, int64_t value) override;
  std::string ToString() const override { return "tee"; }
  bool IsPredicate() const override;

 private:
  Operand* const first_;
  Operand* const second_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_OPERAND_H_
