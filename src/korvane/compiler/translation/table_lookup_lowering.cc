/*
 * Replaces accesses to named buffers with instructions that use addresses in the processor's
 * memories, or with transfers from and to line buffers where a buffer has size 0. Translate first
 * redirects block constants to shifted copies if asked to, then merges look-ups of neighbouring
 * entries, and at last lowers one instruction after the other in program order. Most lowering
 * methods return an unlinked replacement that Lower puts in place, while look-ups and group
 * additions rewrite their surroundings and remove themselves. The order matters, since merging
 * needs look-ups that are still whole and the stores made for shifted constants must be lowered
 * too. Pages of constants already loaded are remembered by block, so that later loads can share
 * them.
 */
#include "korvane/compiler/translation/table_lookup_lowering.h"

#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/core_memory_mapper.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// Input 0 is the buffer, so the index and a value to store or add follow it.
constexpr int kIndex = 1;
constexpr int kStoredValue = 2;

// What a line buffer hands out at once.
constexpr int32_t kMinPageSize = 16;

constexpr int32_t kLaneY = 1;      // For rdstat: the lane's row,
constexpr int32_t kLanePlace = 2;  // or its column * 256 + row.

// Bit n stands for lane n of a group: 1 is the first lane alone, and 255 takes in a group of
// eight.
Operand* Mask(int64_t value) {
  return CreateConstantOperand(OPERAND_CONSTANT_MemImm, value);
}

// Links the expression before the instruction. Returns its value.
Operand* Insert(Instruction* before, Instruction* expression) {
  return InsertTree(before, expression)->Output(0);
}

// The instruction is not part of the program yet. It gets linked once Insert or InsertTree is
// called for it or for an expression that uses it, which lets callers nest these calls.
Operand* Build(Opcode opcode, std::initializer_list<Operand*> inputs) {
  return BuildInstruction(opcode, {inputs.begin(), inputs.size()},
                          InstructionModifiers::Unsigned16())
      ->Output(0);
}

Operand* ReadLaneStatus(int32_t selector) {
  Operand* const source =
      CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, selector);
  return BuildInstructionWithOutput(OPERAND_REGISTER_Temp, OPCODE_rdstat,
                                    std::vector<Operand*>{source},
                                    InstructionModifiers::Unsigned16())
      ->Output(0);
}

// What can be seen around the instruction also is where it reads it.
Operand* AddressOf(Instruction* access, Operand* base, int64_t scale,
                   int64_t offset) {
  Operand* const address =
      CreateAddressCalculation(access, base, scale, offset);
  // The base is null for a constant index, which leaves nothing to import. With block gates, the
  // new calculation is one more consumer of the base and may be in another block than its
  // producer.
  if (base != nullptr && access->program()->has_block_gates()) {
    ImportForAllConsumers(base);
  }
  return address;
}

// The element's word, counting `scale` words for each entry of the buffer.
Operand* ElementAddress(Instruction* access, const ProgramBuffer& buffer,
                        int64_t scale = 1) {
  // Subtracting min_z puts the lowest index that is used at the start of the buffer. With address
  // 10, min_z 2 and scale 8, index 2 becomes 2 + 80 - 2 = 80, which is the buffer's first word.
  return AddressOf(access, access->Input(kIndex), 1,
                   buffer.address * scale - buffer.min_z);
}

// A transfer between a line buffer and the lanes: one word for each.
StalledIo MoveWord(Instruction* access, Instruction* before, Opcode opcode,
                   const StencilProcessorDescription& processor,
                   ProgramBuffer* buffer, Operand* stored_value) {
  // Addresses count four elements.
  constexpr int32_t kElementsPerAddress = 4;
  // One transfer serves all lanes and has a single x, so the index must not differ between them.
  CHECK(access->Input(kIndex)->IsScalar() ||
        access->Input(kIndex)->IsConstant())
      << "Divergent input not supported for buffers in LBP " << *access;
  IoInstructionOperands operands;
  operands.buffer = access->Input(0);
  // An entry takes one element for each lane. For 16 by 16 lanes that makes 256 / 4 = 64
  // addresses, so entry 3 begins at 192.
  operands.x = AddressOf(
      access, access->Input(kIndex),
      processor.simd_width * processor.simd_height / kElementsPerAddress, 0);
  operands.y = CreateNumber(0);
  operands.width = CreateNumber(processor.simd_width);
  operands.height = CreateNumber(processor.simd_height);
  // No stored value means a load, which needs a register for its result. A store hands its value
  // over as an additional input instead.
  if (stored_value == nullptr) {
    operands.output_type = OPERAND_REGISTER_Spill;
    operands.output_count = 1;
  } else {
    operands.extra_inputs = {stored_value};
  }
  const StalledIo transfer =
      MakeIoInstruction(before, opcode, access->modifiers(), operands);
  transfer.io->AddModifier(INSTRUCTION_MODIFIER_phys);
  // The buffer's own element type has to agree with the modifier of the transfer, which is why the
  // record is passed as something that can be changed.
  buffer->element.Add(INSTRUCTION_MODIFIER_phys);
  // The transfer begins with the io instruction and has ended only after its stall. So it is the
  // former that waits for earlier accesses, and the latter that later ones wait for.
  MoveDependencyInputs(access, transfer.io);
  MoveDependencyOutputs(access, transfer.stall);
  return transfer;
}

// What lanes have so many rows further up. A scalar is the same everywhere.
Operand* ShiftRows(Instruction* before, Operand* value, int64_t rows) {
  if (value->IsScalar()) return value;
  return Insert(
      before, Build(OPCODE_shift, {value, CreateNumber(0), CreateNumber(rows)})
                  ->producer());
}

// Outputs that are null only keep a place for an entry nobody asked for, so they do not count.
int CountResults(const Instruction& lut) {
  int count = 0;
  for (const Operand* output : lut.Outputs()) count += output->IsRegister();
  return count;
}

}  // namespace

TableLookupLowering::TableLookupLowering(
    Program* program, const StencilProcessorDescription& processor,
    const TranslatorOptions& options)
    : BaseTranslation(program),
      processor_(processor),
      page_size_(static_cast<int32_t>(options.constant_table_page_size)),
      shifts_block_constants_(options.shift_block_constants) {
  // Pages begin at multiples of their size. An even size also keeps both entries of a pair within
  // one page.
  CHECK(base::is_power_of_two(page_size_)) << page_size_;
  CHECK_GE(page_size_, kMinPageSize);
}

void TableLookupLowering::Translate() {
  // This comes before the loop because it adds stores and loads at the start of the program, and
  // the loop has to lower these as well.
  if (shifts_block_constants_) ShiftBlockConstants();
  MergeLookups();
  Instruction* next;
  for (Instruction* i = program_->FirstInstruction(); i != nullptr; i = next) {
    // Lowering takes the instruction out of the program, so its successor must be known before.
    // Whatever gets linked in front of that successor is not visited again.
    next = program_->NextInstruction(i);
    Lower(i);
  }
}

void TableLookupLowering::Lower(Instruction* access) {
  // The replacement takes over the outputs of the access, so methods that return one leave it
  // without any.
  const auto replace = [access](Instruction* replacement) {
    ReplaceInstruction(access, replacement, /*move_outputs=*/true);
  };
  switch (access->Opcode()) {
    case OPCODE_ldc:
      return replace(LowerConstantLoad(access, GetIoBufferRecord(access)));
    case OPCODE_load:
      return replace(LowerLoad(access, &GetIoBufferRecord(access)));
    case OPCODE_store:
      return replace(LowerStore(access, &GetIoBufferRecord(access)));
    case OPCODE_lut:
      return LowerLookup(access, GetIoBufferRecord(access));
    case OPCODE_daadd:
    case OPCODE_daaddfp:
      return LowerGroupAddition(access, GetIoBufferRecord(access));
    default:
      return;
  }
}

// --- Block constants

// Each position of a block has one. Where the image does not begin with a
// block, lanes need those of others: the program gets a copy with the constants
// in their place.
void TableLookupLowering::ShiftBlockConstants() {
  const auto shifted = [this](const ProgramBuffer& buffer) {
    const ProgramBuffer* const copy = program_->FindShiftedBuffer(buffer);
    CHECK(copy != nullptr) << buffer;
    return program_->GetSymbolOperand(copy->name);
  };
  // Loads are redirected before the copies are filled. The other way round, the loads of the
  // original constants that are added below would read the copies they are meant to fill.
  for (Instruction* load : program_->instructions()) {
    if (load->Opcode() != OPCODE_load) continue;
    const ProgramBuffer& buffer = GetIoBufferRecord(load);
    if (buffer.type == IO_BLOCK_CONSTANTS) SetInput(load, 0, shifted(buffer));
  }
  // The instruction that provides the first value of the row counter has to wait for the stores,
  // or rows might begin before the copies are complete.
  const Instruction* const rows = FindTraversalLoop(*program_, 1);
  Instruction* const start =
      rows == nullptr ? nullptr : rows->Input(kLoopCounter)->producer();
  // The remainder of the image's start within a block of lanes. For a start of 21 and 16 lanes it
  // is 21 & 15 = 5, and a start of -3 gives 13. The mask works because the number of lanes is a
  // power of two.
  const auto distance = [this](int32_t axis, int32_t lanes) {
    using common::software::LoopBound;
    Operand* const first =
        program_->GetSymbolOperand(common::software::MakeLoopBoundSymbolName(
            program_->name(), LoopBound::kStart, axis));
    return BuildInstruction(
               OPCODE_and,
               std::vector<Operand*>{first, CreateNumber(lanes - 1)},
               InstructionModifiers::Signed16())
        ->Output(0);
  };
  Instruction* const first = program_->FirstInstruction();
  for (const ProgramBuffer& buffer : program_->buffers()) {
    if (buffer.type != IO_BLOCK_CONSTANTS) continue;
    Operand* const x = distance(0, processor_.simd_width);
    Operand* const y = distance(1, processor_.simd_height);
    // Entries keep their z in the copy, so redirected loads need no other index. Both distances
    // are shared by all entries of the buffer.
    for (int64_t z = buffer.min_z; z <= buffer.max_z; ++z) {
      Operand* const constant =
          Build(OPCODE_load,
                {program_->GetSymbolOperand(buffer.name), CreateNumber(z)});
      Instruction* const store = CreateInstruction(nullptr, OPCODE_store);
      store->AddInput(shifted(buffer));
      store->AddInput(CreateNumber(z));
      store->AddInput(Build(OPCODE_shift, {constant, x, y}));
      store->set_modifiers(InstructionModifiers::Unsigned16());
      InsertTree(first, store);
      AddGenericDependency(store, start);
    }
  }
}

// --- Constants

Instruction* TableLookupLowering::LowerConstantLoad(
    Instruction* ldc, const ProgramBuffer& buffer) {
  // Size 0 marks a table without a place in scalar memory, so its entries come from a line buffer
  // in pages.
  if (buffer.size == 0) return LoadFromPage(ldc, buffer);
  Operand* const address = ElementAddress(ldc, buffer);
  if (ldc->Output(0)->IsScalar()) {
    return Emitter(ldc).Make(OPCODE_ldu, {address});
  }
  // The load writes a scalar register. If lanes want the value, it takes a mov to hand it to them.
  return Emitter(ldc).Make(
      OPCODE_mov,
      {Emitter(ldc).Into(OPERAND_REGISTER_ScalarTemp, OPCODE_ldu, {address})});
}

// A page is loaded once in a block, and its entries are read in pairs.
Instruction* TableLookupLowering::LoadFromPage(Instruction* ldc,
                                               const ProgramBuffer& buffer) {
  ScaledOffsetOperand index = DecomposeScaledOffsetOperand(ldc->Input(kIndex));
  const int64_t entry = index.offset - buffer.min_z;
  // The offset becomes that of the page, so that all entries of a page have the same key. With
  // pages of 16, entry 37 belongs to the page at 32; the remaining 5 give pair 4 and word 1.
  index.offset = base::RoundDownToCongruent(entry, page_size_, 0);
  const int pair = static_cast<int>(entry - index.offset) & ~1;
  const int word = static_cast<int>(entry - index.offset) - pair;

  const Instruction* const block = ldc->block_head();
  // A new key yields a null pointer, and the reference lets the code below fill it in place. The
  // block is part of the key because a load in one block need not have run when another is
  // entered. Outside of blocks, -1 is used.
  Instruction*& page =
      pages_[{block == nullptr ? -1 : block->id(), &buffer, index}];
  if (page == nullptr) {
    IoInstructionOperands operands;
    operands.buffer = ldc->Input(0);
    operands.x = AddressOf(ldc, index.base, index.scale, index.offset);
    operands.y = CreateNumber(0);
    operands.width = CreateNumber(page_size_);
    operands.height = CreateNumber(1);
    operands.output_type = OPERAND_REGISTER_ScalarSpill;
    operands.output_count = page_size_;
    // All lanes share the page, so its address has to be one that they agree on.
    CHECK(operands.x->IsScalar()) << *ldc;
    page =
        MakeIoInstruction(ldc, OPCODE_ldvec, ldc->modifiers(), operands).stall;
  }
  // What reads a register of the page is the vldu made below for its pair. If there is one, an
  // earlier ldc of this block has made it, and it comes first because instructions are lowered in
  // order.
  Instruction* reader = page->Output(pair)->consumers().empty()
                            ? nullptr
                            : page->Output(pair)->consumers().front();
  if (reader == nullptr) {
    reader = Emitter(ldc).EmitInto(
        CreateScalarTempOperand(), OPCODE_vldu,
        {0, CreateConstantOperand(OPERAND_CONSTANT_InternalConstant, 1),
         page->Output(pair), page->Output(pair + 1)});
    // The second output belongs to the pair's odd entry. It is there from the start, even if no
    // ldc asks for that entry.
    reader->AddOutput(CreateScalarTempOperand());
  }
  // Guards the assumption that the first consumer found above is such a reader, since its outputs
  // are used by position.
  CHECK_EQ(reader->Opcode(), OPCODE_vldu) << *reader;
  return Emitter(ldc).Make(OPCODE_mov, {reader->Output(word)});
}

// --- Local buffers

Instruction* TableLookupLowering::LowerLoad(Instruction* load,
                                            ProgramBuffer* buffer) {
  if (buffer->size == 0) {
    // The word arrives in a spill register before the load's place, and the mmov then carries it
    // to the register that the load had as output.
    const StalledIo transfer = MoveWord(load, load, OPCODE_ldsheet, processor_,
                                        buffer, /*stored_value=*/nullptr);
    return Emitter(load).Make(OPCODE_mmov, {transfer.stall->Output(0)});
  }
  const int32_t lanes = processor_.lane_group_size();
  const bool is_shared = load->HasModifier(INSTRUCTION_MODIFIER_shared);
  // A shared load counts the words of the whole group, so the buffer's address is multiplied by
  // the number of lanes. Otherwise a lane counts its own words only.
  Operand* const address = ElementAddress(load, *buffer, is_shared ? lanes : 1);
  const Opcode masked_opcode = is_shared ? OPCODE_lddm : OPCODE_ldpm;
  if (!address->IsScalar()) {
    // The lanes of a group take turns.
    Instruction* result;
    Operand* previous = CreateConstantOperand(OPERAND_CONSTANT_Zero);
    // Each part loads for one lane and passes on what the others had in the previous register, so
    // the last part holds the results of all. For eight lanes the masks are 1, 2, 4 and so on up
    // to 128. The last one is returned without being linked, because Lower puts it in the place of
    // the load.
    for (int32_t lane = 0;; ++lane) {
      result = Emitter(load).Make(masked_opcode,
                                  {previous, int64_t{1} << lane, address});
      // Only the first part has to take over what the load waited for, as the others follow it
      // through their registers.
      if (lane == 0) MoveDependencyInputs(load, result);
      if (lane + 1 == lanes) break;
      previous = CreateOperandLike(load->Output(0));
      result->AddOutput(previous);
      program_->InsertInstruction(load, result);
    }
    return result;
  }
  // With one address for all lanes a single load is enough, and no turns are needed.
  if (!is_shared) return Emitter(load).Make(OPCODE_ldp, {address});
  return Emitter(load).Make(OPCODE_lddm,
                            {CreateConstantOperand(OPERAND_CONSTANT_Zero),
                             Mask((int64_t{1} << lanes) - 1), address});
}

Instruction* TableLookupLowering::LowerStore(Instruction* store,
                                             ProgramBuffer* buffer) {
  Operand* const value = store->Input(kStoredValue);
  if (buffer->size == 0) {
    Instruction* const move = Emitter(store).Make(OPCODE_mmov, {value});
    move->AddOutput(CreateSpillOperand());
    // The mmov takes the place of the store, so the transfer is linked behind it, before the next
    // instruction. It reads the spill register that the mmov writes.
    MoveWord(store, program_->NextInstruction(store), OPCODE_stsheet,
             processor_, buffer, move->Output(0));
    return move;
  }
  Operand* const address = ElementAddress(store, *buffer);
  const int32_t lanes = processor_.lane_group_size();
  const bool takes_turns = !address->IsScalar();
  const auto create = [&](int64_t mask) {
    return Emitter(store).Make(OPCODE_stpm, {mask, address, value});
  };
  // A common address needs a single store with all bits set, which is 255 for eight lanes.
  if (!takes_turns) return create((int64_t{1} << lanes) - 1);
  // Who waits for the last part waits for all.
  Instruction* previous = nullptr;
  for (int32_t lane = 0;; ++lane) {
    Instruction* const part = create(int64_t{1} << lane);
    if (lane == 0) MoveDependencyInputs(store, part);
    // Stores have no registers that would tie one to the next. Without these dependencies,
    // somebody who waits for the returned part could still run before an earlier one.
    if (previous != nullptr) {
      AddDependency(OPERAND_DEPENDENCY_LocalMemory, previous, part);
    }
    if (lane + 1 == lanes) return part;
    program_->InsertInstruction(store, part);
    previous = part;
  }
}

// Lanes of a group may add to the same word, so they take turns.
void TableLookupLowering::LowerGroupAddition(Instruction* addition,
                                             const ProgramBuffer& buffer) {
  const int32_t lanes = processor_.lane_group_size();
  Operand* const address = ElementAddress(addition, buffer, lanes);
  Operand* const value = addition->Input(kStoredValue);
  const Opcode opcode =
      addition->Opcode() == OPCODE_daadd ? OPCODE_add : OPCODE_addfp;
  const Emitter emit(addition);
  // Any number will do for lanes whose turn is still to come.
  Operand* loaded = Insert(addition, ReadLaneStatus(kLanePlace)->producer());
  Instruction* store = nullptr;
  // A turn consists of load, sum and store. If two lanes add 3 to a word that holds 100, the first
  // stores 103, and the second loads that and stores 106.
  for (int32_t lane = 0; lane < lanes; ++lane) {
    Operand* const mask = Mask(int64_t{1} << lane);
    Instruction* const load = emit.Make(OPCODE_lddm, {loaded, mask, address});
    // All go through one register.
    load->AddOutput(
        CreateTempOperand(lane == 0 ? kNextNumber : loaded->Index()));
    loaded = load->Output(0);
    // All lanes compute the sum, but the store's mask lets just one of them write it. After the
    // last load every lane holds what it read in its own turn, so the last sum has the right
    // result for each and takes over the output of the addition.
    Instruction* const sum = emit.Make(opcode, {loaded, value});
    if (lane + 1 == lanes && addition->GetNumDataOutputs() > 0) {
      MoveOutput(addition, 0, sum);
    } else {
      sum->AddOutput(CreateTempOperand());
    }
    if (lane == 0) MoveDependencyInputs(addition, load);
    program_->InsertInstruction(addition, load);
    program_->InsertInstruction(addition, sum);
    // The next lane must see the sum of this one, and the registers do not show that it depends on
    // it.
    if (store != nullptr) {
      AddDependency(OPERAND_DEPENDENCY_LocalMemory, store, load);
    }
    store =
        emit.EmitInto(nullptr, OPCODE_stdm, {mask, address, sum->Output(0)});
  }
  // Later accesses have to wait for the last store, which comes after all the others.
  MoveDependencyOutputs(addition, store);
  RemoveInstruction(addition);
}

// --- Look-up tables

// One look-up can bring neighbouring entries from all partitions. Those behind
// it then have nothing left to do.
void TableLookupLowering::MergeLookups() {
  // Must come before IsOffsetOperandAligned is asked below, which relies on what is known about
  // the alignment of indices.
  InferAlignments(program_);
  Instruction* first = nullptr;
  OffsetOperand first_index;
  Instruction* next;
  for (Instruction* lut = program_->FirstInstruction(); lut != nullptr;
       lut = next) {
    next = program_->NextInstruction(lut);
    if (lut->Opcode() != OPCODE_lut) continue;
    const int32_t partitions = CountTablePartitions(GetIoBufferRecord(lut));
    if (partitions == 1) continue;
    const OffsetOperand index = DecomposeOffsetOperand(lut->Input(kIndex));
    const int64_t distance = index.offset - first_index.offset;
    // A look-up joins if it is 1 to partitions - 1 entries behind the first, in the same block and
    // with the same table, base and modifiers. For four partitions and a first index of 8, this
    // means 9 to 11. A second look-up of 8 itself does not join but starts anew.
    if (first != nullptr && first->block_head() == lut->block_head() &&
        first->modifiers() == lut->modifiers() &&
        AreOperandsEqual(program_, first->Input(0), lut->Input(0)) &&
        first_index.base == index.base && distance >= 1 &&
        distance < partitions) {
      Operand* const known = first->Output(static_cast<int>(distance));
      // Output i belongs to the entry i places behind the first. If nobody has asked for it yet,
      // the place holds null and simply takes the register of this look-up; otherwise uses move to
      // the register that is there.
      if (!known->IsRegister()) {
        SwapOutputs(first, static_cast<int>(distance), lut, 0);
      } else if (!AreImportedTogether(known, lut->Output(0))) {
        ReplaceAllUses(lut->Output(0), known);
      } else {
        continue;
      }
      RemoveInstruction(lut, /*recursive=*/true);
    } else if (IsOffsetOperandAligned(*program_, index, partitions)) {
      for (int32_t i = 1; i < partitions; ++i) {
        lut->AddOutput(CreateNull());
      }
      first = lut;
      first_index = index;
    }
  }
}

void TableLookupLowering::LowerLookup(Instruction* lut,
                                      const ProgramBuffer& buffer) {
  // A look-up that was prepared for merging but found no neighbours has one result and takes the
  // ordinary way.
  if (CountResults(*lut) > 1) return LowerMergedLookup(lut, buffer);
  const int32_t lanes = processor_.lane_group_size();
  const int32_t bits = base::Log2Floor(CountTablePartitions(buffer));
  Operand* const index = AddressOf(lut, lut->Input(kIndex), 1, -buffer.min_z);
  Operand* value;
  if (bits == 0) {
    value = LoadWord(lut, AddressOf(lut, index, 1, buffer.address * lanes));
  } else {
    // How many rows of lane groups the entry is below the lane's own, in the
    // upper bits.
    Operand* const row = Build(
        OPCODE_shl,
        {Build(OPCODE_and, {ReadLaneStatus(kLanePlace), CreateNumber(14)}),
         CreateNumber(15 - bits)});
    Operand* const distance = Build(
        OPCODE_sub, {Build(OPCODE_shl, {index, CreateNumber(16 - bits)}), row});
    // The lower bits have chosen the partition, and the upper ones are the place within it. Index
    // 5 with two bits is word 1.
    Operand* const word =
        Insert(lut, Build(OPCODE_shr, {index, CreateNumber(bits)})->producer());
    Insert(lut, distance->producer());
    value = Gather(lut, bits, distance,
                   AddressOf(lut, word, 1, buffer.address * lanes));
  }
  ReplaceAllUses(lut->Output(0), value);
  RemoveInstruction(lut);
}

// Each lane's word of its group's memory.
Operand* TableLookupLowering::LoadWord(Instruction* lut,
                                       Operand* address) const {
  const int32_t lanes = processor_.lane_group_size();
  Instruction* load;
  // Lanes that agree on the address load together. Otherwise they take turns, with a mask for one
  // lane at a time.
  if (address->IsScalar()) {
    load =
        Emitter(lut).Make(OPCODE_lddm, {0, (int64_t{1} << lanes) - 1, address});
  } else {
    load = MakeLaneMaskedChain(lanes, lut, OPCODE_lddm, address, {});
  }
  load->AddOutput(CreateTempOperand());
  program_->InsertInstruction(lut, load);
  return load->Output(0);
}

// The word at an address of a row further down. Its number is in that many
// upper bits of the distance.
Operand* TableLookupLowering::Gather(Instruction* lut, int32_t bits,
                                     Operand* distance,
                                     Operand* address) const {
  // No bits are left to decide, so the word is in the lane's own group.
  if (bits == 0) return LoadWord(lut, address);
  constexpr int64_t kUpperBit = 1 << 15;
  // What the uppermost bit is worth in rows. With two bits and groups of two rows it is 2 << 1 =
  // 4, and the next bit is worth 2.
  const int64_t rows = int64_t{processor_.lane_group_height} << (bits - 1);
  const auto shift = [lut](Operand* value, int64_t dy) {
    return ShiftRows(lut, value, dy);
  };
  // Moves the next bit to the top, so the recursive calls can test the same position.
  Operand* const rest =
      Insert(lut, Build(OPCODE_shl, {distance, CreateNumber(1)})->producer());
  Operand* const here = Gather(lut, bits - 1, rest, address);
  // Lanes further down do the loading: they receive the address and the remaining distance of the
  // lane above, and the result travels back by as many rows. As both calls go down to the last
  // bit, two bits cost four loads.
  Operand* const below = shift(
      Gather(lut, bits - 1, shift(rest, -rows), shift(address, -rows)), rows);
  // The comparison is unsigned, so it holds exactly if the upper bit is clear. A distance of
  // 0x8000 takes the word from below, 0x4000 the one from here.
  Instruction* const choice = BuildInstruction(
      OPCODE_sel,
      std::vector<Operand*>{
          Build(OPCODE_slt, {distance, CreateNumber(kUpperBit)}), here, below},
      lut->modifiers());
  return Insert(lut, choice);
}

// Reads the words of all partitions and sorts them by their place in the table.
void TableLookupLowering::LowerMergedLookup(Instruction* lut,
                                            const ProgramBuffer& buffer) {
  const int32_t partitions = CountTablePartitions(buffer);
  const int32_t rows = processor_.lane_group_height;
  const auto insert = [lut](Operand* value) {
    return Insert(lut, value->producer());
  };
  const auto shift = [lut](Operand* value, int64_t dy) {
    return ShiftRows(lut, value, dy);
  };
  Operand* const index = AddressOf(lut, lut->Input(kIndex), 1, -buffer.min_z);
  // All entries of a merged look-up have the same word number, since the first index is aligned.
  // Lanes differ in the partition they hold, not in the address.
  Operand* const word = insert(
      Build(OPCODE_shr, {index, CreateNumber(base::Log2Floor(partitions))}));
  Operand* const address =
      AddressOf(lut, word, 1, buffer.address * processor_.lane_group_size());
  Operand* const row =
      insert(Build(OPCODE_shr, {ReadLaneStatus(kLaneY),
                                CreateNumber(base::Log2Floor(rows))}));
  RegisterVector entries(1, OPERAND_REGISTER_Spill);
  for (int32_t i = 0; i < partitions; ++i) {
    // A placeholder for each partition, because the stores below write to a place that is known
    // only when the program runs.
    entries.Add(CreateNull());
  }
  for (int32_t i = 0; i < partitions; ++i) {
    // The address goes i groups down, is used there, and the word comes back up by the same number
    // of rows.
    Operand* const entry =
        shift(LoadWord(lut, shift(address, -i * rows)), i * rows);
    // The partition of the group i places below, and so the entry's position. In group row 3 with
    // four partitions, the turns fill places 3, 0, 1 and 2.
    Operand* const place =
        insert(Build(OPCODE_and, {Build(OPCODE_add, {row, CreateNumber(i)}),
                                  CreateNumber(partitions - 1)}));
    program_->InsertInstruction(
        lut, entries.MakeStoreInPlace(lut, lut->modifiers(), place, entry));
  }
  for (size_t i = 0; i < lut->Outputs().size(); ++i) {
    Operand* const output = lut->Outputs()[i];
    // Places that nobody asked for have null here, and no move is made for them or for results
    // without a reader.
    if (!output->IsRegister() || output->consumers().empty()) continue;
    Operand* const value = CreateOperandLike(output);
    EmitMove(lut, entries.operands()[i], value);
    value->producer()->set_modifiers(lut->modifiers());
    ReplaceAllUses(output, value);
  }
  RemoveInstruction(lut);
}

}  // namespace korvane::translation
