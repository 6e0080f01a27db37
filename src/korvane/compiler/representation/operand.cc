/*
 * Implements what instructions read and write, one lane of a simulated processor at a time. A
 * simple operand is a kind and a number: the kind picks a table row with text prefix, type and
 * flags, and the number is a register index, a constant's value or an axis. Register accesses go
 * on to the memory that the processor gives for the register type, while constants keep their
 * value in the operand itself. Links to instructions and pins keep an operand alive; whoever takes
 * the last one away can have it delete itself.
 */
#include "korvane/compiler/representation/operand.h"

#include <atomic>
#include <iterator>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

// Atomic, so that operands created in several threads still get different ids.
std::atomic<int32_t> next_operand_id{0};

struct SimpleOperandProperties {
  const char* prefix;  // Of its text.
  OperandType type;
  int32_t sub_type;
  uint32_t meta;
  const char* reader;  // What a memory calls whoever reads or writes it.
  const char* writer;
};

// The macros turn a name into its enum value and, by #name, into the caller names that memories
// get: Temp gives "TempOperand::Write". Every constant row is scalar.
#define CONSTANT(name, prefix, meta)                                       \
  {                                                                        \
    prefix, OPERAND_TYPE_CONSTANT, OPERAND_CONSTANT_##name,                \
        OPERAND_CONSTANT | OPERAND_SCALAR | (meta), #name "Operand::Read", \
        #name "Operand::Write"                                             \
  }
#define REGISTER(name, prefix, meta)                        \
  {                                                         \
    prefix, OPERAND_TYPE_REGISTER, OPERAND_REGISTER_##name, \
        OPERAND_REGISTER | (meta), #name "Operand::Read",   \
        #name "Operand::Write"                              \
  }
#define POSITION(name, meta)                                 \
  {                                                          \
    "", OPERAND_TYPE_POSITION, 0, OPERAND_POSITION | (meta), \
        #name "Operand::Read", #name "Operand::Write"        \
  }

// Indexed by SimpleOperandKind, so the rows must keep the order of that enum. The static_assert
// below catches a missing row, but not two swapped ones. Predicate constants and registers share
// the prefix p: pt is a constant, p1 a register.
constexpr SimpleOperandProperties kSimpleOperands[] = {
    CONSTANT(Null, "null", 0),
    CONSTANT(PredicateNull, "pnull", OPERAND_PREDICATE),
    CONSTANT(Constant, "", 0),
    CONSTANT(PredicateConstant, "p", OPERAND_PREDICATE),
    CONSTANT(ScalarPredicateConstant, "sp", OPERAND_PREDICATE),
    CONSTANT(MemImm, "memimm", 0),
    CONSTANT(Zero, "zero", 0),
    CONSTANT(SourceEncoded, "src", 0),
    CONSTANT(InternalConstant, "internal", 0),
    REGISTER(Temp, "t", 0),
    REGISTER(Shift, "s", OPERAND_HALO),
    REGISTER(Predicate, "p", OPERAND_PREDICATE),
    REGISTER(ScalarTemp, "st", OPERAND_SCALAR),
    REGISTER(ScalarPredicate, "sp", OPERAND_SCALAR | OPERAND_PREDICATE),
    REGISTER(Broadcast, "bcast", OPERAND_SCALAR | OPERAND_SPECIAL),
    REGISTER(Bypass, "bypass", OPERAND_SCALAR | OPERAND_SPECIAL),
    REGISTER(PredicateBypass, "pbypass",
             OPERAND_SCALAR | OPERAND_PREDICATE | OPERAND_SPECIAL),
    REGISTER(Interlock, "interlock", OPERAND_SCALAR | OPERAND_SPECIAL),
    REGISTER(Spill, "spill", OPERAND_SRAM),
    REGISTER(ScalarSpill, "sspill", OPERAND_SCALAR | OPERAND_SRAM),
    REGISTER(ScalarConst, "sconst", OPERAND_SCALAR | OPERAND_SRAM),
    REGISTER(Sheet, "sheet", OPERAND_HALO | OPERAND_SRAM),
    REGISTER(SheetGenerator, "shg", OPERAND_SCALAR | OPERAND_SPECIAL),
    REGISTER(Handle, "handle", OPERAND_SCALAR),
    REGISTER(Vote, "vote", OPERAND_SCALAR | OPERAND_PREDICATE),
    POSITION(Position, OPERAND_HALO),
    POSITION(ScalarPosition, OPERAND_SCALAR)};
static_assert(std::size(kSimpleOperands) == SIMPLE_OPERAND_COUNT);

#undef CONSTANT
#undef REGISTER
#undef POSITION

constexpr const char* kPositionNames[] = {"x", "y", "id", "lx", "ly"};
constexpr const char* kScalarPositionNames[] = {"sx", "sy"};

enum PositionIndex : int64_t {
  kPositionX = 0,
  kPositionY = 1,
  kPositionId = 2,
  kPositionLaneX = 3,
  kPositionLaneY = 4,
};

// N comes from the table itself, so the bound follows when a name is added. An index outside, such
// as 7 or -1, gives an empty text.
template <size_t N>
std::string NameAt(const char* const (&names)[N], int64_t index) {
  return index >= 0 && index < static_cast<int64_t>(N) ? names[index] : "";
}

// A context without a lane counts as lane 0 for x, y, lx and ly. In the tests, with the processor
// at x = 100, lane 2 reads x as 102 and lx as 2. An index that names no position ends the process.
int64_t ReadPosition(int64_t index, const ExecutionContext& context) {
  const int32_t x = context.x == ExecutionContext::kScalar ? 0 : context.x;
  const int32_t y = context.y == ExecutionContext::kScalar ? 0 : context.y;
  const Processor& processor = *context.processor;
  switch (index) {
    case kPositionX:
      return processor.GetPosition(0) + processor.LaneOffset(0, x);
    case kPositionY:
      return processor.GetPosition(1) + processor.LaneOffset(1, y);
    case kPositionId:
      return context.processor->LaneIndex(context);
    case kPositionLaneX:
      return x;
    case kPositionLaneY:
      return y;
  }
  LOG(FATAL) << "Unreachable code position " << index;
  return 0;
}

// Indexed by DependencyType, so the order must match that enum. LocalMemory with index 12 gives
// "lmdep12".
constexpr const char* kDependencyPrefixes[] = {"",      "dep",   "nulldep",
                                               "lmdep", "gmdep", "rsdep"};

}  // namespace

Operand::Operand(OperandType type, int32_t sub_type, uint32_t meta,
                 int64_t index)
    : index_(index),
      id_(next_operand_id++),
      type_(type),
      sub_type_(sub_type),
      meta_(meta) {}

// Instructions that still list the operand would be left with dangling pointers, hence the check.
// The keeper must hear of it, since it would otherwise delete the operand at its own end.
Operand::~Operand() {
  CHECK(IsUnused()) << "Operand " << id_ << " is still in use";
  if (keeper_ != nullptr) keeper_->Forget(this);
}

korvane::RegisterType Operand::RegisterType() const {
  return type_ == OPERAND_TYPE_REGISTER
             ? static_cast<korvane::RegisterType>(sub_type_)
             : OPERAND_REGISTER_NONE;
}

korvane::ConstantType Operand::ConstantType() const {
  return type_ == OPERAND_TYPE_CONSTANT
             ? static_cast<korvane::ConstantType>(sub_type_)
             : OPERAND_CONSTANT_NONE;
}

korvane::DependencyType Operand::DependencyType() const {
  return type_ == OPERAND_TYPE_DEPENDENCY
             ? static_cast<korvane::DependencyType>(sub_type_)
             : OPERAND_DEPENDENCY_NONE;
}

// Refuses operands without flags, such as symbols and dependencies. For a constant this changes
// the value, for a register which one it names; the links stay.
void Operand::SetIndex(int64_t index) {
  CHECK_NE(Meta(), 0u) << "Unimplemented code " << *this << " has no index";
  index_ = index;
}

Operand* Operand::Clone(Program*) { return this; }

// May delete the operand, so the caller must not touch it afterwards, and the operand must have
// been made with new. Each call needs a Pin() before it.
void Operand::Unpin() {
  --pin_count_;
  CHECK_GE(pin_count_, 0) << *this;
  DeleteIfUnused();
}

void Operand::DeleteIfUnused() {
  if (IsUnused()) delete this;
}

std::ostream& operator<<(std::ostream& stream, const Operand& operand) {
  return stream << operand.ToString();
}

// The base is built before kind_ is set, so the row is looked up with the parameter.
SimpleOperand::SimpleOperand(SimpleOperandKind kind, int64_t index)
    : Operand(kSimpleOperands[kind].type, kSimpleOperands[kind].sub_type,
              kSimpleOperands[kind].meta, index),
      kind_(kind) {}

// Scalar registers live once, at x = y = 0, so each lane finds the same value. Only registers and
// positions need a processor in the context.
int64_t SimpleOperand::Read(const ExecutionContext& context) const {
  if (IsRegister()) {
    Memory* const memory = context.processor->GetMemory(RegisterType());
    return memory->Read(static_cast<int32_t>(index_),
                        IsScalar() ? 0 : context.x, IsScalar() ? 0 : context.y,
                        kSimpleOperands[kind_].reader);
  }
  switch (kind_) {
    case SIMPLE_OPERAND_Null:
    case SIMPLE_OPERAND_PredicateNull:
    case SIMPLE_OPERAND_Zero:
      return 0;
    case SIMPLE_OPERAND_Position:
      return ReadPosition(index_, context);
    case SIMPLE_OPERAND_ScalarPosition:
      return context.processor->GetPosition(static_cast<int32_t>(index_));
    // The constants that are left have their value in the index. A predicate constant comes back
    // as it was made: 5 reads as 5, not -1.
    default:
      return index_;
  }
}

void SimpleOperand::Write(const ExecutionContext& context, int64_t value) {
  // Predicates are stored as 0 or -1, so 9 becomes -1. This comes first to hold for registers and
  // writable constants alike.
  if (IsPredicate()) value = value != 0 ? -1 : 0;
  if (IsRegister()) {
    Memory* const memory = context.processor->GetMemory(RegisterType());
    memory->Write(static_cast<int32_t>(index_), IsScalar() ? 0 : context.x,
                  IsScalar() ? 0 : context.y, value,
                  kSimpleOperands[kind_].writer);
    return;
  }
  switch (kind_) {
    case SIMPLE_OPERAND_Constant:
    case SIMPLE_OPERAND_PredicateConstant:
    case SIMPLE_OPERAND_ScalarPredicateConstant:
      if (writable_) index_ = value;
      return;
    case SIMPLE_OPERAND_ScalarPosition:
      context.processor->MoveAlong(static_cast<int32_t>(index_), value);
      return;
    // SetWritable() changes nothing for these: the flag is asked only for the three kinds above.
    case SIMPLE_OPERAND_MemImm:
    case SIMPLE_OPERAND_Zero:
    case SIMPLE_OPERAND_SourceEncoded:
    case SIMPLE_OPERAND_InternalConstant:
      LOG(FATAL) << "Cannot write " << *this;
      return;
    default:
      return;
  }
}

void SimpleOperand::SetWritable(bool writable) {
  CHECK_EQ(OPERAND_TYPE_CONSTANT, Type()) << *this;
  writable_ = writable;
}

std::string SimpleOperand::ToString() const {
  const char* const prefix = kSimpleOperands[kind_].prefix;
  switch (kind_) {
    case SIMPLE_OPERAND_Null:
    case SIMPLE_OPERAND_PredicateNull:
    case SIMPLE_OPERAND_Zero:
      return prefix;
    case SIMPLE_OPERAND_PredicateConstant:
    case SIMPLE_OPERAND_ScalarPredicateConstant:
      return std::string(prefix) + (index_ != 0 ? "t" : "f");
    case SIMPLE_OPERAND_MemImm:
      return prefix + ("(" + std::to_string(index_) + ")");
    case SIMPLE_OPERAND_Position:
      return NameAt(kPositionNames, index_);
    case SIMPLE_OPERAND_ScalarPosition:
      return NameAt(kScalarPositionNames, index_);
    default:
      return prefix + std::to_string(index_);
  }
}

// Without a program, the new operand has no keeper: only its later links and pins decide when it
// goes.
Operand* SimpleOperand::Clone(Program* program) {
  return program == nullptr ? new SimpleOperand(kind_, index_)
                            : program->RenewOperand(kind_, index_);
}

// Works for scalar positions too, since their indices 0 and 1 equal kPositionX and kPositionY. An
// id belongs to no single axis and ends the process.
int32_t PositionAxis(const Operand* operand) {
  CHECK(operand->IsPosition()) << *operand;
  switch (operand->Index()) {
    case kPositionX:
    case kPositionLaneX:
      return 0;
    case kPositionY:
    case kPositionLaneY:
      return 1;
  }
  LOG(FATAL) << "Unhandled operand." << *operand;
  return 0;
}

SymbolOperand::SymbolOperand(std::string name)
    : Operand(OPERAND_TYPE_CONSTANT, OPERAND_CONSTANT_Symbol, 0, 0),
      name_(std::move(name)) {}

int64_t SymbolOperand::Read(const ExecutionContext& context) const {
  CHECK(context.processor != nullptr) << name_;
  const Program* const program = CHECK_NOTNULL(context.processor->GetProgram());
  return program->SymbolValue(name_);
}

void SymbolOperand::Write(const ExecutionContext&, int64_t) {
  LOG(FATAL) << "Unimplemented code Cannot write a symbol operand.";
}

// Goes by the program of the first consumer, so an instruction must read the symbol before anybody
// asks. A symbol without a value and a late-bound one both give false, although the operand's type
// is that of a constant.
bool SymbolOperand::IsConstant() const {
  CHECK(!consumers().empty()) << " no consumers for symbol " << name_;
  const Program* const program = CHECK_NOTNULL(consumers().front()->program());
  return program->HasSymbol(name_) && !program->IsLateBoundSymbol(name_);
}

ImpliedDependency::ImpliedDependency(korvane::DependencyType type,
                                     int64_t index)
    : Operand(OPERAND_TYPE_DEPENDENCY, type, 0, index) {}

int64_t ImpliedDependency::Read(const ExecutionContext&) const {
  LOG(FATAL) << "Unimplemented code Cannot read a non-data operand.";
  return 0;
}

void ImpliedDependency::Write(const ExecutionContext&, int64_t) {
  LOG(FATAL) << "Unimplemented code Cannot write a non-data operand.";
}

std::string ImpliedDependency::ToString() const {
  return kDependencyPrefixes[DependencyType()] + std::to_string(index_);
}

// By type this is no constant, so IsConstant() is false although Read() gives the index.
PatchOperand::PatchOperand(int64_t index)
    : Operand(OPERAND_TYPE_PLACEHOLDER, 0, 0, index) {}

void PatchOperand::Write(const ExecutionContext&, int64_t) {
  LOG(FATAL) << "Unimplemented code Cannot write a patch operand.";
}

std::string PatchOperand::ToString() const {
  return "patch" + std::to_string(index_);
}

StringOperand::StringOperand(std::string text)
    : Operand(OPERAND_TYPE_OTHER, 0, 0, 0), text_(std::move(text)) {}

int64_t StringOperand::Read(const ExecutionContext&) const {
  LOG(FATAL) << "Unimplemented code Cannot read a non-data operand.";
  return 0;
}

void StringOperand::Write(const ExecutionContext&, int64_t) {
  LOG(FATAL) << "Unimplemented code Cannot write a non-data operand.";
}

std::string StringOperand::ToString() const { return '"' + text_ + '"'; }

// The pins keep both targets alive as long as the tee, even if no instruction lists them.
TeeOperand::TeeOperand(Operand* first, Operand* second)
    : Operand(OPERAND_TYPE_OTHER, 0, 0, 0), first_(first), second_(second) {
  first_->Pin();
  second_->Pin();
}

// Deletes a target if the tee was its last user. An operand given twice has two pins, so the first
// Unpin() can't delete it.
TeeOperand::~TeeOperand() {
  first_->Unpin();
  second_->Unpin();
}

int64_t TeeOperand::Read(const ExecutionContext&) const {
  LOG(FATAL) << "Cannot read from TeeOperand";
  return 0;
}

// The value goes on unchanged and each target fits it to its own kind: 7 stays 7 in a scalar temp
// and becomes -1 in a scalar predicate.
void TeeOperand::Write(const ExecutionContext& context, int64_t value) {
  first_->Write(context, value);
  second_->Write(context, value);
}

bool TeeOperand::IsPredicate() const {
  return first_->IsPredicate() || second_->IsPredicate();
}

}  // namespace korvane
