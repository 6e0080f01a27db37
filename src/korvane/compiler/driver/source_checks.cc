/*
 * Walks the instructions of each vISA program in order and returns the first problem as a status.
 * The constructor of SourceChecker first goes through the whole program to learn how its buffers
 * are used, because a load may stand before the store that matters to it. Check then runs the same
 * series of checks on each instruction, while the open blocks and the registers read and written
 * so far are carried from one to the next. That state is never reset, so each program gets a
 * checker of its own.
 */
#include "korvane/compiler/driver/source_checks.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/string_view.h"
#include "korvane/compiler/driver/image_access_checks.h"
#include "korvane/compiler/driver/instruction_checks.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/translation/block_gate_insertion.h"
#include "korvane/compiler/translation/traversal_code_insertion.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

// What an access takes its buffer for. Each kind has a memory of its own.
absl::string_view KindOfBuffer(const Instruction& access) {
  // The texts serve twice: CheckNames compares them to tell the kinds apart, and prints them in
  // its message. Two kinds with the same text would count as one.
  if (IsImageAccess(&access)) return "an image";
  switch (access.Opcode()) {
    case OPCODE_lut:
      return "a table for lut";
    case OPCODE_ldc:
      return "constants for ldc";
    default:
      return "a memory";
  }
}

// Whether it should say which image or memory it accesses, and doesn't. A
// program may also choose one when it runs.
bool MissesBuffer(const Instruction& instruction) {
  constexpr uint32_t kTransfer = META_HIGH_LEVEL | META_LINE_BUFFER;
  // Only accesses with the high-level bit set and the line buffer bit clear have to name a buffer;
  // for others there is nothing to miss.
  if ((!instruction.IsLoad() && !instruction.IsStore()) ||
      (instruction.Meta() & kTransfer) != META_HIGH_LEVEL) {
    return false;
  }
  if (instruction.Inputs().empty()) return true;
  const Operand& buffer = *instruction.Input(0);
  // A register passes only if a sel has produced it. One without a producer, or from any other
  // instruction, counts as a missing name.
  return !buffer.IsSymbol() && (buffer.producer() == nullptr ||
                                buffer.producer()->Opcode() != OPCODE_sel);
}

// --- Blocks

// Texts that the compiler has written give the block a handle.
int FirstOperandOf(const Instruction& start) {
  // The result is an index, 0 or 1: with a handle in front, a loop's counter is output 1 and its
  // start is input 1.
  return !start.Outputs().empty() &&
         start.Output(0)->RegisterType() == OPERAND_REGISTER_Handle;
}

// Reads the counters without looking whether they exist, so both instructions must have passed
// CheckBlockStart.
bool HaveSameCounter(const Instruction& a, const Instruction& b) {
  return a.Opcode() == OPCODE_loop && b.Opcode() == OPCODE_loop &&
         a.Output(FirstOperandOf(a))->ToString() ==
             b.Output(FirstOperandOf(b))->ToString();
}

util::Status CheckBlockStart(const Instruction& start) {
  const int first = FirstOperandOf(start);
  // Leaves out the handle: 4 data inputs behind a handle scheme count as 3, just what a loop
  // needs.
  const int inputs = start.GetNumDataInputs() - first;
  if (start.Opcode() == OPCODE_if) {
    if (inputs < 1) return Refuse(start, "No condition, as in if <- sp0,");
    // Extra inputs are refused only without a handle, so texts from the compiler may carry more.
    if (inputs > 1 && first == 0) return Refuse(start, "Too many inputs");
    if (!start.Input(first)->IsScalar()) {
      return Refuse(start,
                    "A condition that differs from pixel to pixel, which only "
                    "sel knows,");
    }
    const Operand& condition = *start.Input(first);
    // The preamble has to be the very first instruction, which is told by its address. Returning
    // here also keeps its name away from the test below, which refuses symbols.
    if (condition.ToString() == kPreamble) {
      return &start == start.program()->FirstInstruction()
                 ? util::OkStatus()
                 : Refuse(start,
                          "Instructions before preamble block aren't "
                          "expected/supported");
    }
    // An if wants a predicate; a scalar register or a symbol holds a number, even though it is the
    // same for all pixels.
    return condition.RegisterType() == OPERAND_REGISTER_ScalarTemp ||
                   condition.IsSymbol()
               ? Refuse(start, "A number as a condition")
               : util::OkStatus();
  }
  if (start.Opcode() != OPCODE_loop) return util::OkStatus();
  // The start, the limit and the step.
  if (inputs < 3) return Refuse(start, "Too few inputs");
  if (inputs > 3 && first == 0) return Refuse(start, "Too many inputs");
  if (start.GetNumDataOutputs() == first) return Refuse(start, "No counter");
  const Operand& counter = *start.Output(first);
  if (counter.IsPredicate() || !counter.IsScalar() ||
      !start.Input(first)->IsScalar() || !start.Input(first + 1)->IsScalar() ||
      !start.Input(first + 2)->IsScalar()) {
    return Refuse(start, "Rounds that aren't counted by scalar numbers");
  }
  // Only a constant step can be judged. A step of 0 never reaches the limit and -1 counts down, so
  // both are refused; a step in a register reads as the fallback 1 and passes.
  if (IsZero(start, first + 2)) return Refuse(start, "An endless loop");
  return start.ReadConstantInputOr(first + 2, 1) < 0
             ? Refuse(start,
                      "Rounds that are counted down (count up, and subtract),")
             : util::OkStatus();
}

// Names an image, a memory or a table.
bool UsesBuffer(const Instruction& instruction) {
  // A buffer that a sel has chosen is no symbol, so such an access doesn't count and most checks
  // in CheckNames pass it by.
  return (instruction.IsLoad() || instruction.IsStore()) &&
         !instruction.Inputs().empty() && instruction.Input(0)->IsSymbol();
}

// Checks one program, once. It keeps a reference to the program and pointers to its instructions,
// so the program must outlive it and stay unchanged meanwhile.
class SourceChecker {
 public:
  explicit SourceChecker(const Program& program) : program_(program) {
    for (const Instruction* instruction : program.instructions()) {
      if (!UsesBuffer(*instruction)) continue;
      const std::string name = instruction->Input(0)->ToString();
      // A name that is already there keeps its entry, so this stays the first user in the order of
      // the program.
      users_.emplace(name, instruction);
      if (!instruction->IsStore()) continue;
      // A store to the constant word 3 adds 3; one to a computed word adds kAnyWord, after which
      // CheckWord accepts loads of any word.
      stored_[name].insert(instruction->ReadConstantInputOr(1, kAnyWord));
      if (instruction->Opcode() == OPCODE_output) outputs_.insert(name);
    }
  }

  util::Status Check() {
    RETURN_IF_ERROR(CheckStartAddressAlignment());
    const Instruction* last = nullptr;
    for (const Instruction* instruction : program_.instructions()) {
      // Tested before anything else about the instruction, so whatever follows a terminate gets
      // this message, even if it has other faults.
      if (last != nullptr && last->Opcode() == OPCODE_terminate) {
        return Refuse(*instruction, "Something behind the terminate");
      }
      RETURN_IF_ERROR(CheckOperands(*instruction));
      RETURN_IF_ERROR(CheckNames(*instruction));
      // Has to run before CheckRegisters, which needs to know whether this instruction has just
      // opened or closed a loop.
      RETURN_IF_ERROR(CheckBlocks(*instruction));
      RETURN_IF_ERROR(CheckRegisters(*instruction));
      RETURN_IF_ERROR(CheckNumbers(*instruction));
      RETURN_IF_ERROR(CheckFormats(*instruction));
      last = instruction;
    }
    // Catches programs that simply stop inside a block. If a terminate comes first, CheckBlocks
    // has already refused it. The innermost open block is named.
    if (!blocks_.empty()) return Refuse(*blocks_.back(), "No end of the block");
    if (last == nullptr || last->Opcode() != OPCODE_terminate) {
      return util::MakeInvalidArgumentStatus()
             << program_.name() << ": No terminate at the end";
    }
    // Any store will do, to a memory as well as to an image.
    if (std::none_of(
            program_.instructions().begin(), program_.instructions().end(),
            [](const Instruction* writer) { return writer->IsStore(); })) {
      return util::MakeInvalidArgumentStatus()
             << program_.name()
             << ": No output, such as output __out[x][y][0] <- t0";
    }
    return util::OkStatus();
  }

 private:
  // Can't be mistaken for a real word, as CheckWord refuses constant words below 0.
  static constexpr int64_t kAnyWord = -1;

  util::Status CheckStartAddressAlignment() const {
    const StartAddressAlignment start = program_.GetStartAddressAlignment();
    for (const auto& [name, size, offset] :
         {std::tuple(kStartAddressAlignmentX, start.x, start.x_offset),
          std::tuple(kStartAddressAlignmentY, start.y, start.y_offset)}) {
      // With a size of 4, offsets from 0 to 3 pass and 4 doesn't. A size of 0 or less fails with
      // any offset.
      if (offset >= 0 && offset < size) continue;
      return util::MakeInvalidArgumentStatus()
             << program_.name() << ": " << name << " can't be " << size
             << " with an offset of " << offset;
    }
    return util::OkStatus();
  }

  // Of images, memories and tables.
  util::Status CheckNames(const Instruction& instruction) const {
    // Also the index at which the loop starts: 1 skips the operand that rightly names the buffer,
    // 0 looks at all of them. A buffer's name anywhere else is an error, unless a sel or membar
    // reads it.
    const bool has_buffer = UsesBuffer(instruction);
    for (size_t i = has_buffer; i < instruction.Inputs().size(); ++i) {
      const std::string input =
          instruction.Input(static_cast<int>(i))->ToString();
      // A program may choose between images, and wait for one.
      if (instruction.Opcode() == OPCODE_sel ||
          instruction.Opcode() == OPCODE_membar || users_.count(input) == 0) {
        continue;
      }
      return Refuse(instruction, input + " as a number");
    }
    if (MissesBuffer(instruction)) {
      return Refuse(instruction, "No name of an image or a memory");
    }
    if (!has_buffer) return util::OkStatus();
    if (!instruction.IsStore() && (instruction.GetNumDataOutputs() != 1 ||
                                   !instruction.Output(0)->IsRegister())) {
      return Refuse(instruction, "Not one result");
    }
    // The least number of inputs is also the greatest here: an access that names its buffer has no
    // optional ones.
    if (instruction.GetNumDataInputs() >
        static_cast<int>(LeastOperands(instruction.Opcode()).inputs)) {
      return Refuse(instruction, "Too many inputs");
    }
    const std::string name = instruction.Input(0)->ToString();
    if (program_.HasSymbol(name) &&
        program_.symbol_table().GetSymbol(name).kind == SYMBOL_EXTERNAL) {
      return Refuse(instruction, name + ", which .set makes a number,");
    }
    // Always found, since the constructor enters every instruction for which UsesBuffer holds. It
    // is this instruction or an earlier one, which has then passed these checks itself.
    const Instruction& first = *users_.at(name);
    if (KindOfBuffer(first) != KindOfBuffer(instruction)) {
      return Refuse(
          instruction,
          absl::StrCat(name, " as ", KindOfBuffer(instruction), ", which is ",
                       KindOfBuffer(first), " in line ", first.source_line(),
                       " and needs another name,"));
    }
    // The outputs come from the whole program, so an input is refused even if it stands before the
    // output.
    if (instruction.Opcode() == OPCODE_input && outputs_.count(name) != 0) {
      return Refuse(instruction, "The stage's own output " + name +
                                     ", which only others can read,");
    }
    if (IsImageAccess(&instruction)) {
      RETURN_IF_ERROR(CheckImageAccess(instruction));
      return CheckSameGrid(first, instruction);
    }
    return CheckWord(instruction);
  }

  // Of a memory or a table.
  util::Status CheckWord(const Instruction& instruction) const {
    // The word must be the same for all pixels with ldc; lut has no such limit.
    if (instruction.Opcode() == OPCODE_ldc &&
        !instruction.Input(1)->IsScalar()) {
      return Refuse(instruction,
                    "A word that differs from pixel to pixel, which only lut "
                    "reads,");
    }
    // A computed word reads as the fallback 0 and passes, because its value isn't known here.
    if (instruction.ReadConstantInputOr(1, 0) < 0) {
      return Refuse(instruction, "A word below 0");
    }
    // A scalar result holds one value for all pixels, so the word it comes from must be scalar,
    // too.
    if (!instruction.IsStore() && instruction.Output(0)->IsScalar()) {
      if (instruction.Output(0)->IsPredicate()) {
        return Refuse(instruction, "A number as a predicate");
      }
      if (!instruction.Input(1)->IsScalar()) {
        return Refuse(instruction, "One register for all pixels");
      }
    }
    if (instruction.Opcode() != OPCODE_load ||
        !instruction.HasConstantInput(1)) {
      return util::OkStatus();
    }
    // With stores to words 0 and 1 only, a load of word 2 is refused. It passes if the program
    // stores nothing in this memory, or if one of its stores has a computed word.
    const auto stored = stored_.find(instruction.Input(0)->ToString());
    return stored == stored_.end() || stored->second.count(kAnyWord) != 0 ||
                   stored->second.count(instruction.ReadConstantInput(1)) != 0
               ? util::OkStatus()
               : Refuse(instruction, "A word that nobody stores");
  }

  // Keeps the open blocks as a stack: a start is checked and pushed, an end pops the innermost one
  // and must match it.
  util::Status CheckBlocks(const Instruction& instruction) {
    if (instruction.IsBlockStart()) {
      constexpr size_t kMaxDepth = 500;  // Compiled within seconds.
      // Tested before the push, so 500 blocks may be open and the 501st is refused.
      if (blocks_.size() == kMaxDepth) {
        return Refuse(instruction, absl::StrCat("More than ", kMaxDepth,
                                                " blocks around each other"));
      }
      RETURN_IF_ERROR(CheckBlockStart(instruction));
      // Compares with open blocks only, so loops that follow one another may share a counter. The
      // new block has passed CheckBlockStart, as had the others, which HaveSameCounter relies on.
      for (const Instruction* block : blocks_) {
        if (HaveSameCounter(*block, instruction)) {
          return Refuse(instruction, "The counter of the loop around it");
        }
      }
      blocks_.push_back(&instruction);
      return util::OkStatus();
    }
    if (instruction.Opcode() == OPCODE_terminate && !blocks_.empty()) {
      return Refuse(*blocks_.back(), "No end of the block");
    }
    if (!instruction.IsBlockEnd()) return util::OkStatus();
    if (blocks_.empty()) return Refuse(instruction, "Nothing to end");
    // Refers to the program's instruction, not to the entry of the stack, so it stays valid after
    // the pop.
    const Instruction& start = *blocks_.back();
    blocks_.pop_back();
    if (FirstOperandOf(start) == 0 &&
        !(instruction.Inputs().empty() && instruction.Outputs().empty())) {
      return Refuse(instruction, "Operands without a use");
    }
    // The error names the start of the block rather than the end that doesn't fit.
    return instruction.Opcode() == EndOpcodeOf(start)
               ? util::OkStatus()
               : Refuse(start, "The wrong end of a block that begins");
  }

  // What a loop reads may come from its last round.
  util::Status CheckRegisters(const Instruction& instruction) {
    // Inputs go before outputs, so that t0 <- t0, 1 counts as a read of t0 before it is written.
    // Only the first reader of a register is kept.
    for (const Operand* input : instruction.Inputs()) {
      if (IsVariable(*input) && written_.count(input->ToString()) == 0) {
        unwritten_.emplace(input->ToString(), &instruction);
      }
    }
    for (const Operand* output : instruction.Outputs()) {
      // A write counts wherever it stands, even in an if that may be skipped.
      if (IsVariable(*output)) written_.insert(output->ToString());
    }
    // A loop isn't inside itself, so the inputs of an outermost loop are judged at once. At its
    // end CheckBlocks has already popped it, so what its body has read is judged there.
    const bool is_in_loop = std::any_of(
        blocks_.begin(), blocks_.end(),
        [&instruction](const Instruction* block) {
          return block->Opcode() == OPCODE_loop && block != &instruction;
        });
    if (is_in_loop) return util::OkStatus();
    for (const auto& [name, reader] : unwritten_) {
      // If a loop reads t1 and writes it further down, t1 is in both sets at the loop's end and
      // passes; without the write it is refused. Outside of loops the reader is this instruction
      // itself, and a write of its own doesn't help.
      if (reader == &instruction || written_.count(name) == 0) {
        return Refuse(*reader, name + ", which nothing has written,");
      }
    }
    unwritten_.clear();
    return util::OkStatus();
  }

  const Program& program_;
  // By buffer: who uses it first, and the words that are stored there.
  std::map<std::string, const Instruction*> users_;
  // Filled by the constructor for images as well, but only loads from memories look here.
  std::map<std::string, std::set<int64_t>> stored_;
  std::set<std::string> outputs_;           // Images, but no sums.
  std::vector<const Instruction*> blocks_;  // Those that have not ended yet.
  // Only grows, and holds names, so a register that was written once counts as written for the
  // rest of the program.
  std::set<std::string> written_;           // Registers.
  // Those that were read before, each with the first reader.
  std::map<std::string, const Instruction*> unwritten_;
};

}  // namespace

util::Status CheckSources(const Pipeline& pipeline) {
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    // Programs of other types are passed over without a check.
    if (stage->program()->Type() != PROGRAM_VISA) continue;
    RETURN_IF_ERROR(SourceChecker(*stage->program()).Check());
  }
  return util::OkStatus();
}

}  // namespace korvane::translation
