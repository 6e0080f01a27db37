/*
 * Joins the two ends of a block by a handle and carries values across block borders. A value
 * crosses a block at one index, which is the same in the inputs and outputs of both ends; linking
 * lays out the fixed operands that way, and imports add places behind them. Blocks must be linked
 * before values are imported, as the far end is found by its handle. ValueThread uses the imports
 * to lead one register through the program in the order of sequence numbers.
 * ReplacePositionOperands instead keeps a stack of current registers while it walks the
 * instructions once.
 */
#include "korvane/compiler/translation/util/block_construction.h"

#include <algorithm>
#include <array>
#include <map>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Place 0 of a linked if belongs to the handle, so the condition comes second.
constexpr int kCondition = 1;
constexpr int kAxes = 2;

void AddInputs(Instruction* instruction,
               const std::vector<Operand*>& operands) {
  for (Operand* operand : operands) instruction->AddInput(operand);
}

// Takes the operands off from the front and puts them back behind the new one. Their order stays,
// but their indexes go up by one.
void PutFirst(Instruction* instruction, Operand* input, Operand* output) {
  std::vector<Operand*> inputs = {input};
  while (!instruction->Inputs().empty())
    inputs.push_back(instruction->RemoveInputAt(0));
  std::vector<Operand*> outputs = {output};
  while (!instruction->Outputs().empty())
    outputs.push_back(instruction->RemoveOutputAt(0));
  for (Operand* operand : outputs) instruction->AddOutput(operand);
  AddInputs(instruction, inputs);
}

// What a block calls the operand. The old name goes.
Operand* ReplaceByClone(Instruction* boundary, int index, Operand* operand) {
  Operand* const clone = operand->Clone(boundary->program());
  boundary->ReplaceOutputAt(index, clone)->DeleteIfUnused();
  return clone;
}

// The blocks around an instruction from the outermost, with the one that it
// starts.
std::vector<Instruction*> BlocksAround(Instruction* instruction) {
  std::vector<Instruction*> blocks;
  Instruction* block =
      instruction->IsBlockStart() ? instruction : instruction->block_head();
  for (; block != nullptr; block = block->block_head()) blocks.push_back(block);
  std::reverse(blocks.begin(), blocks.end());
  return blocks;
}

// Follows one variable through the program, from definition to definition.
class ValueThread {
 public:
  void Add(Operand* version) {
    if (version->producer() != nullptr) {
      events_.push_back({version->producer(), version, /*is_definition=*/true});
    }
    for (Instruction* consumer : version->consumers()) {
      events_.push_back({consumer, version, /*is_definition=*/false});
    }
  }

  void Run() {
    // An instruction reads before it writes.
    std::stable_sort(
        events_.begin(), events_.end(), [](const Event& a, const Event& b) {
          const auto key = [](const Event& event) {
            return std::make_pair(event.instruction->sequence_number(),
                                  event.is_definition);
          };
          return key(a) < key(b);
        });
    if (events_.empty()) return;
    // The first event opens the thread even if it is a read: its operand then stands for the value
    // from there on.
    definition_ = events_.front().instruction;
    current_ = events_.front().operand;
    for (auto event = events_.begin() + 1; event != events_.end(); ++event)
      Follow(*event);
    LeaveAll();
  }

 private:
  struct Event {
    Instruction* instruction;
    Operand* operand;
    bool is_definition;
  };

  // Takes the value from the latest definition to this event. Blocks around both stay open. The
  // value leaves the other blocks of the definition, innermost first, and then enters those of the
  // event, outermost first. Between two ifs side by side, that is one Leave and one import.
  void Follow(const Event& event) {
    std::vector<Instruction*> left = BlocksAround(definition_);
    std::vector<Instruction*> entered = BlocksAround(event.instruction);
    const auto [left_begin, entered_begin] =
        std::mismatch(left.begin(), left.end(), entered.begin(), entered.end());
    left.erase(left.begin(), left_begin);
    entered.erase(entered.begin(), entered_begin);

    Operand* value = current_;
    for (auto block = left.rbegin(); block != left.rend(); ++block)
      value = Leave(*block, value);
    for (Instruction* block : entered) {
      Operand* const outside = value;
      // A block that writes needs the old value too: a branch not taken, or a loop without rounds,
      // hands it on. With 5 before an if that moves 6 into t0, the endif gives 5 or 6.
      if (event.is_definition) {
        value = ImportVariableIntoBlock(block, outside);
        places_[block] = FindOutputIndex(block, value);
      } else {
        ImportIntoBlock(block, outside);
        places_[block] = FindInputIndex(block, outside);
      }
    }
    if (event.is_definition) {
      definition_ = event.instruction;
      current_ = event.operand;
      return;
    }
    // The instruction may read this version more than once. Without the test for an equal value,
    // the search would find the same place forever.
    for (int i = FindInputIndex(event.instruction, event.operand);
         i >= 0 && value != event.operand;
         i = FindInputIndex(event.instruction, event.operand)) {
      SetInput(event.instruction, i, value);
    }
  }

  // The next round of a loop reads what the last one has written.
  void LeaveAll() {
    const std::vector<Instruction*> blocks = BlocksAround(definition_);
    Operand* value = current_;
    for (auto block = blocks.rbegin(); block != blocks.rend(); ++block) {
      // A block without a place was not entered from outside with the value: the variable begins
      // in there.
      if (places_.count(*block) == 0) return;
      value = Leave(*block, value);
    }
  }

  // Returns what the value is called behind the block.
  Operand* Leave(Instruction* block, Operand* value) {
    Instruction* const end = GetBlockHandleTarget(block);
    const auto place = places_.find(block);
    if (place == places_.end()) {
      // Nothing was there before the block: it may export what it likes.
      const int index = places_[block] = block->GetNumDataInputs();
      // The start takes and gives null, which keeps the index equal at both ends. If a loop does
      // mov t0 <- 7 and nothing was in t0 before, the 7 gets out by the new operand of the
      // endloop.
      AddBlockImportExport(block, CreateNull(), CreateNull());
      AddBlockImportExport(end, value, CreateOperandLike(value));
      return end->Output(index);
    }
    // An import leaves the inside name at the end, which is out of date once the block has written
    // the value.
    if (end->Input(place->second) != value) SetInput(end, place->second, value);
    Operand* const exit = end->Output(place->second);
    CHECK(!IsNull(exit)) << *value << " does not leave " << *block;
    return exit;
  }

  std::vector<Event> events_;
  Instruction* definition_ = nullptr;   // The latest one,
  Operand* current_ = nullptr;          // and what it wrote.
  std::map<Instruction*, int> places_;  // Of the value among a block's imports.
};

}  // namespace

// Puts the handle at place 0 of both ends, and null on the sides that have none. As this shifts
// the other operands, call it once for a pair, after the fixed operands are complete.
void LinkBlockPair(Instruction* start, Instruction* end) {
  CHECK(start != nullptr && end != nullptr && start != end);
  PutFirst(start, CreateNull(), CreateHandleOperand());
  PutFirst(end, start->Output(0), CreateNull());
}

// The condition must be the first input. "if <- p0" becomes "if handle, null <- null, p0", and the
// endif becomes "endif null, null <- handle, p0".
void LinkIf(Instruction* if_start, Instruction* if_end) {
  if_end->AddInput(if_start->Input(0));
  if_start->AddOutput(CreateNull());
  if_end->AddOutput(CreateNull());
  LinkBlockPair(if_start, if_end);
}

// "loop st1 <- 0, 4, 1" becomes "loop handle, st1, null, null <- null, 0, 4, 1". The endloop
// becomes "endloop null, st1, null, null <- handle, st1, 4, 1", where the st1 that it writes is a
// new operand.
void LinkLoop(Instruction* loop, Instruction* endloop) {
  Program* const program = loop->program();
  Operand* const counter = loop->Output(0);
  if (!counter->IsPosition()) {
    endloop->AddOutput(
        CreateOperand(counter->RegisterType(), counter->Index()));
  } else if (counter->IsScalar()) {
    endloop->AddOutput(program->GetScalarPositionOperand(
        static_cast<int32_t>(counter->Index())));
  } else {
    endloop->AddOutput(
        program->GetPositionOperand(static_cast<int32_t>(counter->Index())));
  }
  // Readers behind the loop go over to the new operand before the endloop itself begins to read
  // the counter, which has to be the one from inside.
  ReplaceOperandAfter(counter, endloop->Output(0), endloop);
  AddInputs(endloop, {counter, loop->Input(1), loop->Input(2)});
  for (Instruction* boundary : {loop, endloop}) {
    boundary->AddOutput(CreateNull());
    boundary->AddOutput(CreateNull());
  }
  LinkBlockPair(loop, endloop);
}

Instruction* CreateIfBlock(Instruction* before, Operand* condition) {
  Instruction* const start = CreateInstruction(before, OPCODE_if);
  Instruction* const end = CreateInstruction(start, OPCODE_endif);
  end->set_block_head(start);
  start->AddInput(condition);
  LinkIf(start, end);
  // Both go right before the same instruction, so the start has to be inserted first.
  before->program()->InsertInstruction(before, start);
  before->program()->InsertInstruction(before, end);
  return start;
}

// Compares the condition as it prints. The ifs must be linked already, as the condition is looked
// for behind the handle.
Instruction* FindIfOnSymbol(const Program& program, std::string_view name) {
  for (Instruction* instruction : program.instructions()) {
    if (instruction->Opcode() == OPCODE_if &&
        instruction->Input(kCondition)->ToString() == name) {
      return instruction;
    }
  }
  return nullptr;
}

// A block that exists is returned wherever it stands; the instruction only places a new one.
Instruction* GetOrCreateIfOnSymbol(Program* program, Instruction* before,
                                   std::string_view name) {
  Instruction* const found = FindIfOnSymbol(*program, name);
  return found != nullptr
             ? found
             : CreateIfBlock(before, program->GetSymbolOperand(name));
}

Operand* ImportLiveIntoBlock(Instruction* start, Operand* operand) {
  CHECK(start != nullptr);
  CHECK(start->IsBlockStart()) << *start;
  Instruction* const end = GetBlockHandleTarget(start);
  Operand* name;
  const int index = FindInputIndex(start, operand);
  // New to the block: both ends get a place. The name made here is for the inside, and the end
  // hands the value on under another one.
  if (index < 0) {
    name = operand->Clone(start->program());
    AddBlockImportExport(start, operand, name);
    AddBlockImportExport(end, name, name->Clone(start->program()));
  } else if (index < GetBlockImportIndex(start)) {
    return operand;
  } else if (!IsNull(start->Output(index))) {
    name = start->Output(index);
  } else {
    // The block takes the value but has null for its name, so both ends get one now.
    name = ReplaceByClone(start, index, operand);
    ReplaceByClone(end, index, name);
  }
  // Readers behind the block keep the old operand here; ValueThread gives them the end's output.
  ReplaceOperandBetween(operand, name, start,
                        start->program()->PreviousInstruction(end));
  return name;
}

Operand* ImportVariableIntoBlock(Instruction* start, Operand* operand) {
  const int index = FindInputIndex(start, operand);
  if (index < 0 || index >= GetBlockImportIndex(start)) {
    return ImportLiveIntoBlock(start, operand);
  }
  // A fixed operand has no way out of the block, so a changing value needs a place of its own. In
  // "loop st1 <- st0, 3, 1" with "add st0 <- st0, 1" inside, the copy takes that place and the
  // loop still starts from the old st0.
  Operand* const copy =
      EmitMove(start, operand, operand->Clone(start->program()), OPCODE_set);
  if (operand->producer() != nullptr && !IsBlockBoundary(operand->producer())) {
    return ImportLiveIntoBlock(start, copy);
  }
  // Behind other blocks, a number can have a sign or not, and only one of both
  // in a copy. Conditions and limits do with that.
  for (int i = index; i < GetBlockImportIndex(start); ++i) {
    // If one fixed place kept the operand, the import below would find it there and add nothing.
    if (start->Input(i) == operand) SetInput(start, i, copy);
  }
  return ImportLiveIntoBlock(start, operand);
}

void ThreadValueThroughBlocks(const std::vector<Operand*>& versions) {
  ValueThread thread;
  for (Operand* version : versions) thread.Add(version);
  thread.Run();
}

// Walks up from the start and passes over definitions in blocks that don't surround it. An operand
// may have more flags than asked for.
Operand* FindVisibleDefinition(const Program& program, uint32_t meta,
                               int64_t number, const Instruction* start) {
  if (start == nullptr) return nullptr;
  for (const Instruction* instruction = program.PreviousInstruction(start);
       instruction != nullptr;
       instruction = program.PreviousInstruction(instruction)) {
    for (Operand* output : instruction->Outputs()) {
      if ((output->Meta() & meta) == meta && output->Index() == number &&
          IsSurroundingOrSameBlock(GetProducerBlock(output), start)) {
        return output;
      }
    }
  }
  return nullptr;
}

Operand* FindScalarPositionDefinition(const Program& program, int64_t axis,
                                      const Instruction* start) {
  return FindVisibleDefinition(program, OPERAND_SCALAR | OPERAND_POSITION, axis,
                               start);
}

void ReplacePositionOperands(Program* program, bool starts_with_0) {
  using Registers = std::array<Operand*, kAxes>;
  // One entry for each open block, with the registers that hold the axes there; the lowest is for
  // code outside of blocks.
  std::vector<Registers> scopes = {Registers()};
  if (starts_with_0) {
    // The mov instructions go to the very front one after another, so axis 0, made last, comes
    // first.
    for (int axis = kAxes - 1; axis >= 0; --axis) {
      Instruction* const first = program->FirstInstruction();
      scopes.back()[axis] =
          Emitter(first, InstructionModifiers::Signed16())(OPCODE_mov, {0});
    }
  }
  const auto is_replaced = [](const Operand* operand) {
    return operand->IsPosition() && operand->IsScalar() &&
           operand->Index() < kAxes;
  };
  for (Instruction* instruction : program->instructions()) {
    for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
      if (!is_replaced(instruction->Input(i))) continue;
      Operand* const value = scopes.back()[instruction->Input(i)->Index()];
      CHECK(value != nullptr) << "No position for " << *instruction;
      SetInput(instruction, i, value);
      ImportForConsumer(value, instruction);
    }
    // This stands between inputs and outputs because a start reads from outside and writes inside,
    // and an end the other way round. What a block wrote is dropped with its entry, unless the end
    // itself writes the position.
    if (instruction->IsBlockStart()) scopes.push_back(scopes.back());
    if (instruction->IsBlockEnd()) scopes.pop_back();
    for (int i = 0; i < static_cast<int>(instruction->Outputs().size()); ++i) {
      const Operand* const output = instruction->Output(i);
      if (!is_replaced(output)) continue;
      const int64_t axis = output->Index();
      Operand* const value = CreateScalarTempOperand();
      instruction->ReplaceOutputAt(i, value)->DeleteIfUnused();
      scopes.back()[axis] = value;
    }
  }
}

}  // namespace korvane::translation
