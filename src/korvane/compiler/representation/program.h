#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_H_

#include <cstddef>
#include <cstdint>
#include <deque>
#include <list>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "korvane/base/data_type.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/inferred_values.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/compiler/representation/program_properties.h"
#include "korvane/compiler/representation/program_symbol_table.h"

namespace korvane {

class Pipeline;

enum ProgramType : int32_t {
  PROGRAM_VISA = 0,  // Virtual instructions, one after the other.
  PROGRAM_PISA = 1,  // Words of instructions that the processor runs at once.
  PROGRAM_NONE = 2,
  PROGRAM_NAMED = 3,  // Made for a stage of a pipeline, still without code.
};

// A positional property: the code that follows is loaded to this address.
inline constexpr char kStartCodeOverlay[] = "__start_code_overlay";

// How a stage walks over its output: in blocks, row by row.
struct TraversalMethod {
  enum Type : int32_t { FIXED_RASTER_SCAN = 0 };

  Type type = FIXED_RASTER_SCAN;
  int32_t block_width = 16;
  int32_t block_height = 16;
};

struct StartAddressAlignment {
  int32_t x = 1;
  int32_t y = 1;
  int32_t x_offset = 0;
  int32_t y_offset = 0;
};

// What happens to a buffer while the program works at one place of the image.
enum BufferAccessType : int32_t {
  BUFFER_READ_START = 0,
  BUFFER_READ_END = 1,
  BUFFER_WRITE_START = 2,
  BUFFER_WRITE_END = 3,
};

struct BufferAccess {
  std::string buffer_name;
  BufferAccessType type;
};

// In the order of the code: when the program goes on along a row, and when it
// begins the next one.
struct BufferAccessLists {
  std::vector<BufferAccess> along_row;
  std::vector<BufferAccess> next_row;
};

struct ProgramTextOptions {
  bool indents_blocks = true;
  // In front of each instruction. Such a text is for people only.
  bool numbers_lines = false;
};

// The code of one pipeline stage, and what it declares: buffers, symbols and
// properties.
//
//   Program program("__double");
//   auto* add = new addInstruction;
//   add->AddInput(program.GetOperand(SIMPLE_OPERAND_ScalarTemp, 0));
//   add->AddInput(program.GetOperand(SIMPLE_OPERAND_ScalarTemp, 0));
//   add->AddOutput(program.GetOperand(SIMPLE_OPERAND_ScalarTemp, 1));
//   program.AppendInstruction(add);
//
// A program owns the instructions in its list. It deletes them at its end, and
// with them every operand that nobody else needs.
class Program {
 public:
  Program() = default;
  explicit Program(std::string name)
      : name_(std::move(name)), type_(PROGRAM_NAMED) {}
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;
  ~Program();

  const std::string& name() const { return name_; }
  void set_name(std::string name) { name_ = std::move(name); }
  ProgramType Type() const { return type_; }
  void set_type(ProgramType type) { type_ = type; }
  // Null unless a pipeline has a stage with this program.
  Pipeline* pipeline() const { return pipeline_; }
  void set_pipeline(Pipeline* pipeline) { pipeline_ = pipeline; }

  // --- Instructions. Null stands for "none" at both ends of the list.

  const std::list<Instruction*>& instructions() const { return instructions_; }
  Instruction* FirstInstruction() const;
  Instruction* LastInstruction() const;
  Instruction* NextInstruction(const Instruction* instruction) const;
  Instruction* PreviousInstruction(const Instruction* instruction) const;
  // Steps over whole blocks. Null behind the end of a block.
  Instruction* NextInstructionAtSameLevel(const Instruction* instruction) const;
  bool ContainsInstruction(const Instruction* instruction) const;

  // The program takes the new instruction. One that has no program yet also
  // joins the block at its new place.
  void AppendInstruction(Instruction* instruction);
  void InsertInstruction(Instruction* reference, Instruction* instruction);
  void AttachInstruction(Instruction* reference, Instruction* instruction);
  // In the order of the list, behind and before the reference.
  void InsertInstructionList(Instruction* reference,
                             const std::list<Instruction*>& instructions);
  void InsertInstructionListBefore(Instruction* reference,
                                   const std::list<Instruction*>& instructions);

  void MoveInstructionAfter(Instruction* reference, Instruction* instruction);
  void MoveInstructionBefore(Instruction* reference, Instruction* instruction);
  void MoveInstructionListBefore(Instruction* reference,
                                 const std::list<Instruction*>& instructions);

  // What leaves the list belongs to the caller.
  void ReplaceInstruction(Instruction* old_instruction,
                          Instruction* new_instruction);
  // Returns the instruction behind it.
  Instruction* RemoveInstruction(Instruction* instruction);
  // The list gets the old instructions.
  void SetInstructions(std::list<Instruction*>* instructions);

  // Sets every sequence_number(). A larger step leaves numbers for instructions
  // that come in between.
  void RenumberInstructions(int32_t step = 1);

  // --- Operands. There is one for each kind and number until an instruction
  // defines the same register again: then there is a new one for those that
  // follow.

  Operand* GetOperand(SimpleOperandKind kind, int64_t index);
  Operand* GetDependency(DependencyType type, int64_t index);
  Operand* GetConstantOperand(int64_t value) {
    return GetOperand(SIMPLE_OPERAND_Constant, value);
  }
  Operand* GetPredicateConstantOperand(int64_t value) {
    return GetOperand(SIMPLE_OPERAND_PredicateConstant, value);
  }
  Operand* GetScalarPredicateConstantOperand(int64_t value) {
    return GetOperand(SIMPLE_OPERAND_ScalarPredicateConstant, value);
  }
  Operand* GetPositionOperand(int32_t index) {
    return GetOperand(SIMPLE_OPERAND_Position, index);
  }
  // Lives as long as the program.
  Operand* GetScalarPositionOperand(int32_t axis);
  // The same until the program ends.
  Operand* GetSymbolOperand(std::string_view name);
  // What the host tells about the image in a buffer, such as its "left" column,
  // where the program reads or writes it, and about its padding.
  Operand* GetIoSymbolOperand(std::string_view buffer, std::string_view key,
                              bool is_input);
  Operand* GetPaddingSymbolOperand(std::string_view buffer,
                                   std::string_view key);
  // Forgets which operands stand for which numbers, when a text is read.
  void CloseOperandPools();

  // A new operand takes the place of the one that GetOperand() gives.
  Operand* RenewOperand(SimpleOperandKind kind, int64_t index);
  // Deletes the operand at the program's end, unless somebody needs it then.
  // Until then it can be used again.
  void Keep(Operand* operand);

  // For reading constants.
  ExecutionContext ConstantContext() const {
    return {&constant_processor_, -1, -1};
  }

  // --- Buffers. Instructions name them by their place in the table; each has a
  // symbol with that value.

  std::deque<ProgramBuffer>& buffers() { return buffers_; }
  const std::deque<ProgramBuffer>& buffers() const { return buffers_; }
  // The program must have that many.
  ProgramBuffer& GetBuffer(int64_t index);
  int32_t BufferIndex(const ProgramBuffer* buffer) const;
  // Null if there is none.
  ProgramBuffer* FindBuffer(std::string_view name);
  const ProgramBuffer* FindBuffer(std::string_view name) const;
  // The one with the program's parameters.
  ProgramBuffer* FindParameterBuffer();
  // A local copy of block constants, for lanes that read each other's.
  ProgramBuffer* FindShiftedBuffer(const ProgramBuffer& block_constants);
  bool HasIOBufferWithName(std::string_view name) const {
    return FindBuffer(name) != nullptr;
  }

  // Whether the program touches the elements. False for unknown buffers.
  bool ReadsBuffer(std::string_view name) const;
  bool WritesBuffer(std::string_view name) const;
  // Nothing until somebody has found them out.
  const std::optional<BufferAccessLists>& buffer_accesses() const {
    return buffer_accesses_;
  }
  void set_buffer_accesses(std::optional<BufferAccessLists> accesses) {
    buffer_accesses_ = std::move(accesses);
  }

  // Pointers to buffers stay valid until one is removed.
  ProgramBuffer* AddBuffer(const ProgramBuffer& buffer);
  void RemoveBuffer(std::string_view name);
  void ClearBuffers();

  // Line buffers may be told before the program's buffers.
  bool IsLineBufferMapped(std::string_view buffer_name) const;
  const LineBufferMapping& GetLineBufferMapping(
      std::string_view buffer_name) const;
  void AddLineBufferMapping(const LineBufferMapping& mapping);
  // Where a line buffer has got its place. Programs that write the registers of
  // the sheet generator themselves learn the words as symbols.
  void SetLineBufferAddress(ProgramBuffer* buffer,
                            const common::hardware::LineBufferAddress& address);

  // Image regions that the author of the program has chosen. The first one for
  // a name holds.
  const std::map<std::string, base::ImageRegion, std::less<>>&
  manual_buffer_image_regions() const {
    return manual_buffer_image_regions_;
  }
  void AddManualBufferImageRegion(std::string_view name,
                                  const base::ImageRegion& region);

  // The names for each ProgramBufferType. Without a table, as the instructions
  // tell them.
  std::vector<std::set<std::string>> GetBufferNamesByType() const;
  std::set<std::string> GetBufferNames() const;

  // --- Symbols

  ProgramSymbolTable& symbol_table() { return symbol_table_; }
  const ProgramSymbolTable& symbol_table() const { return symbol_table_; }
  // Names the place behind the last instruction.
  void DefineLabel(std::string_view name);
  // Defines an external symbol or gives it another value. A late-bound one
  // waits for a buffer that holds its value.
  void DefineSymbol(std::string_view name, int64_t value,
                    bool late_bound = false);
  // A late-bound one that has its place in a buffer of the program, or waits
  // for it if the name is "null" and the index -1.
  void DefineExternalSymbol(std::string_view name, int64_t value,
                            std::string_view buffer_name, int32_t buffer_index);
  // Also tells the look-up tables of this name.
  void SetPartitionMinimumSize(std::string_view name, int32_t size);
  bool HasSymbol(std::string_view name) const {
    return symbol_table_.HasSymbol(name);
  }
  int64_t SymbolValue(std::string_view name) const {
    return symbol_table_.GetSymbolValue(name);
  }
  bool IsLateBoundSymbol(std::string_view name) const {
    return symbol_table_.IsLateBoundSymbol(name);
  }
  void RemoveSymbol(std::string_view name) { symbol_table_.RemoveSymbol(name); }

  // Told once for each.
  const std::map<std::string, Bounds, std::less<>>& symbol_bounds() const {
    return symbol_bounds_;
  }
  void AddSymbolBound(std::string_view name, const Bounds& bounds);

  // --- Properties

  ProgramProperties& properties() { return properties_; }
  const ProgramProperties& properties() const { return properties_; }
  bool IsOptionSet(std::string_view name) const;
  void SetOption(std::string_view name, int32_t value = 1) {
    properties_.SetIntegerProperty(name, value);
  }
  // For the instructions that follow. Only kStartCodeOverlay.
  void SetPositionalProperty(std::string_view name, int32_t value);
  // How many instructions come before the code that is loaded later.
  size_t CountResidentInstructions() const {
    return code_overlays_.empty()
               ? instructions_.size()
               : static_cast<size_t>(code_overlays_.front().instruction_count);
  }

  bool HasStartAddressAlignment() const;
  StartAddressAlignment GetStartAddressAlignment() const;
  void SetStartAddressAlignment(const StartAddressAlignment& alignment);

  const TraversalMethod& traversal_method() const { return traversal_method_; }
  void set_traversal_method(const TraversalMethod& method) {
    traversal_method_ = method;
  }

  // Bounds and alignments of values, as far as somebody has found them out.
  InferredValues& inferred_values() { return inferred_values_; }
  const InferredValues& inferred_values() const { return inferred_values_; }

  // --- Text. isa_parser.h reads it.

  std::string ToString(const ProgramTextOptions& options = {}) const;
  // Without the instructions.
  std::string DeclarationsToString() const;

  // Lines at its head.
  std::vector<std::string>& comments() { return comments_; }
  const std::vector<std::string>& comments() const { return comments_; }

  // 0 unless CloneProgram() has made it.
  int32_t clone_number() const { return clone_number_; }
  void set_clone_number(int32_t number) { clone_number_ = number; }
  bool is_cloned() const { return clone_number_ != 0; }

  // Whether every block imports what it reads.
  bool has_block_gates() const { return has_block_gates_; }
  void set_has_block_gates(bool has) { has_block_gates_ = has; }

 private:
  friend class Operand;  // Tells when a kept one is deleted.

  using InstructionList = std::list<Instruction*>;
  // A SimpleOperandKind, or a DependencyType behind them, and a number.
  using PoolKey = std::pair<int32_t, int64_t>;
  using OperandPool = std::map<PoolKey, Operand*>;

  struct CodeOverlay {
    int32_t start;              // The address of its first instruction.
    int32_t instruction_count;  // How many come before it in the list.
  };

  void Link(InstructionList::iterator next, Instruction* instruction,
            Instruction* block_head);
  void JoinProgram(Instruction* instruction, Instruction* block_head);
  void Unlink(Instruction* instruction);
  template <typename Create>
  Operand* GetPooledOperand(PoolKey key, Create create);
  void Forget(Operand* operand);
  bool MayAccess(std::string_view name, BufferAccessType type) const;

  std::string name_;
  ProgramType type_ = PROGRAM_VISA;
  Pipeline* pipeline_ = nullptr;
  InstructionList instructions_;

  OperandPool pool_;
  // The operands that the program looks after, with their place in the pool.
  std::unordered_map<Operand*, OperandPool::iterator> kept_;
  std::map<std::string, Operand*, std::less<>> symbol_operands_;  // Pinned.
  Operand* scalar_positions_[Processor::kDimensions] = {};        // Pinned.
  mutable Processor constant_processor_{this};

  std::deque<ProgramBuffer> buffers_;
  std::optional<BufferAccessLists> buffer_accesses_;
  std::map<std::string, LineBufferMapping, std::less<>> line_buffer_mappings_;
  std::map<std::string, base::ImageRegion, std::less<>>
      manual_buffer_image_regions_;
  ProgramSymbolTable symbol_table_;
  std::map<std::string, Bounds, std::less<>> symbol_bounds_;
  ProgramProperties properties_;
  std::vector<CodeOverlay> code_overlays_;
  TraversalMethod traversal_method_;
  InferredValues inferred_values_;
  std::vector<std::string> comments_;
  int32_t clone_number_ = 0;
  bool has_block_gates_ = false;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_H_
