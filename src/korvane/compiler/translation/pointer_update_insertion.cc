/*
 * Makes the program tell each buffer how far its reader and writer have come: after a sheet, after
 * a row of sheets and after the image. Run goes through the buffers and describes each side as a
 * Port. Where a sheet ends exactly where the pointer has to go, a flag on its own transfer moves
 * the pointer, otherwise a consume or commit is inserted behind it. Readers of accumulators are
 * held back behind the writer instead. When all updates are in place, OrderTransfers adds
 * dependencies that keep other transfers on their side of them.
 */
#include "korvane/compiler/translation/pointer_update_insertion.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/compiler/analysis/traversal_info.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;

// The flags of a transfer, from IO_INPUT_FLAGS on, say whether it also moves
// the buffer's pointer along the row, to the next row and to the next image.
using Moves = std::array<bool, 3>;
// A larger move also sets the flags of the smaller ones, so the first flag alone tells whether a
// transfer is an update.
constexpr Moves kAlongRow = {true, false, false};
constexpr Moves kToNextRow = {true, true, false};
constexpr Moves kToNextImage = {true, true, true};

bool HasPaddingPixels(const BufferPadding& padding) {
  // Depends on the order of the enumerators: the methods behind CONSTANT take their values from
  // pixels of the image.
  return padding.method > PaddingMethod::CONSTANT;
}

bool MovesPointer(const Instruction* transfer, int axis = 0) {
  // A flag that is not constant, such as the condition from StopAtBound, counts as a move.
  return transfer->ReadConstantInputOr(IO_INPUT_FLAGS + axis, 1) != 0;
}

Operand* CreateFlag(bool value) {
  return CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant,
                               value ? 1 : 0);
}

// One side of a buffer, as the program uses it.
struct Port {
  const ProgramBuffer* buffer;
  bool is_read;
  const TraversalInfo::BufferAccesses* accesses;
  Moves moved = {};  // By the program itself.
  // Set by MoveAfterSheets when the sheets' own transfers move the pointer. Y reads it for the
  // updates after rows too, so the sheets have to be handled first.
  bool is_implicit = false;

  const base::ImageRegion& region() const { return accesses->region; }
};

class PointerUpdater {
 public:
  explicit PointerUpdater(Program* program)
      : program_(program),
        info_(program),
        loop_x_(FindTraversalLoop(*program, 0)),
        loop_y_(FindTraversalLoop(*program, 1)),
        end_x_(GetBlockHandleTarget(loop_x_)),
        end_y_(GetBlockHandleTarget(loop_y_)) {
    // A loop along the row needs one over the rows around it. Without loops the program works at
    // one place.
    CHECK(loop_x_ == nullptr || loop_y_ != nullptr) << program->name();
  }

  void Run() {
    for (size_t i = 0; i < program_->buffers().size(); ++i) {
      const ProgramBuffer& buffer = program_->buffers()[i];
      // The stage will be disconnected from what the program no longer reads.
      if (buffer.type == IO_INPUT && info_.Reads(i).all.empty()) continue;
      // Both sides are described for each buffer. One that is not used has no accesses, and the
      // methods below leave it alone.
      Port read = MakePort(buffer, /*is_read=*/true, info_.Reads(i));
      Port written = MakePort(buffer, /*is_read=*/false, info_.Writes(i));
      // An accumulator's reader must not pass rows or columns that are still to be written, so its
      // place depends on both sides.
      if (buffer.type == IO_ACCUMULATOR) {
        MoveReaderBehindWriter(read, written);
      } else {
        MoveAfterSheets(&read);
      }
      MoveAfterSheets(&written);
      if (program_->IsOptionSet(kOptionTraversalLoops)) {
        MoveAfterRowsAndImage(read, written);
      }
    }
    // Updates have been inserted at many places, and OrderTransfers works on the program with all
    // of them.
    program_->RenumberInstructions();
    OrderTransfers();
    program_->SetOption(kOptionConsumeAndCommit);
    // Both lists are filled while the buffers are handled, so they are complete only now.
    program_->properties().SetStringProperty(kImplicitUpdateInputBufferList,
                                             implicit_inputs_);
    program_->properties().SetStringProperty(kImplicitUpdateOutputBufferList,
                                             implicit_outputs_);
  }

 private:
  static Port MakePort(const ProgramBuffer& buffer, bool is_read,
                       const TraversalInfo::BufferAccesses& accesses) {
    Port port = {&buffer, is_read, &accesses};
    // One transfer that moves the pointer is enough to leave this kind of move to the program.
    for (const Instruction* access : accesses.all) {
      for (int axis = 0; axis < 3; ++axis) {
        port.moved[axis] |= MovesPointer(access, axis);
      }
    }
    return port;
  }

  // --- Sheet by sheet

  void MoveAfterSheets(Port* port) {
    // Nothing to do if the program moves the pointer along the row itself or has no sheets here.
    if (port->moved[0] || port->accesses->sheets.empty()) return;
    const auto groups = info_.GroupByBaseIteration(*port->accesses);
    // Decided once for all sheets of the port, and before the first update, because Y depends on
    // it.
    port->is_implicit = CanBeImplicit(*port);
    if (port->is_implicit) {
      VLOG(2) << "Do implicit update for "
              << (port->is_read ? "input" : "output") << " buffer "
              << port->buffer->name;
      (port->is_read ? implicit_inputs_ : implicit_outputs_)
          .push_back(port->buffer->name);
    }
    const int32_t first_in_loop = info_.FirstIterationInLoop(*port->accesses);
    for (const auto& [iteration, accesses] : groups) {
      Instruction* const access = accesses.back();
      // Within the loop one update in each round is enough, so only the accesses of the first
      // iteration get one. Groups before or behind the loop each get their own.
      if (iteration != first_in_loop &&
          info_.PhaseOf(access) == TraversalInfo::Phase::kInLoop) {
        continue;
      }
      if (port->is_implicit) {
        // The flag makes the transfer itself move the pointer. For readers the condition on the
        // host's bound is added to it.
        SetInput(access, IO_INPUT_FLAGS, CreateFlag(true));
        if (port->is_read) StopAtBound(access);
      } else {
        MoveBehind(*port, access, iteration);
      }
    }
  }

  void MoveBehind(const Port& port, Instruction* access, int32_t iteration) {
    Instruction* const position = FindPlaceBehind(access);
    // What lies left of the region of the next iteration is no longer needed, so the pointer goes
    // to that region's left edge.
    OffsetOperand x = info_.X(access, iteration + 1);
    x.offset += port.region().left;
    Operand* const enable = access->Input(IO_INPUT_ENABLE);
    // A predicate computed inside an inner block does not exist behind that block. The update then
    // runs unconditionally.
    const bool can_see_enable =
        enable->producer() == nullptr ||
        enable->producer()->block_head() == position->block_head();
    InsertUpdate(port, position, {Materialize(x, position), Y(port, position)},
                 can_see_enable ? enable : CreateFlag(true), kAlongRow);
  }

  // The access, or the outermost block around it in its round.
  Instruction* FindInRound(Instruction* access) const {
    // Climbs until the next block outwards is a traversal loop or there is none.
    while (access->block_head() != nullptr && access->block_head() != loop_x_ &&
           access->block_head() != loop_y_) {
      access = access->block_head();
    }
    return access;
  }

  Instruction* FindPlaceBehind(Instruction* access) const {
    // An access in an inner block may run several times or not at all, so the update goes behind
    // the end of the whole block.
    const Instruction* const in_round = FindInRound(access);
    if (in_round != access) {
      return program_->NextInstruction(GetBlockHandleTarget(in_round));
    }
    // Otherwise the update follows the stall that waits for the transfer. If the first reader is
    // the end of a block instead, the update goes directly in front of it.
    Instruction* const stall = FirstConsumer(access);
    if (stall->Opcode() == OPCODE_stall) {
      return program_->NextInstruction(stall);
    }
    CHECK(IsBlockBoundary(stall)) << *stall;
    return stall;
  }

  bool CanBeImplicit(const Port& port) const {
    const ProgramBuffer& buffer = *port.buffer;
    if (port.is_read && program_->pipeline() != nullptr) {
      // In a pipeline a transfer can move the pointer only if the buffer has no second reader, its
      // writer does not read it, and it is neither LOCAL nor BLOCK_CONSTANTS.
      const PipelineBuffer& shared = *PipelineBufferOf(*program_, buffer.name);
      if (shared.readers().size() > 1 || shared.IsWriterAlsoReader() ||
          shared.kind() == PipelineBuffer::LOCAL ||
          shared.kind() == PipelineBuffer::BLOCK_CONSTANTS) {
        return false;
      }
    }
    // A single sheet that cannot do it makes all updates of this port explicit.
    return std::all_of(
        port.accesses->sheets.begin(), port.accesses->sheets.end(),
        [&](Instruction* access) { return CanMoveItself(port, access); });
  }

  // Whether the next step along the row has some of the same elements.
  bool SharesElements(const BufferAxis& x) const {
    // With blocks of 16 and a divisor of 32, 16 % 32 leaves 16, so two steps share elements. With
    // a divisor of 2 the step is 8 whole elements and nothing is left.
    return program_->traversal_method().block_width * x.scale % x.divisor != 0;
  }

  // Whether the sheet ends where the pointer has to go.
  bool CanMoveItself(const Port& port, Instruction* access) const {
    const ProgramBuffer& buffer = *port.buffer;
    // A transfer in an inner block does not run exactly once in each round, and a dynamic id does
    // not name one buffer. Readers with a divisor of 2 or more, and writers whose steps share
    // elements, need a separate update too.
    if (FindInRound(access) != access || HasDynamicBufferId(access) ||
        (port.is_read ? buffer.x.divisor >= 2 : SharesElements(buffer.x))) {
      return false;
    }
    const base::ImageRegion& region = port.region();
    if (loop_x_ != nullptr && region.IsValid() &&
        loop_x_->HasConstantInput(kLoopStep)) {
      // The next step still needs some columns if the region is wider than the step: -1 to 16 are
      // 18 columns for a step of 16.
      if (loop_x_->ReadConstantInput(kLoopStep) <
          region.right - region.left + 1) {
        return false;
      }
    } else if (port.is_read && buffer.x.min_offset != buffer.x.max_offset) {
      // Without a constant step to compare, a reader's offsets must all be the same.
      return false;
    }
    // The transfer moves the pointer to its own end, so its right and bottom edges must be those
    // of the whole region. Readers with padding from pixels need the limit that ClampForPadding
    // sets on separate updates.
    const base::ImageRegion sheet = info_.RegionInBaseIteration(access);
    return region.right == sheet.right && region.bottom == sheet.bottom &&
           !(port.is_read &&
             HasPaddingPixels(GetBufferPadding(*program_, buffer.name)));
  }

  // --- Accumulators. Their reader must stay behind what is still written.

  void MoveReaderBehindWriter(const Port& read, const Port& written) {
    if (read.moved[0] || read.accesses->sheets.empty()) return;
    // The write offset below is computed from this region.
    CHECK(written.region().IsValid()) << *read.buffer;
    const int32_t first_read = info_.FirstIterationInLoop(*read.accesses);
    const int32_t first_write = info_.FirstIterationInLoop(*written.accesses);
    const int64_t stride = program_->traversal_method().block_width;
    // Each offset says how far that side is done after a round, from the loop counter. With a
    // stride of 16 and left edges of 0, a first read in iteration 0 gives 16 * 1 = 16, and a first
    // write in iteration -1 gives 16 * 0 = 0.
    const int64_t read_offset = stride * (first_read + 1) + read.region().left;
    const int64_t write_offset =
        stride * (first_write + 1) + written.region().left;
    VLOG(2) << "Inserting pointer updates for accumulator buffer "
            << read.buffer->name;
    VLOG(2) << "  min input iter " << first_read << ", min output iter "
            << first_write;
    VLOG(2) << "  input region " << read.region() << ", output region "
            << written.region();
    VLOG(2) << "  stride x " << stride << ", input offset " << read_offset
            << ", output offset " << write_offset;
    OffsetOperand x = info_.X(read.accesses->sheets.front(), 0);
    // In the loop the counter is the base. Without one, the position of the first sheet takes its
    // place.
    if (loop_x_ != nullptr) x = {loop_x_->Output(kLoopCounter), 0};
    // The smaller offset wins: with 16 for reading and 0 for writing, the pointer stays at the
    // counter, because the columns from there on are still to be written.
    x.offset += std::min(read_offset, write_offset);

    const auto groups = info_.GroupByBaseIteration(*written.accesses);
    // The first store of the first group from that iteration on. The update has to wait for its
    // stall.
    const Instruction* const store = groups.lower_bound(first_write)->second[0];
    Instruction* stall = FirstConsumer(store);
    Instruction* position =
        end_x_ != nullptr ? end_x_ : program_->LastInstruction();
    if (store->block_head() == loop_x_ && stall->Opcode() != OPCODE_stall) {
      // The last store ends behind the loop.
      stall = GetStallOfIoInstruction(store);
      position = program_->NextInstruction(stall);
      x.offset -= stride;
    }
    Instruction* const update = InsertUpdate(
        read, position, {Materialize(x, position), Y(read, position)},
        CreateFlag(true), kAlongRow);
    // Being placed later in the program is not enough. The dependency keeps the update behind the
    // end of the store when instructions are moved.
    AddGenericDependency(stall, update);
  }

  // --- Rows and images

  void MoveAfterRowsAndImage(const Port& read, const Port& written) {
    CHECK(loop_x_ != nullptr && loop_y_ != nullptr) << program_->name();
    std::vector<const Port*> ports;
    const ProgramBufferType type = read.buffer->type;
    if (type == IO_INPUT || type == IO_ACCUMULATOR) ports.push_back(&read);
    if (type == IO_OUTPUT || type == IO_ACCUMULATOR) ports.push_back(&written);
    // What is read from rows that were written later must not go first.
    const bool reads_first = read.region().IsValid() &&
                             written.region().IsValid() &&
                             read.region().bottom < written.region().top;
    if (!reads_first) std::reverse(ports.begin(), ports.end());
    for (const Port* port : ports) {
      if (port->moved[1]) continue;
      // Each update goes in front of the end of the loop, so the order of the ports is their order
      // in the program. The next row begins at column 0 again.
      InsertUpdate(*port, end_y_, {CreateZero(), Y(*port, end_y_)},
                   CreateFlag(true), kToNextRow);
    }
    // At the end of the image the writer goes first, whatever the order was for the rows.
    if (ports.size() == 2 && ports.front() == &read) {
      std::reverse(ports.begin(), ports.end());
    }
    for (const Port* port : ports) {
      if (port->moved[2]) continue;
      InsertUpdate(*port, FindEndOfImage(), {CreateZero(), CreateZero()},
                   CreateFlag(true), kToNextImage);
    }
  }

  Instruction* FindEndOfImage() {
    Instruction* end = program_->LastInstruction();
    // Updates are inserted in front of an instruction, so a program that ends with the loop gets a
    // def behind it. A second call finds that def and adds no other.
    if (end == end_y_) {
      end = CreateInstruction(loop_y_, OPCODE_def);
      program_->AttachInstruction(end_y_, end);
    }
    CHECK(end->block_head() == loop_y_->block_head()) << *end;
    return end;
  }

  // --- Places in the image

  struct Place {
    Operand* x;
    Operand* y;
  };

  static Operand* CreateZero() {
    return CreateConstantOperand(OPERAND_CONSTANT_Zero);
  }

  static Operand* Materialize(const OffsetOperand& form, Instruction* before) {
    return CreateAddressCalculation(before, form.base, 1, form.offset);
  }

  // The first row that is still needed when this row of sheets is done. Where a
  // sheet's own transfer moves the pointer, it is the row behind the sheet,
  // also if later positions share the last one.
  Operand* Y(const Port& port, Instruction* before) const {
    // A reader with separate updates goes to the top of the region one step down: with steps of 4
    // rows and a region from -1 to 4, that is y + 3. A writer whose region ends at row 3 goes to y
    // + 4, one behind it.
    const bool keeps_rows = port.is_read && !port.is_implicit;
    OffsetOperand y = info_.Y(keeps_rows ? 1 : 0);
    y.offset += keeps_rows ? port.region().top
                           : port.region().bottom +
                                 (port.is_read ? port.buffer->y.divisor : 1);
    return Materialize(y, before);
  }

  static Operand* Compute(Instruction* before, Opcode opcode, Operand* a,
                          Operand* b) {
    return Emitter(before, InstructionModifiers::Signed16())(opcode, {a, b});
  }

  // Readers also need the last columns and rows for what lies behind the image.
  Operand* ClampForPadding(const ProgramBuffer& buffer, const char* edge,
                           Operand* coordinate, Instruction* before) const {
    const BufferPadding padding = GetBufferPadding(*program_, buffer.name);
    if (!HasPaddingPixels(padding)) return coordinate;
    // From MIRROR_IMAGE on the number of pixels to keep comes from a symbol for this edge, for the
    // methods before it from the padding itself.
    Operand* const amount =
        padding.method >= PaddingMethod::MIRROR_IMAGE
            ? program_->GetPaddingSymbolOperand(buffer.name, edge)
            : program_->GetConstantOperand(padding.value_or_period);
    Operand* const last =
        Compute(before, OPCODE_sub,
                program_->GetIoSymbolOperand(buffer.name, edge, true), amount);
    // If the edge is 99 and 2 pixels are to be kept, the pointer stops at 97, although 98 would be
    // its turn.
    return Compute(before, OPCODE_min, coordinate, last);
  }

  // --- Updates

  Instruction* InsertUpdate(const Port& port, Instruction* position,
                            Place place, Operand* enable, const Moves& moves) {
    const ProgramBuffer& buffer = *port.buffer;
    // After the image nothing has to be kept, so only moves within it are limited. On the way to
    // the next row x is 0 and just y needs the limit.
    if (port.is_read && !moves[2]) {
      if (!moves[1]) {
        place.x = ClampForPadding(buffer, "right", place.x, position);
      }
      place.y = ClampForPadding(buffer, "bottom", place.y, position);
    }
    IoInstructionOperands operands;
    operands.buffer = program_->GetSymbolOperand(buffer.name);
    operands.x = place.x;
    operands.y = place.y;
    operands.z = CreateNull();
    operands.enable = enable;
    for (int axis = 0; axis < 3; ++axis) {
      operands.flags[axis] = CreateFlag(moves[axis]);
    }
    InstructionModifiers modifiers;
    if (buffer.IsFractional()) modifiers.Add(INSTRUCTION_MODIFIER_raw);
    Instruction* const update =
        MakeIoInstruction(position,
                          port.is_read ? OPCODE_consume : OPCODE_commit,
                          modifiers, operands)
            .io;
    update->set_source_line(position->source_line());
    // Comes after y has been limited, because the bound is compared with the y that the update
    // really has.
    if (port.is_read && !moves[2]) StopAtBound(update);
    return update;
  }

  // A reader's pointer begins to move only when it comes to the image that the
  // host has told.
  void StopAtBound(Instruction* update) {
    const bool is_consume = update->Opcode() == OPCODE_consume;
    // The y of a consume is already the new place. A sheet's own transfer gives its top, so the
    // height is added to get the row behind it.
    Operand* const next_top =
        is_consume ? update->Input(IO_INPUT_Y)
                   : Compute(update, OPCODE_add, update->Input(IO_INPUT_Y),
                             update->Input(IO_INPUT_HEIGHT));
    const ProgramBuffer& buffer = GetIoBufferRecord(update);
    Operand* condition = Compute(
        update, OPCODE_sle,
        program_->GetSymbolOperand(common::software::MakeUpdateBoundSymbolName(
            program_->name(), buffer.name, "top")),
        next_top);
    // A consume can be left out as a whole. A sheet must still be read, so only its flag depends
    // on the bound.
    const int enable = is_consume ? IO_INPUT_ENABLE : IO_INPUT_FLAGS;
    if (!update->HasConstantInput(enable)) {
      // A condition that is already there must hold as well. A constant is simply replaced.
      condition =
          Compute(update, OPCODE_pand, update->Input(enable), condition);
    }
    SetInput(update, enable, condition);
    // The input behind it gets the same condition if it is a constant 1, so that it does not stay
    // set where the first is not.
    if (update->HasConstantInput(enable + 1) &&
        update->ReadConstantInput(enable + 1) == 1) {
      SetInput(update, enable + 1, condition);
    }
  }

  // --- Order

  // What a buffer's pointer has passed is gone: transfers stay on their side of
  // each update.
  void OrderTransfers() {
    struct Buffer {
      Instruction* last_update = nullptr;
      std::vector<Instruction*> transfers;  // Since then.
    };
    std::map<int64_t, Buffer> buffers;
    const auto order = [](Instruction* first, Instruction* second) {
      AddDependencyAtCommonLevel(OPERAND_DEPENDENCY_GlobalMemory, first,
                                 second);
    };
    for (Instruction* transfer : program_->instructions()) {
      if (!IsSheetIo(transfer)) continue;
      // With a dynamic id a transfer may belong to several buffers, and it is ordered for each of
      // them.
      for (const int64_t index : GetCandidateBufferIndices(transfer)) {
        Buffer& buffer = buffers[index];
        order(buffer.last_update, transfer);
        // An update waits for what came since the last one, and later transfers wait for the
        // update. For two loads, a consume and a third load this gives edges from both loads to
        // the consume and from there to the third. The two loads are not ordered between
        // themselves here.
        if (MovesPointer(transfer)) {
          for (Instruction* earlier : buffer.transfers)
            order(earlier, transfer);
          buffer.transfers.clear();
          buffer.last_update = transfer;
        } else {
          buffer.transfers.push_back(transfer);
        }
      }
    }
  }

  Program* const program_;
  const TraversalInfo info_;
  Instruction* const loop_x_;  // Null if the program works at one place.
  Instruction* const loop_y_;
  // Found from the loops, so both have to be declared behind them.
  Instruction* const end_x_;
  Instruction* const end_y_;
  std::vector<std::string> implicit_inputs_;
  std::vector<std::string> implicit_outputs_;
};

}  // namespace

void PointerUpdateInsertion::Translate() { PointerUpdater(program_).Run(); }

}  // namespace korvane::translation
