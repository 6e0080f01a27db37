/*
 * Replaces a load in a loop along x by registers that carry a sheet over from the round before.
 * Translate goes through the sheets that a SheetRepository finds and pairs each with the one that
 * lies a loop step further left; CanKeep and CanReplace decide whether the pair qualifies. Keep
 * then loads the first round's sheet before the loop, passes later ones through the loop's end and
 * removes the old load. The repository isn't told of these edits, so its map stays unchanged while
 * Translate walks over it.
 */
#include "korvane/compiler/translation/sheet_reuse.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/shift_optimization.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Registers that all rounds of a program's loops keep.
constexpr size_t kMaxKeptRegisters = 16;

// The part of a sheet that a load brings. CanReplace wants these inputs constant because
// WidenWindow compares them as numbers.
constexpr int kWindow[] = {IO_INPUT_SKIP_X, IO_INPUT_SKIP_Y, IO_INPUT_WIDTH,
                           IO_INPUT_HEIGHT};

// The transfer that a sheet comes from. Null for what the program computes.
Instruction* FindLoad(const Sheet& sheet) {
  // The sheet must not be empty, which the callers check first. Its first register stands for all
  // of them.
  const Instruction* const stall = sheet.front()->producer();
  if (stall == nullptr || stall->Opcode() != OPCODE_stall) return nullptr;
  Instruction* const load = ProducerOfFirstInput(stall);
  return load != nullptr && load->Opcode() == OPCODE_ldsheet ? load : nullptr;
}

bool WalksAlongRow(const Instruction* block) {
  if (block == nullptr || block->Opcode() != OPCODE_loop) return false;
  const Operand* const counter = block->Output(kLoopCounter);
  return counter->IsPosition() && PositionAxis(counter) == 0 &&
         block->HasConstantInput(kLoopStep);
}

// Lets a load also bring what another one does. Skipped columns and rows come
// first, then where the window ends.
void WidenWindow(Instruction* load, const Instruction& other) {
  // The result encloses both windows: columns 4 to 16 and 0 to 12 become 0 to 16.
  for (const int input : kWindow) {
    const int64_t a = load->ReadConstantInput(input);
    const int64_t b = other.ReadConstantInput(input);
    const bool is_end = input == IO_INPUT_WIDTH || input == IO_INPUT_HEIGHT;
    SetInput(load, input,
             CreateNumber(is_end ? std::max(a, b) : std::min(a, b)));
  }
}

// The first round finds its sheet before the loop.
std::vector<Operand*> LoadForFirstRound(Instruction* loop, const SheetKey& key,
                                        const Instruction& load,
                                        const Sheet& sheet) {
  IoInstructionOperands operands;
  operands.buffer = load.Input(IO_INPUT_BUFFER);
  // The counter has no value before the loop, so its start value takes its place. With a start of
  // 0 and an offset of 16, the address is 16.
  operands.x = CreateAddressCalculation(loop, loop->Input(kLoopCounter), 1,
                                        key.x.offset);
  operands.y = CreateAddressCalculation(loop, key.y.base, 1, key.y.offset);
  operands.z = CreateAddressCalculation(loop, key.index.base, key.index.scale,
                                        key.index.offset);
  operands.skip_x = load.Input(IO_INPUT_SKIP_X);
  operands.skip_y = load.Input(IO_INPUT_SKIP_Y);
  operands.width = load.Input(IO_INPUT_WIDTH);
  operands.height = load.Input(IO_INPUT_HEIGHT);
  operands.shift_x = load.Input(IO_INPUT_SHIFT_X);
  operands.shift_y = load.Input(IO_INPUT_SHIFT_Y);
  operands.output_type = sheet.front()->RegisterType();
  operands.output_count = static_cast<int32_t>(sheet.size());
  const StalledIo first =
      MakeIoInstruction(loop, OPCODE_ldsheet, load.modifiers(), operands);
  CopyDependencyInputs(loop, first.io, /*filter=*/false);
  return {first.stall->Outputs().begin(),
          first.stall->Outputs().begin() + first.stall->GetNumDataOutputs()};
}

}  // namespace

void SheetReuse::Translate() {
  SheetRepository sheets(program_, processor_);
  sheets.Rebuild(settings_.reuses_stores);
  size_t kept = 0;
  for (const auto& [key, sheet] : sheets.loaded_sheets()) {
    // A sheet that doesn't fit is passed over without ending the search: with 14 registers kept,
    // one of four is too large, but one of two still fits.
    if (!CanKeep(key, sheet) || kept + sheet.size() > kMaxKeptRegisters) {
      continue;
    }
    SheetKey next_key = key;
    // In the next round, this sheet lies one step further left. With a step of 16, the sheet at
    // sx+16 becomes the one at sx, so the load at sx can go.
    next_key.x.offset -= key.block->ReadConstantInput(kLoopStep);
    const Sheet* const next = sheets.FindSheet(next_key);
    if (next == nullptr || !CanReplace(next_key, *next, sheet)) continue;
    Keep(sheet, next_key, *next);
    kept += sheet.size();
  }
}

bool SheetReuse::CanKeep(const SheetKey& key, const Sheet& sheet) const {
  if (!WalksAlongRow(key.block) || sheet.empty() || sheet.front()->IsScalar() ||
      key.x.base != key.block->Output(kLoopCounter)) {
    return false;
  }
  // What the program writes, too, could be out of date in the next round.
  return FindLoad(sheet) == nullptr ||
         program_->GetBuffer(key.buffer).type == IO_INPUT;
}

bool SheetReuse::CanReplace(const SheetKey& key, const Sheet& sheet,
                            const Sheet& by) const {
  // The first round's load needs these addresses before the loop. A base that stays the same but
  // is computed inside the loop won't do.
  const auto is_known_before_loop = [&key](const Operand* base) {
    return base == nullptr ||
           (!IsLoopDependent(key.block, base) &&
            (base->producer() == nullptr ||
             !IsSurroundingOrSameBlock(key.block, GetProducerBlock(base))));
  };
  const auto has_constant_window = [](const Instruction& load) {
    return std::all_of(
        std::begin(kWindow), std::end(kWindow),
        [&load](int input) { return load.HasConstantInput(input); });
  };
  if (sheet.size() != by.size()) return false;
  const Instruction* const load = FindLoad(sheet);
  const Instruction* const source = FindLoad(by);
  return load != nullptr && has_constant_window(*load) &&
         (source == nullptr || has_constant_window(*source)) &&
         is_known_before_loop(key.y.base) &&
         is_known_before_loop(key.index.base);
}

void SheetReuse::Keep(const Sheet& sheet, const SheetKey& replaced_key,
                      const Sheet& replaced) const {
  Instruction* const replaced_load = FindLoad(replaced);
  Instruction* const replaced_stall = replaced.front()->producer();
  Instruction* const loop = replaced_stall->block_head();
  Instruction* const end = GetBlockHandleTarget(loop);
  const RegisterType type = replaced.front()->RegisterType();
  const std::vector<Operand*> first_sheet =
      LoadForFirstRound(loop, replaced_key, *replaced_load, replaced);

  // Both transfers may shift what they bring.
  int64_t x = replaced_load->ReadConstantInputOr(IO_INPUT_SHIFT_X, 0);
  int64_t y = replaced_load->ReadConstantInputOr(IO_INPUT_SHIFT_Y, 0);
  Instruction* const load = FindLoad(sheet);
  if (load != nullptr) {
    WidenWindow(load, *replaced_load);
    // Only the difference is left to shift: if the old load shifts by 2 and this one by 1, the
    // kept sheet moves by 1 more. A sheet without a load needs the whole shift.
    x -= load->ReadConstantInputOr(IO_INPUT_SHIFT_X, 0);
    y -= load->ReadConstantInputOr(IO_INPUT_SHIFT_Y, 0);
  }

  for (size_t i = 0; i < sheet.size(); ++i) {
    Operand* value = sheet[i];
    // A shift reads what lies in the halo, so a register without one is copied first.
    if (!value->HasHalo()) value = EmitMove(end, value, CreateShiftOperand());
    Instruction* const shift =
        Emitter(end, replaced_load->modifiers())
            .EmitInto(CreateOperand(type), OPCODE_shift, {value, x, y});

    // The rounds read top, which comes from the first sheet when the loop is entered and from the
    // shift after that.
    Operand* const top = CreateOperand(type);
    AddBlockImportExport(loop, first_sheet[i], top);
    AddBlockImportExport(end, shift->Output(0), CreateOperand(type));
    // The readers are listed after this, as top gets them only here. They can include a shift that
    // an earlier call made from the replaced sheet, which lets sheets pass along a row of three.
    ReplaceAllUses(replaced[i], top);
    // The new value may come into the same place.
    const std::vector<Instruction*> readers(top->consumers().begin(),
                                            top->consumers().end());
    for (Instruction* reader : readers) AddGenericDependency(reader, shift);
    if (settings_.chains_shifts && load == nullptr) {
      ChainShifts(processor_, sheet[i]);
    }
  }
  // The stall reads the load's output, so it goes first. Both had to stay until now, as the shifts
  // above use the load's modifiers.
  for (Instruction* transfer : {replaced_stall, replaced_load}) {
    RemoveDependencyOutputs(transfer);
    RemoveInstruction(transfer);
  }
}

}  // namespace korvane::translation
