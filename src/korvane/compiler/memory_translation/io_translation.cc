/*
 * Replaces a program's pixel inputs and outputs with loads and stores of whole sheets, plus the
 * shifts that bring each pixel to its lane. Translate gathers the accesses, notes which components
 * lanes may choose, and then handles the accesses in program order. IdOf turns an access into a
 * key; inputs with equal keys share the sheets cached in sheets_ and loaded_, and an output drops
 * what is cached for its buffer before it stores. Line buffer stores are remembered in stored_, so
 * that outputs of different phases end up in one store.
 */
#include "korvane/compiler/memory_translation/io_translation.h"

#include <algorithm>
#include <iterator>
#include <tuple>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

// The repository does not serve more.
constexpr int64_t kMaxRepositoryPhases = 15;

// Offsets select sheets and phases while translating, so a coordinate without a constant offset
// stops the translation here.
int64_t ReadOffset(const Instruction& access, int coordinate) {
  const int input = coordinate + GRID_OFFSET;
  CHECK(access.HasConstantInput(input))
      << "A place that other positions write, too, or that nobody knows before "
         "the program runs, in "
      << access << ". In a loop from 0 to 2, [x*2+st0] would do";
  return access.ReadConstantInput(input);
}

// Counts the elements that each position has. With scales of 2 and 2 there are 4, and phases run
// from 0 to 3.
int64_t CountPhases(const ProgramBuffer& buffer) {
  return buffer.x.scale * buffer.y.scale;
}

Instruction* InsertMemoryMove(Instruction* before, Operand* value,
                              Operand* destination) {
  return Emitter(before).EmitInto(destination, OPCODE_mmov, {value});
}

// A value that stays where its readers expect it.
bool NeedsOwnRegister(const Operand& output) {
  // One such reader is enough, because all readers share the register.
  return std::any_of(output.consumers().begin(), output.consumers().end(),
                     [](const Instruction* consumer) {
                       return IsBlockBoundary(consumer) ||
                              (consumer->Meta() & META_SHIFT_NETWORK) != 0;
                     });
}

bool HasDependency(const std::vector<Operand*>& operands) {
  return std::any_of(operands.begin(), operands.end(),
                     [](const Operand* operand) { return !operand->IsData(); });
}

// The first position of a cell along an axis, when the program stands on its
// last one.
Operand* StartOfCell(Instruction* output, int32_t axis, int32_t lanes,
                     Operand* position) {
  using common::software::LoopBound;
  Program* const program = output->program();
  const auto bound = [&](LoopBound which) {
    return program->GetSymbolOperand(common::software::MakeLoopBoundSymbolName(
        program->name(), which, axis));
  };
  // The cell spans lanes * divisor positions but ends with the loop. With 16 lanes, a divisor of
  // 2, an end of 100 and a step of 8, size is 32 and distance 24, so position 24 gives 0. With an
  // end of 20, size is 20 and distance 12.
  const int divisor = (axis == 0 ? GRID_INPUT_X : GRID_INPUT_Y) + GRID_DIVISOR;
  const Emitter s16(output, InstructionModifiers::Signed16());
  Operand* const size = Emitter(output, InstructionModifiers::Unsigned16())(
      OPCODE_min,
      {lanes * output->ReadConstantInput(divisor), bound(LoopBound::kEnd)});
  Operand* const distance = s16(OPCODE_sub, {size, bound(LoopBound::kStep)});
  return s16(OPCODE_sub, {position, distance});
}

}  // namespace

bool InputOutputTranslation::SheetOrder::operator()(const SheetId& a,
                                                    const SheetId& b) const {
  // All fields of an id take part, or accesses that need different sheets would share one. Buffers
  // compare by name, so two buffers in these maps must not have the same name. An id without a
  // block counts as block -1.
  const auto key = [](const SheetId& id) {
    return std::make_tuple(id.buffer->name, id.has_lane_channel, id.phase, id.x,
                           id.y, id.block == nullptr ? -1 : id.block->id(),
                           id.channel);
  };
  return key(a) < key(b);
}

void InputOutputTranslation::Translate() {
  if (options_.UseSheetRepository()) {
    repository_ = std::make_unique<SheetRepository>(program_, processor_);
  }
  if (options_.use_line_buffer_io) program_->SetOption(kOptionUseLineBufferIo);
  // Translating inserts instructions, so the accesses are collected before anything changes.
  std::vector<Instruction*> accesses;
  for (Instruction* instruction : program_->instructions()) {
    if (instruction->Opcode() == OPCODE_input ||
        instruction->Opcode() == OPCODE_output) {
      accesses.push_back(instruction);
    }
  }
  // The choices must be complete before the first translation: a stack of sheets is loaded once
  // and has to hold the components of later accesses too, and lane addresses count from its
  // smallest component.
  for (const Instruction* access : accesses) {
    if (!access->Input(GRID_INPUT_Z)->IsScalar()) AddChoice(*access);
  }
  for (Instruction* access : accesses) {
    if (access->Opcode() == OPCODE_input) {
      TranslateInput(access);
    } else {
      TranslateOutput(access);
    }
  }
  // Until here the accesses mark the places where their replacements are inserted.
  for (Instruction* access : accesses) RemoveInstruction(access);
  program_->RenumberInstructions();
}

// Where one register says a component, the image may have many more.
void InputOutputTranslation::AddChoice(const Instruction& access) {
  const ProgramBuffer& buffer = GetIoBufferRecord(&access);
  // The inferred bounds are cut to the components that the buffer has, then united over its
  // accesses. For a buffer with components 0 to 3, accesses with 0 to 2 and 1 to 5 give 0 to 2 and
  // 1 to 3, together 0 to 3.
  const Bounds components =
      InferBoundsOf(program_, access.Input(GRID_INPUT_Z))
          .Intersect(Bounds(static_cast<double>(buffer.min_z),
                            static_cast<double>(buffer.max_z)));
  const auto [choice, is_new] = choices_.emplace(&buffer, components);
  if (!is_new) choice->second = choice->second.Union(components);
}

// --- Which sheet

InputOutputTranslation::SheetId InputOutputTranslation::IdOf(
    Instruction* access) const {
  const ProgramBuffer& buffer = GetIoBufferRecord(access);
  Operand* const channel = access->Input(GRID_INPUT_Z);
  // The block belongs to the id, so a sheet that one block loaded isn't reused in another. The
  // distances stay 0 unless SetDistance finds that the offsets are too far apart.
  SheetId id = {&buffer,
                DecomposeScaledOffsetOperand(channel),
                !channel->IsScalar(),
                /*phase=*/0,
                /*x=*/0,
                /*y=*/0,
                access->block_head()};
  // Offsets count from the buffer's smallest one. With scales of 2 and 2, dx = 3 and dy = 1 give
  // phase 1 * 2 + 1 = 3.
  const int64_t dx = ReadOffset(*access, GRID_INPUT_X) - buffer.x.min_offset;
  const int64_t dy = ReadOffset(*access, GRID_INPUT_Y) - buffer.y.min_offset;
  id.phase =
      base::remainder_round_minus_inf(dy, buffer.y.scale) * buffer.x.scale +
      base::remainder_round_minus_inf(dx, buffer.x.scale);
  SetDistance(*access, &id);
  return id;
}

// Sheets whose offsets exceed the halo are loaded at several places.
void InputOutputTranslation::SetDistance(const Instruction& access,
                                         SheetId* id) const {
  const ProgramBuffer& buffer = *id->buffer;
  // The distance in positions between the outermost offsets: -3 to 5 with a scale of 2 gives 4.
  const auto span = [](const BufferAxis& axis) {
    return base::FloorOfRatio(axis.max_offset - axis.min_offset, axis.scale);
  };
  // One sheet with its halo reaches all offsets, so all accesses keep distance 0 and can share it.
  // Both axes must fit; otherwise both distances are computed.
  if (span(buffer.x) <= processor_.halo_width &&
      span(buffer.y) <= processor_.halo_height) {
    return;
  }
  CHECK(options_.use_halo_emulation)
      << "Too far apart from others of " << buffer.name
      << " without use_halo_emulation: " << access;
  const Operand* const data = access.Opcode() == OPCODE_input
                                  ? access.Output(0)
                                  : access.Input(GRID_INPUT_VALUE);
  const auto distance = [&](int coordinate, const BufferAxis& axis,
                            int32_t halo) {
    const int64_t offset = ReadOffset(access, coordinate) - axis.min_offset;
    const int64_t index = base::FloorOfRatio(offset, axis.scale);
    // Values with a halo of their own aren't rounded and keep their exact index.
    if (data->HasHalo()) return static_cast<int32_t>(index);
    // Two sheets beside each other must have all of it. What the program has
    // written itself lies in sheets that begin where it writes.
    const base::Range& writes = axis.write_offsets;
    const int64_t phase = writes.IsEmpty() ? 0 : writes.start - axis.min_offset;
    // With a halo of 4 and no writes, sheets begin at 0, 4, 8 and so on, and index 6 uses the one
    // at 4. If writes start 1 after the smallest offset, sheets begin at 1, 5, 9, and index 6 uses
    // the one at 5.
    int64_t rounded = base::RoundDownToCongruent(
        index, halo,
        static_cast<int32_t>(base::remainder_round_minus_inf(phase, halo)));
    // The sheet before it has the pixel in its halo.
    if (index == rounded && rounded > 0 && axis.divisor == 1 &&
        offset > (axis.max_offset + 1 - axis.min_offset) / 2) {
      rounded -= halo;
    }
    return static_cast<int32_t>(rounded);
  };
  id->x = distance(GRID_INPUT_X, buffer.x, processor_.halo_width);
  id->y = distance(GRID_INPUT_Y, buffer.y, processor_.halo_height);
}

// In the lanes' memory, or among the sheets that lanes choose from.
Operand* InputOutputTranslation::LaneAddress(Instruction* access,
                                             const SheetId& id) const {
  const ProgramBuffer& buffer = *id.buffer;
  const int64_t phases = CountPhases(buffer);
  // An address is component * phases + start + phase. In a stack from line buffers the smallest
  // chosen component comes first: with 4 phases and a smallest component of 2, phase 1 of
  // component 3 is at 12 - 8 + 1 = 5. In the lanes' memory, the buffer's address belongs to
  // component min_z.
  const int64_t start =
      options_.use_line_buffer_io
          ? -phases * static_cast<int64_t>(choices_.at(&buffer).min)
          : buffer.address - phases * buffer.min_z;
  Operand* const component = CreateAddressCalculation(
      access, id.channel.base, id.channel.scale, id.channel.offset);
  return CreateAddressCalculation(access, component, phases, start + id.phase);
}

Operand* InputOutputTranslation::PositionAt(const Instruction* access,
                                            int32_t axis) const {
  // A definition of the position that holds at the access goes before the program's own position
  // operand.
  Operand* const position =
      FindScalarPositionDefinition(*program_, axis, access);
  return position == nullptr ? program_->GetScalarPositionOperand(axis)
                             : position;
}

ShiftLimits InputOutputTranslation::GetShiftLimits() const {
  return {processor_.max_shift_x, processor_.max_shift_y};
}

// --- Inputs

void InputOutputTranslation::TranslateInput(Instruction* input) {
  CHECK_EQ(1, input->GetNumDataOutputs()) << *input;
  const SheetId id = IdOf(input);
  const ProgramBuffer::ElementPlace place = id.buffer->ElementAddress(
      ReadOffset(*input, GRID_INPUT_X), ReadOffset(*input, GRID_INPUT_Y), 0);
  Operand* value;
  // A component that lanes choose needs an address for each lane, so its load is made anew for
  // each access and isn't put into sheets_.
  if (id.has_lane_channel) {
    value = LoadSheetStack(input, id, place.block_x, place.block_y)
                .ShiftTo(place.block_x, place.block_y, input);
  } else {
    value = GetSheet(input, id).ShiftTo(place.block_x, place.block_y, input);
  }
  Operand* const output = input->Output(0);
  // Others may have read the sheet with another sign.
  const bool has_other_sign =
      value->producer() != nullptr &&
      value->producer()->is_signed() != input->is_signed();
  // The output must keep its register, so it is taken from the input and a move becomes its
  // producer. The move is also needed when the shared sheet has another sign, because changing the
  // load would change it for its other readers.
  if (NeedsOwnRegister(*output) || has_other_sign) {
    program_->Keep(input->RemoveOutputAt(0));
    EmitMove(input, value, output);
    if (has_other_sign) output->producer()->set_modifiers(input->modifiers());
  } else {
    // Others may have read the sheet for a place in memory.
    if (IsInMemory(value) && !IsInMemory(output)) {
      value = InsertMemoryMove(input, value, CreateShiftOperand())->Output(0);
    }
    // Without a move, readers of the output use the shared value directly.
    ReplaceAllUses(output, value);
  }
}

// Each lane reads a component of its own. The address must be where the pixel
// comes from.
ShiftedSheets InputOutputTranslation::LoadSheetStack(Instruction* input,
                                                     const SheetId& id,
                                                     int64_t x, int64_t y) {
  // The address is computed in the lane that wants the pixel and then shifted to the lane that
  // holds it. For x = 1 and a sheet at 0, it travels from 1 to 0; the loaded value then counts as
  // lying at 0, and TranslateInput shifts it back to 1.
  Operand* const own_address =
      InsertMemoryMove(input, LaneAddress(input, id), CreateShiftOperand())
          ->Output(0);
  Operand* const address = ShiftedSheets(GetShiftLimits(), x, y, own_address)
                               .ShiftTo(id.x, id.y, input);
  Instruction* load;
  const int32_t lanes = processor_.lane_group_size();
  if (options_.use_line_buffer_io) {
    // All lane-chosen accesses at one distance in one block share the stack, whatever their
    // channel and phase. has_lane_channel stays set, which keeps the entry apart from that of a
    // single component.
    SheetId stack = id;
    stack.channel = {};
    stack.phase = 0;
    const auto [entry, is_new] = loaded_.emplace(stack, LoadedSheet());
    LoadedSheet& sheets = entry->second;
    const Bounds& choice = choices_.at(id.buffer);
    // Only a new entry is filled, component by component with all phases of each, in the order
    // that LaneAddress counts on. Components 0 to 2 with 4 phases give 12 sheets.
    for (double z = choice.min; is_new && z <= choice.max; ++z) {
      SheetId component = stack;
      component.channel.offset = static_cast<int64_t>(z);
      const LoadedSheet sheet = LoadSheet(input, component);
      sheets.phases.insert(sheets.phases.end(), sheet.phases.begin(),
                           sheet.phases.end());
      sheets.stalls.push_back(sheet.stalls.front());
    }
    std::vector<Operand*> vector = {
        CreateConstantOperand(OPERAND_CONSTANT_InternalConstant, 1)};
    vector.insert(vector.end(), sheets.phases.begin(), sheets.phases.end());
    load = MakeLaneMaskedChain(lanes, input, OPCODE_vldpm, address, vector);
    // Stacks that are found again need this too, since this access may have dependencies of its
    // own.
    WaitForStalls(input, sheets.stalls);
  } else {
    load = MakeLaneMaskedChain(lanes, input, OPCODE_ldpm, address, {});
  }
  load->AddOutput(CreateShiftOperand());
  program_->InsertInstruction(input, load);
  return {GetShiftLimits(), id.x, id.y, load->Output(0)};
}

// Finds or makes the unshifted sheet for an id. The reference points into sheets_, so the shifts
// that one access makes are there for the next, until ForgetSheets erases the entry.
ShiftedSheets& InputOutputTranslation::GetSheet(Instruction* input,
                                                const SheetId& id) {
  auto sheet = sheets_.find(id);
  if (!options_.use_line_buffer_io) {
    if (sheet != sheets_.end()) return sheet->second;
    Operand* const address = LaneAddress(input, id);
    Instruction* const load =
        Emitter(input).EmitInto(CreateShiftOperand(), OPCODE_ldp, {address});
    MoveDependencyInputs(input, load);
    MoveDependencyOutputs(input, load);
    return sheets_
        .emplace(id,
                 ShiftedSheets(GetShiftLimits(), id.x, id.y, load->Output(0)))
        .first->second;
  }

  // This comes before the test for a known sheet, because the stalls are needed below in either
  // case.
  const LoadedSheet& loaded = LoadFromLineBuffer(input, id);
  if (sheet == sheets_.end()) {
    Operand* value = loaded.phases.at(static_cast<size_t>(id.phase));
    // Values that aren't wanted in a sheet register are copied to a shift register. The copy is
    // what sheets_ keeps, so later accesses with this id don't copy again.
    if (input->Output(0)->RegisterType() != OPERAND_REGISTER_Sheet &&
        value->RegisterType() != OPERAND_REGISTER_Shift) {
      value = InsertMemoryMove(input, value, CreateShiftOperand())->Output(0);
    }
    sheet =
        sheets_.emplace(id, ShiftedSheets(GetShiftLimits(), id.x, id.y, value))
            .first;
  }
  WaitForStalls(input, loaded.stalls);
  return sheet->second;
}

const InputOutputTranslation::LoadedSheet&
InputOutputTranslation::LoadFromLineBuffer(Instruction* input,
                                           const SheetId& id) {
  // One load brings all phases, so the entry is kept under phase 0. If phase 3 is read first,
  // phase 0 finds the same load later.
  SheetId all_phases = id;
  all_phases.phase = 0;
  const auto [entry, is_new] = loaded_.emplace(all_phases, LoadedSheet());
  if (!is_new) return entry->second;
  // Buffers that the repository can't serve get a load of their own: scales of 3 and 5 give 15
  // phases and may use it, 4 and 4 give 16 and may not.
  if (repository_ == nullptr || id.buffer->is_indexed_dynamically ||
      CountPhases(*id.buffer) > kMaxRepositoryPhases) {
    return entry->second = LoadSheet(input, id);
  }
  const SheetKey key = {program_->BufferIndex(id.buffer),
                        {PositionAt(input, 0), id.x},
                        {PositionAt(input, 1), id.y},
                        id.channel,
                        id.block};
  const Sheet& sheet = repository_->GetSheet(input, key);
  return entry->second = {sheet, CollectSheetStalls(sheet)};
}

InputOutputTranslation::LoadedSheet InputOutputTranslation::LoadSheet(
    Instruction* input, const SheetId& id) {
  const ProgramBuffer& buffer = *id.buffer;
  const TraversalMethod& traversal = program_->traversal_method();
  const auto size = [](const BufferAxis& axis, int32_t lanes, int32_t step,
                       int32_t halo) {
    // With 16 lanes, a step of 8 and a halo of 4, a reach of 0 loads 8 positions, a reach of 2
    // loads 8 + 4 = 12, and a reach of 6 loads 16 + 4 = 20.
    const int64_t reach =
        base::FloorOfRatio(axis.max_offset - axis.min_offset, axis.scale);
    // Lanes that a small step doesn't need hand on what comes from further
    // away.
    return CreateNumber((reach > halo ? lanes : std::min(lanes, step)) +
                        (reach > 0 ? halo : 0));
  };
  IoInstructionOperands operands;
  operands.buffer = input->Input(GRID_INPUT_BUFFER);
  operands.x = CreateAddressCalculation(input, PositionAt(input, 0), 1, id.x);
  operands.y = CreateAddressCalculation(input, PositionAt(input, 1), 1, id.y);
  operands.z = CreateAddressCalculation(input, id.channel.base,
                                        id.channel.scale, id.channel.offset);
  operands.width = size(buffer.x, processor_.simd_width, traversal.block_width,
                        processor_.halo_width);
  operands.height = size(buffer.y, processor_.simd_height,
                         traversal.block_height, processor_.halo_height);
  operands.output_type = OPERAND_REGISTER_Sheet;
  operands.output_count = static_cast<int32_t>(CountPhases(buffer));
  const StalledIo load =
      MakeIoInstruction(input, OPCODE_ldsheet, input->modifiers(), operands);
  // The component may have been computed outside of this block.
  if (id.channel.base != nullptr && program_->has_block_gates()) {
    ImportForAllConsumers(id.channel.base);
  }
  // The outputs are those of the stall, not of the load, so that whoever reads them comes after
  // the wait.
  return {load.stall->Outputs(), {load.stall}};
}

// What the access waits for, its loads do now, and who waits for it waits for
// them. Loads of earlier accesses have what they wait for.
void InputOutputTranslation::WaitForStalls(
    Instruction* access, const std::vector<Instruction*>& stalls) {
  std::vector<Instruction*> transfers;
  for (Instruction* stall : stalls) {
    // Only loads whose stalls are new here take over the access's inputs. The stall's first input
    // leads back to its load.
    if (known_stalls_.insert(stall).second) {
      transfers.push_back(ProducerOfFirstInput(stall));
    }
  }
  if (transfers.size() == 1) {
    // Several loads wait through one common memdep instead of each taking the dependencies. It
    // stands before the first load, so the stalls must come in program order.
    MoveDependencyInputs(access, transfers.front());
  } else if (!transfers.empty() && HasDependency(access->Inputs())) {
    Instruction* const before = InsertMemdep(transfers.front());
    MoveDependencyInputs(access, before);
    for (Instruction* transfer : transfers) {
      AddGenericDependency(before, transfer);
    }
  }
  // This looks at all stalls, old ones included, because whoever waits for the access needs each
  // of its sheets.
  if (stalls.size() == 1) {
    MoveDependencyOutputs(access, stalls.front());
  } else if (!stalls.empty() && HasDependency(access->Outputs())) {
    Instruction* const after = InsertMemdep(access);
    MoveDependencyOutputs(access, after);
    for (Instruction* stall : stalls) AddGenericDependency(stall, after);
  }
  for (Instruction* transfer : transfers) RebuildIoDependencies(transfer);
}

// --- Outputs

void InputOutputTranslation::TranslateOutput(Instruction* output) {
  const SheetId id = IdOf(output);
  // The cached sheets go before the store is made, so that inputs after this output load again.
  ForgetSheets(*id.buffer);
  if (options_.use_line_buffer_io) {
    StoreToLineBuffer(output, id);
  } else {
    StoreInLane(output, id);
  }
}

void InputOutputTranslation::ForgetSheets(const ProgramBuffer& buffer) {
  const auto forget = [&buffer](auto* sheets) {
    for (auto sheet = sheets->begin(); sheet != sheets->end();) {
      // Erasing returns the next entry, which keeps the loop valid. stored_ isn't touched, since
      // later outputs still add phases to its stores.
      sheet = sheet->first.buffer == &buffer ? sheets->erase(sheet)
                                             : std::next(sheet);
    }
  };
  forget(&sheets_);
  forget(&loaded_);
  if (repository_ != nullptr) {
    repository_->Forget(program_->BufferIndex(&buffer));
  }
}

void InputOutputTranslation::StoreInLane(Instruction* output,
                                         const SheetId& id) {
  Operand* const address = LaneAddress(output, id);
  const int32_t lanes = processor_.lane_group_size();
  // The mask has one bit for each lane: 16 lanes give 65535. From 32 lanes on, -1 sets all bits.
  Instruction* const store =
      Emitter(output).EmitInto(nullptr, OPCODE_stpm,
                               {lanes >= 32 ? -1 : (int64_t{1} << lanes) - 1,
                                address, output->Input(GRID_INPUT_VALUE)});
  MoveDependencyInputs(output, store);
  MoveDependencyOutputs(output, store);
}

void InputOutputTranslation::StoreToLineBuffer(Instruction* output,
                                               const SheetId& id) {
  Operand* value = output->Input(GRID_INPUT_VALUE);
  Instruction* first = nullptr;
  // The store takes its values from sheet or spill registers, so others are copied first. That
  // copy is then the first new instruction and gets the output's dependencies below.
  if (value->RegisterType() != OPERAND_REGISTER_Sheet &&
      value->RegisterType() != OPERAND_REGISTER_Spill) {
    first = InsertMemoryMove(output, value, CreateSpillOperand());
    value = first->Output(0);
  }
  // Phase and distance are left out, so outputs to one component of a buffer in one block meet at
  // one entry.
  SheetId all_phases = id;
  all_phases.phase = all_phases.x = all_phases.y = 0;
  const std::vector<int32_t> awaited = FindDependencies(*output);
  const auto [entry, is_new] = stored_.emplace(all_phases, StoredSheet());
  StoredSheet& store = entry->second;
  if (is_new) {
    store = CreateStore(output, *id.buffer);
  } else if (store.awaited == awaited) {
    // It needs all phases.
    program_->MoveInstructionBefore(output, store.transfer);
    program_->MoveInstructionBefore(output, store.stall);
  } else {
    // The buffer may be read in between.
    const StoredSheet earlier = store;
    store = CreateStore(output, *id.buffer);
    // The new store writes all phases, so it repeats the values of the earlier one; otherwise its
    // zeros would replace them.
    for (int64_t i = 0; i < CountPhases(*id.buffer); ++i) {
      const int input = static_cast<int>(i);
      Operand* const stored = earlier.transfer->Input(IO_INPUT_EXTRA + input);
      SetInput(store.transfer, IO_INPUT_EXTRA + input, stored);
      SetInput(store.stall, 1 + input, stored);
    }
  }
  store.awaited = awaited;
  const int phase = static_cast<int>(id.phase);
  // The transfer has its phases from IO_INPUT_EXTRA on, the stall after its first input. Phase 2
  // is thus input IO_INPUT_EXTRA + 2 of one and 3 of the other, and both must name the same value.
  SetInput(store.transfer, IO_INPUT_EXTRA + phase, value);
  SetInput(store.stall, 1 + phase, value);
  if (options_.forward_sheets) repository_->AddStoredSheet(store.transfer);
  MoveDependencyInputs(output, first != nullptr ? first : store.transfer);
  MoveDependencyOutputs(output, store.stall);
}

InputOutputTranslation::StoredSheet InputOutputTranslation::CreateStore(
    Instruction* output, const ProgramBuffer& buffer) {
  const TraversalMethod& traversal = program_->traversal_method();
  const auto position = [&](int32_t axis, const BufferAxis& elements,
                            int32_t lanes) {
    const base::Range& writes = elements.write_offsets;
    int64_t distance = 0;
    // Sheets are placed by their distance from the smallest offset, as in IdOf. Writes from 0 with
    // a smallest offset of -4 and a scale of 2 begin 2 positions on.
    if (!writes.IsEmpty()) {
      distance =
          base::ExactRatio(writes.start - elements.min_offset, elements.scale);
    }
    // Elements that several sheets share may begin anywhere in one.
    if (elements.divisor > lanes) {
      distance += base::remainder_round_minus_inf(
          ReadOffset(*output, axis == 0 ? GRID_INPUT_X : GRID_INPUT_Y),
          elements.divisor);
    }
    Operand* const start =
        CreateAddressCalculation(output, PositionAt(output, axis), 1, distance);
    return output->HasModifier(INSTRUCTION_MODIFIER_raw)
               ? StartOfCell(output, axis, lanes, start)
               : start;
  };
  IoInstructionOperands operands;
  operands.buffer = output->Input(GRID_INPUT_BUFFER);
  operands.x = position(0, buffer.x, processor_.simd_width);
  operands.y = position(1, buffer.y, processor_.simd_height);
  operands.z = output->Input(GRID_INPUT_Z);
  operands.width = CreateNumber(traversal.block_width);
  operands.height = CreateNumber(traversal.block_height);
  // For elements that nobody writes.
  for (int64_t i = 0; i < CountPhases(buffer); ++i) {
    operands.extra_inputs.push_back(
        InsertMemoryMove(output, CreateNumber(0), CreateSpillOperand())
            ->Output(0));
  }
  // One store has one place for all lanes, so neither its position nor its component may differ
  // between them.
  for (const Operand* operand : {operands.x, operands.y, operands.z}) {
    CHECK(operand->IsScalar()) << *output;
  }
  const auto [io, stall] =
      MakeIoInstruction(output, OPCODE_stsheet, output->modifiers(), operands);
  // The dependencies are left empty here; StoreToLineBuffer enters them.
  return {io, stall, {}};
}

}  // namespace korvane::translation
