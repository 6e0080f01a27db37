/*
 * Turns sheet transfers into startio instructions and the moves that fill the registers of their
 * sheet generators. Lower starts from the constant bits of the registers, collects in
 * GeneratorWords what is added at run time, such as buffer symbols, phases and sizes, and gives
 * coordinates and words to the startio. Translate then makes the moves wait for earlier stalls of
 * the same generator. PatchStartioTargets comes later, when data operands have their final
 * numbers: it follows the startio back to its moves and fills in the target word that Lower left
 * open.
 */
#include "korvane/compiler/machine_specific/lower_sheet_accesses.h"

#include <algorithm>
#include <map>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/machine_specific/lower_division.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/program_properties.h"
#include "korvane/compiler/representation/sheet_generator_registers.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/sheet_generator_setup.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/hardware/processor_features.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// Word w of generator g is register 16 * g + w. Word 5 of generator 2 is register 37, and 37 / 16
// leads back to generator 2.
constexpr int64_t kRegistersPerGenerator = 16;
// Words that are completed when the program runs or later.
constexpr int kLineBufferWord = 0;
// In the words for phase, lanes and size, the part for y begins 8 bits above the part for x, hence
// the shifts by 8 * axis.
constexpr int kPhaseWord = 2;
constexpr int kModeWord = 3;
constexpr int kLanesWord = 4;
constexpr int kTargetWord = 5;
constexpr int kSizeWord = 6;
// The first of up to five words in a row: the span, then the least and greatest x, then the least
// and greatest y.
constexpr int kSpanWord = 10;

// What a startio reads before the words.
constexpr int kFirstWordInput = 7;

// These have no rectangle, and Lower leaves them no target to patch.
bool MovesPointersOnly(const Instruction& transfer) {
  return transfer.Opcode() == OPCODE_consume ||
         transfer.Opcode() == OPCODE_commit;
}

bool IsVector(const Instruction& transfer) {
  return transfer.Opcode() == OPCODE_ldvec || transfer.Opcode() == OPCODE_stvec;
}

// --- The registers of one transfer

class GeneratorWords {
 public:
  GeneratorWords(const SheetGeneratorRegisters& registers,
                 Instruction* transfer)
      : transfer_(transfer) {
    for (int32_t i = 0; i < registers.NumWords(); ++i) {
      words_.push_back({registers.EncodeWord(i)});
    }
  }

  // The bits of the value must be free.
  void Add(int word, Operand* value, int shift = 0) {
    const Emitter s16(transfer_, InstructionModifiers::Signed16());
    // A phase of 3 along y, shifted by 8, adds 768 to its word.
    if (shift != 0) value = s16(OPCODE_shl, {value, shift});
    Operand*& added = words_.at(word).added;
    added = added == nullptr ? value : s16(OPCODE_add, {added, value});
  }
  // ValueOf asks for this first and then ignores what was added, so a word should get either a
  // placeholder or run-time parts, not both.
  void MakePatchable(int word) { words_.at(word).is_patchable = true; }

  // Returns the registers.
  std::vector<Operand*> Write(int64_t generator) const {
    // Emits one mov per word, before the transfer. The registers come back in the order of the
    // words, and both the inputs of the startio and PatchStartioTargets count on that.
    const Emitter u16(transfer_, InstructionModifiers::Unsigned16());
    std::vector<Operand*> registers;
    for (const Word& word : words_) {
      Operand* const place =
          CreateSheetGeneratorOperand(kRegistersPerGenerator * generator +
                                      static_cast<int64_t>(registers.size()));
      u16.EmitInto(place, OPCODE_mov, {ValueOf(word)});
      registers.push_back(place);
    }
    return registers;
  }

 private:
  struct Word {
    int64_t bits;
    Operand* added = nullptr;
    bool is_patchable = false;
  };

  Operand* ValueOf(const Word& word) const {
    // The placeholder carries the constant bits, so that the patch can decode them and change the
    // target alone.
    if (word.is_patchable) return new PatchOperand(word.bits);
    if (word.added == nullptr) {
      return CreateNumber(word.bits);
    }
    // Without constant bits there is nothing to add, which saves an instruction.
    if (word.bits == 0) return word.added;
    return Emitter(transfer_, InstructionModifiers::Signed16())(
        OPCODE_add, {word.bits, word.added});
  }

  Instruction* const transfer_;
  std::vector<Word> words_;
};

// --- The line buffer

// The symbol for a part of the buffer's address; if a sel chooses the buffer at
// run time, it chooses the symbol, too.
Operand* FindBufferSymbol(Instruction* transfer, Operand* buffer,
                          const char* key) {
  Program* const program = transfer->program();
  // A constant buffer ends the recursion. For a sel, both choices are looked up in turn, so a
  // choice may itself come from another sel.
  if (buffer->IsConstant()) {
    return program->GetSymbolOperand(common::software::MakeLineBufferSymbolName(
        program->name(),
        program->GetBuffer(buffer->Read(program->ConstantContext())).name,
        key));
  }
  const Instruction* const choice = CHECK_NOTNULL(buffer->producer());
  CHECK_EQ(choice->Opcode(), OPCODE_sel) << *choice;
  const Emitter emit(transfer, InstructionModifiers::Unsigned16());
  Operand* const symbol = emit.Into(
      OPERAND_REGISTER_ScalarTemp, OPCODE_sel,
      {choice->Input(0), FindBufferSymbol(transfer, choice->Input(1), key),
       FindBufferSymbol(transfer, choice->Input(2), key)});
  // The new sel stands at the transfer and may be in another block than the choice whose condition
  // it reads.
  ImportForConsumer(choice->Input(0), symbol->producer());
  return symbol;
}

void AddBufferSymbols(Instruction* transfer,
                      const SheetGeneratorFeatures& features,
                      GeneratorWords* words) {
  const auto add = [&](int word, const char* key) {
    words->Add(word, FindBufferSymbol(transfer, transfer->Input(0), key));
  };
  add(kLineBufferWord, "lb_addr");
  // The number of symbols depends on the processor: one without both features, four with spanning
  // alone, and six with padding, which needs the span and the bounds of x as well.
  if (!features.lbp_spanning && !features.padding) return;
  add(kSpanWord, "lb_span");
  add(kSpanWord + 1, "lb_x_abstract_min");
  add(kSpanWord + 2, "lb_x_abstract_max");
  if (!features.padding) return;
  add(kSpanWord + 3, "lb_y_abstract_min");
  add(kSpanWord + 4, "lb_y_abstract_max");
}

// --- The place in the image

struct Coordinate {
  Operand* element;
  // How far behind the element's first position, where several positions share
  // one element. Null if none do.
  Operand* phase = nullptr;
};

// Who only knows the scale when the program runs reads its parameter again.
Operand* ReadScale(Instruction* transfer, const BufferAxis& geometry) {
  const ScaleFactor& scale = geometry.run_time_scale;
  if (!scale.is_late_bound()) return CreateNumber(geometry.scale);
  const ProgramBuffer* const parameter =
      transfer->program()->FindBuffer(scale.buffer_name());
  CHECK(parameter != nullptr && parameter->type == IO_CONSTANTS &&
        parameter->size > 0)
      << "No parameter " << scale.buffer_name() << " for " << *transfer;
  const Emitter s16(transfer, InstructionModifiers::Signed16());
  Operand* const value =
      s16.Into(OPERAND_REGISTER_ScalarTemp, OPCODE_ldu, {parameter->address});
  // The value is only known at run time, so it is held between the bounds of the scale. Later
  // arithmetic has 16 bits and could overflow beyond them.
  return s16(OPCODE_min,
             {s16(OPCODE_max, {value, scale.min()}), scale.GetMax()});
}

// The element where a position begins, if the scale is a fraction.
Operand* EmitScaledPosition(Instruction* transfer, Operand* position,
                            const BufferAxis& geometry) {
  constexpr int64_t kFixedPointOne = 4096;
  const int64_t divisor = geometry.divisor;
  const int64_t offset = base::ExactRatio(geometry.min_offset, divisor);
  Operand* const scale = ReadScale(transfer, geometry);
  // The instruction cuts off 12 bits of fraction itself, which is a division by 4096. A scale of
  // 6144 stands for 1.5, so position 10 gives 61440 >> 12 = 15, plus the offset.
  if (divisor == kFixedPointOne) {
    InstructionModifiers modifiers = InstructionModifiers::Signed16();
    modifiers.Add(INSTRUCTION_MODIFIER_f12);
    return Emitter(transfer, modifiers)(OPCODE_madnn,
                                        {position, scale, offset});
  }
  // Only what is left of a division gets multiplied before one, which fits into
  // 16 bits wherever the position is.
  CHECK_LT((divisor - 1) * geometry.scale, 1 << 15)
      << "Too large a divisor, unless it is " << kFixedPointOne << ": "
      << *transfer;
  const Emitter s16(transfer, InstructionModifiers::Signed16());
  // Splits the position, because position * scale might not fit into 16 bits. With scale 2 and
  // divisor 3, position 11 has the whole part 3 and the rest 2. The rest gives 2 * 2 / 3 = 1, and
  // the sum is 3 * 2 + 1 = 7, the same as 22 / 3 rounded down.
  Operand* const whole = EmitQuotient(transfer, position, divisor);
  Operand* const rest =
      s16(OPCODE_sub, {position, s16(OPCODE_mul, {whole, divisor})});
  Operand* const part =
      EmitQuotient(transfer, s16(OPCODE_mul, {rest, scale}), divisor);
  return s16(OPCODE_add, {s16(OPCODE_mad, {whole, scale, part}), offset});
}

// Finds the element for a position along one axis in one of three ways: by a whole scale, by a
// fraction, or by a division where several positions share an element. In the last case there is a
// phase, too. The part of the sheet that is skipped counts in elements or in positions, depending
// on the way, and must be added just once.
Coordinate ComputeCoordinate(Instruction* transfer, int axis,
                             int64_t whole_scale) {
  const ProgramBuffer& buffer = GetIoBufferConfiguration(transfer);
  const BufferAxis& geometry = axis == 0 ? buffer.x : buffer.y;
  Operand* const position = transfer->Input(IO_INPUT_X + axis);
  // Handshakes have no rectangle.
  const int64_t skipped =
      MovesPointersOnly(*transfer)
          ? 0
          : transfer->ReadConstantInput(IO_INPUT_SKIP_X + axis);
  if (geometry.divisor < 2) {
    // With a fraction along the other axis, sheets have every element of both.
    const int64_t step = buffer.IsFractional() ? geometry.scale : whole_scale;
    // With scale 2, offset 4 and one skipped element, position 10 leads to 10 * 2 + 4 + 1 * 2 =
    // 26.
    return {CreateAddressCalculation(
        transfer, position, step, geometry.min_offset + whole_scale * skipped,
        {16})};
  }

  const Emitter s16(transfer, InstructionModifiers::Signed16());
  Coordinate result;
  if (geometry.scale != 1) {
    result.element = EmitScaledPosition(transfer, position, geometry);
  } else {
    // Unless the sheet has elements, its rectangle counts positions.
    const bool has_elements = transfer->HasModifier(INSTRUCTION_MODIFIER_raw);
    // Skipped positions have to be added before the division, since they can change both element
    // and phase. Skipped elements are added after it, at the end.
    Operand* const place =
        s16(OPCODE_add,
            {position, geometry.min_offset + (has_elements ? 0 : skipped)});
    result.element = EmitQuotient(transfer, place, geometry.divisor);
    // For place 10 and divisor 4, the element is 2 and the phase is 10 & 3 = 2. With divisor 3,
    // the element is 3 and the phase is 10 - 3 * 3 = 1. The mask only works for powers of two.
    result.phase =
        base::is_power_of_two(geometry.divisor)
            ? s16(OPCODE_and, {place, geometry.divisor - 1})
            : s16(OPCODE_sub,
                  {place, s16(OPCODE_mul, {result.element, geometry.divisor})});
    // The skipped positions are already part of the place, so they must not be added again below.
    if (!has_elements) return result;
  }
  if (skipped != 0) {
    result.element = s16(OPCODE_add, {result.element, skipped});
  }
  return result;
}

// Vectors lie in blocks of 4 x 4 elements, as columns of their own.
Coordinate ComputeVectorCoordinate(Instruction* transfer, int axis) {
  // Along y, a vector takes four elements, so position 3 begins at element 12. Along x, four
  // vectors share a block, so position 9 belongs to 9 / 4 = 2. A constant x is divided here, and
  // one known at run time gets a shift by 2.
  Operand* const position = transfer->Input(IO_INPUT_X + axis);
  if (axis == 1) {
    return {CreateAddressCalculation(transfer, position, 4, 0, {16})};
  }
  if (transfer->HasConstantInput(IO_INPUT_X)) {
    return {CreateNumber(transfer->ReadConstantInput(IO_INPUT_X) / 4)};
  }
  return {Emitter(transfer, InstructionModifiers::Signed16())(OPCODE_shr,
                                                              {position, 2})};
}

// Lanes that begin in the middle of an element.
void AddPhases(const StencilProcessorDescription& processor,
               const SheetGeneratorRegisters& registers, Instruction* transfer,
               const Coordinate (&coordinates)[2], GeneratorWords* words) {
  const ProgramBuffer& buffer = GetIoBufferConfiguration(transfer);
  const IoRectangle sheet = GetIoRectangle(transfer, 0, 0);
  const Emitter s16(transfer, InstructionModifiers::Signed16());
  for (int axis = 0; axis < 2; ++axis) {
    Operand* const phase = coordinates[axis].phase;
    // No positions share an element along this axis, so there is no phase to add.
    if (phase == nullptr) continue;
    words->Add(kPhaseWord, phase, 8 * axis);
    // Others load whole elements. A sheet that begins late in one reaches into
    // one more, but never beyond the lanes. Where a sheet is put together of
    // parts, each ends where the next one begins.
    if (FeaturesOf(processor.isa_version).loads_parts_of_elements ||
        !transfer->HasConstantInput(IO_INPUT_WIDTH + axis)) {
      continue;
    }
    const int64_t divisor = axis == 0 ? buffer.x.divisor : buffer.y.divisor;
    const int32_t size = axis == 0 ? registers.x_size : registers.y_size;
    const int32_t wanted =
        axis == 0 ? sheet.width - sheet.skip_x : sheet.height - sheet.skip_y;
    // The lanes and their halo together. The size of a sheet must not grow beyond that.
    const int32_t ring = axis == 0
                             ? processor.simd_width + processor.halo_width
                             : processor.simd_height + processor.halo_height;
    // Of size positions, size - wanted are spare. With 18 wanted, a size of 20, a divisor of 4 and
    // a ring of 24, a phase of 2 still fits. A phase of 3 does not, and the size grows by min(4,
    // 24 - 20) = 4. The phase is only known at run time, so a sel makes the choice.
    words->Add(kSizeWord,
               s16(OPCODE_sel, {s16(OPCODE_slt, {size - wanted, phase}),
                                std::min<int64_t>(divisor, ring - size), 0}),
               8 * axis);
  }
}

// The registers hold what is constant.
void AddRunTimeRectangle(Instruction* transfer, GeneratorWords* words) {
  const Emitter s16(transfer, InstructionModifiers::Signed16());
  for (int axis = 0; axis < 2; ++axis) {
    const int shift = IO_INPUT_SHIFT_X + axis;
    if (!transfer->HasConstantInput(shift)) {
      // The word takes the shift with its sign turned round.
      words->Add(kLanesWord, s16(OPCODE_sub, {0, transfer->Input(shift)}),
                 8 * axis);
    }
    const int size = IO_INPUT_WIDTH + axis;
    if (!transfer->HasConstantInput(size)) {
      words->Add(kSizeWord, transfer->Input(size), 8 * axis);
    }
  }
}

// Components count from the least z of the buffer. A constant is only moved by that, while a value
// known at run time is also held within the buffer. With z from 1 to 3, a z of 5 becomes 2 and a z
// of 0 becomes 0.
Operand* ComputeComponent(Instruction* transfer) {
  const ProgramBuffer& buffer = GetIoBufferConfiguration(transfer);
  if (transfer->HasConstantInput(IO_INPUT_Z)) {
    return CreateNumber(transfer->ReadConstantInput(IO_INPUT_Z) - buffer.min_z);
  }
  const Emitter s16(transfer, InstructionModifiers::Signed16());
  Operand* const component =
      s16(OPCODE_sub, {transfer->Input(IO_INPUT_Z), buffer.min_z});
  // Of a parameter, nobody may know the bounds.
  const int64_t last =
      std::min<int64_t>(buffer.max_z - buffer.min_z, INT16_MAX);
  return s16(OPCODE_max, {s16(OPCODE_min, {component, last}), 0});
}

}  // namespace

void LowerSheetAccesses::Translate() {
  VisitInstructions([this](Instruction* instruction) {
    if (IsSheetIo(instruction)) Lower(instruction);
  });
  // Lowering has added and replaced instructions, so they get new numbers before dependencies are
  // added between them.
  program_->RenumberInstructions();
  program_->SetOption(kOptionUseShgIo);
  WaitBeforeWrites();
}

void LowerSheetAccesses::Lower(Instruction* transfer) const {
  const SheetGeneratorRegisters registers =
      GetSheetGeneratorRegisters(processor_, *transfer);
  // The program works out fractions itself, in EmitScaledPosition, so the registers must not hold
  // one as well.
  CHECK_EQ(registers.x_scale_fractional, 0) << *transfer;
  CHECK_EQ(registers.y_scale_fractional, 0) << *transfer;
  GeneratorWords words(registers, transfer);
  // A line buffer that has its place needs no symbols.
  if (!GetIoBufferConfiguration(transfer).line_buffer.IsAllocated()) {
    AddBufferSymbols(transfer, registers.features, &words);
  }

  const bool is_vector = IsVector(*transfer);
  const bool has_rectangle = !is_vector && !MovesPointersOnly(*transfer);
  const Coordinate coordinates[] = {
      is_vector ? ComputeVectorCoordinate(transfer, 0)
                : ComputeCoordinate(transfer, 0, registers.x_scale_whole),
      is_vector ? ComputeVectorCoordinate(transfer, 1)
                : ComputeCoordinate(transfer, 1, registers.y_scale_whole)};
  // Phases matter to loads of sheets where several positions share an element. Other transfers
  // leave them out.
  if (transfer->Opcode() == OPCODE_ldsheet &&
      (registers.x_upsample != 0 || registers.y_upsample != 0)) {
    AddPhases(processor_, registers, transfer, coordinates, &words);
  }
  if (has_rectangle) AddRunTimeRectangle(transfer, &words);
  // Registers have no numbers yet, so the target stays open until PatchStartioTargets.
  if (!MovesPointersOnly(*transfer)) words.MakePatchable(kTargetWord);

  Instruction* const startio = CreateInstruction(transfer, OPCODE_startio);
  startio->set_modifiers(InstructionModifiers::Signed16());
  // The order of the inputs is fixed: enable, component, y, x and three flags are the seven inputs
  // that kFirstWordInput counts, and the words follow.
  startio->AddInput(transfer->Input(IO_INPUT_ENABLE));
  startio->AddInput(ComputeComponent(transfer));
  startio->AddInput(coordinates[1].element);
  startio->AddInput(coordinates[0].element);
  // Goes backwards so that flag 2 lands three places after the component, flag 1 after y and flag
  // 0 after x. LowerPredicates pairs them by this distance.
  for (int flag = 2; flag >= 0; --flag) {
    const int input = IO_INPUT_FLAGS + flag;
    startio->AddInput(transfer->HasConstantInput(input)
                          ? CreateConstantOperand(OPERAND_CONSTANT_Null)
                          : transfer->Input(input));
  }
  const Operand* const interlock = transfer->Output(0);
  CHECK_EQ(interlock->RegisterType(), OPERAND_REGISTER_Interlock) << *transfer;
  // The number of the interlock says which generator the transfer uses, and so which registers are
  // written.
  for (Operand* const word : words.Write(interlock->Index())) {
    startio->AddInput(word);
  }
  // What is stored comes after the words, where Patch looks for the first operand of a store.
  if (has_rectangle) {
    for (int i = IO_INPUT_EXTRA; i < transfer->GetNumDataInputs(); ++i) {
      startio->AddInput(transfer->Input(i));
    }
  }
  // The startio takes over the outputs in their order. The interlock stays output 0, so loaded
  // data begins at output 1.
  ReplaceInstruction(transfer, startio, /*move_outputs=*/true);
}

// Goes through the program once and remembers the last stall of each generator. A mov to a
// register of that generator then depends on it, so that it cannot move ahead of the stall and
// change registers too early.
void LowerSheetAccesses::WaitBeforeWrites() const {
  std::map<int64_t, Instruction*> stalls;  // The latest, by generator.
  for (Instruction* const instruction : program_->instructions()) {
    if (instruction->Opcode() == OPCODE_stall) {
      stalls[instruction->Input(0)->Index()] = instruction;
    } else if (instruction->Opcode() == OPCODE_mov &&
               instruction->Output(0)->RegisterType() ==
                   OPERAND_REGISTER_SheetGenerator) {
      const auto stall =
          stalls.find(instruction->Output(0)->Index() / kRegistersPerGenerator);
      // A stall in a block that does not surround the mov gives no dependency.
      if (stall != stalls.end() &&
          IsSurroundingOrSameBlock(stall->second->block_head(), instruction)) {
        AddResourceDependency(stall->second, instruction);
      }
    }
  }
}

// --- Targets

void PatchStartioTargets::Translate() {
  VisitInstructions([this](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_startio) Patch(instruction);
  });
}

namespace {

// is_memory is 1 for memory and 0 for registers, and goes into the target field as it is.
struct Target {
  int32_t is_memory;
  int64_t index;
};

// Registers and memory each have one row of numbers. Shift registers come first and temporary ones
// after them: with 16 shift registers, t3 is 19. In memory, spilled values follow the sheets: with
// 64 sheet entries, spill 2 is 66.
Target FindTarget(const StencilProcessorDescription& processor,
                  int32_t sheet_entries, const Operand& operand) {
  if (operand.ConstantType() == OPERAND_CONSTANT_Null) return {1, 0};
  switch (operand.RegisterType()) {
    case OPERAND_REGISTER_Shift:
      return {0, operand.Index()};
    case OPERAND_REGISTER_Temp:
      return {0, operand.Index() +
                     processor.number_of_register[OPERAND_REGISTER_Shift]};
    case OPERAND_REGISTER_Sheet:
      return {1, operand.Index()};
    case OPERAND_REGISTER_Spill:
      return {1, sheet_entries + operand.Index()};
    case OPERAND_REGISTER_ScalarSpill:
      // Sixteen scalars share an entry, so index 32 is entry 2. The index has to be a multiple of
      // 16.
      return {1, base::ExactRatio(operand.Index(), 16)};
    default:
      LOG(FATAL) << "Unexpected type " << operand.RegisterType();
      return {};
  }
}

}  // namespace

void PatchStartioTargets::Patch(Instruction* startio) const {
  // The features must be those that the words were written with, because NumWords() decides below
  // where the data of a store begins.
  SheetGeneratorFeatures features;
  features.lbp_spanning = processor_.lbp_spanning_supported;
  features.padding = processor_.padding_supported;
  SheetGeneratorRegisters registers(features);
  // Follows a register that the startio reads back to the mov from GeneratorWords::Write. This
  // needs those moves to be unchanged, with one for each word.
  const auto word_of = [startio](int word) {
    const Instruction* const mov =
        startio->Input(kFirstWordInput + word)->producer();
    CHECK_EQ(mov->Opcode(), OPCODE_mov) << *mov;
    return mov;
  };
  // The two words are decoded first, since they tell whether this is a load, a store or an empty
  // transfer.
  for (const int word : {kModeWord, kSizeWord}) {
    // A size that is only known at run time is some size.
    registers.DecodeWord(
        word,
        static_cast<uint16_t>(word_of(word)->ReadConstantInputOr(0, 0xFFFF)),
        /*check_all_fields=*/false);
  }
  if (registers.IsEmptyLoad() || registers.IsEmptyStore()) return;
  CHECK(registers.IsLoad() || registers.IsStore())
      << "Unimplemented code " << *startio;

  Operand* const patch = word_of(kTargetWord)->Input(0);
  CHECK_EQ(patch->Type(), OPERAND_TYPE_PLACEHOLDER) << *startio << *patch;
  // Decoding the bits that the placeholder carries keeps the other fields of the word when it is
  // encoded again below.
  registers.DecodeWord(kTargetWord, static_cast<uint16_t>(patch->Index()),
                       /*check_all_fields=*/false);
  const bool is_load = registers.IsLoad();
  const std::vector<Operand*>& operands =
      is_load ? startio->Outputs() : startio->Inputs();
  // Output 0 of a load is its interlock, so data begins at 1. The data of a store follows the
  // seven fixed inputs and the words.
  const size_t first = is_load ? 1 : kFirstWordInput + registers.NumWords();
  const Operand& base = *operands.at(first);
  const auto is_null = [](const Operand& operand) {
    return operand.ConstantType() == OPERAND_CONSTANT_Null;
  };
  // The word only names the first register, so the others must follow without a gap: after t8 come
  // t9 and t10. The loop ends at the first operand that is not data, such as a dependency.
  for (size_t i = first; i < operands.size() && operands[i]->IsData(); ++i) {
    // A transfer that never takes place has nulls.
    if (is_null(base) && is_null(*operands[i])) continue;
    CHECK_EQ(operands[i]->Index(),
             base.Index() + static_cast<int64_t>(i - first))
        << "Operands are not contiguous " << *startio;
  }
  const Target target = FindTarget(processor_, sheet_entries_, base);
  registers.target = target.is_memory;
  registers.ram_rf_address = static_cast<int32_t>(target.index);
  // The mov that held the placeholder now writes a plain number with the same bits, apart from the
  // target fields.
  ReplaceAllUses(patch, CreateNumber(registers.EncodeWord(kTargetWord)));
}

}  // namespace korvane::translation
