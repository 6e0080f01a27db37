#ifndef KORVANE_COMPILER_REPRESENTATION_IO_INSTRUCTION_H_
#define KORVANE_COMPILER_REPRESENTATION_IO_INSTRUCTION_H_

#include <cstdint>
#include <string_view>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program_buffer.h"

// Instructions that move data between buffers and the processor. Their input 0
// says which buffer. A transfer goes on while the program does, until a stall
// waits for its interlock:
//
//   ldsheet interlock5, s2 <- __in, x, y, 0, spt, spf, spf, spf, 0, 0, 20, 20,
//       2, 2;
//   stall s2 <- interlock5, s2;
namespace korvane {

// The inputs of ldvec, stvec, ldsheet and stsheet. consume and commit end with
// the flags.
enum IoInput : int32_t {
  IO_INPUT_BUFFER = 0,
  IO_INPUT_X = 1,
  IO_INPUT_Y = 2,
  IO_INPUT_Z = 3,
  IO_INPUT_ENABLE = 4,
  IO_INPUT_FLAGS = 5,  // Three.
  IO_INPUT_SKIP_X = 8,
  IO_INPUT_SKIP_Y = 9,
  IO_INPUT_WIDTH = 10,
  IO_INPUT_HEIGHT = 11,
  IO_INPUT_SHIFT_X = 12,
  IO_INPUT_SHIFT_Y = 13,
  IO_INPUT_EXTRA = 14,  // What is stored.
};

// The inputs of input, output, aadd and aaddfp. At position p, they use the
// element (scale * p + offset) / divisor of each axis.
enum GridInput : int32_t {
  GRID_INPUT_BUFFER = 0,
  GRID_INPUT_X = 1,  // Four: see GridCoordinate.
  GRID_INPUT_Y = 5,  // The same.
  GRID_INPUT_Z = 9,
  GRID_INPUT_VALUE = 10,  // What is stored.
};
enum GridCoordinate : int32_t {
  GRID_POSITION = 0,
  GRID_SCALE = 1,
  GRID_OFFSET = 2,
  GRID_DIVISOR = 3,
};

// ldvec, stvec, ldsheet, stsheet, consume, commit.
bool IsSheetIo(const Instruction* instruction);

// --- Its buffer. A stall stands for the transfer that it waits for.

// The place in the program's table.
int64_t GetIoBufferIndex(const Instruction* instruction);
ProgramBuffer& GetIoBufferRecord(const Instruction* instruction);
// All that read, write or add to a buffer, before they become transfers.
std::vector<Instruction*> FindHighLevelAccesses(const Program& program,
                                                std::string_view buffer_name);
// Whether a sel chooses the buffer at run time.
bool HasDynamicBufferId(const Instruction* instruction);
// All between which it chooses, or the one.
std::vector<int64_t> GetCandidateBufferIndices(const Instruction* instruction);
std::vector<ProgramBuffer*> GetCandidateBuffers(const Instruction* instruction);
// Stands for all candidates, whose configurations must be the same.
ProgramBuffer& GetIoBufferConfiguration(const Instruction* instruction);

// --- Its rectangle and flags

struct IoRectangle {
  int32_t skip_x;
  int32_t skip_y;
  int32_t width;
  int32_t height;
};
// The defaults stand for what is only known at run time.
IoRectangle GetIoRectangle(const Instruction* instruction,
                           int32_t default_width, int32_t default_height);

// Flags that may hold.
bool HasNonZeroIoFlags(const Instruction* instruction);
bool HasOnlyFirstIoFlag(const Instruction* instruction);
bool HasFirstTwoIoFlags(const Instruction* instruction);

// --- Its stall

// What writes its first input, and what first reads its first output.
Instruction* ProducerOfFirstInput(const Instruction* instruction);
Instruction* FirstConsumer(const Instruction* instruction);
// Also behind the blocks around the transfer.
Instruction* GetStallOfIoInstruction(const Instruction* instruction);
// Makes a new stall wait for the instruction. The caller links it.
Instruction* AddInterlockStall(Instruction* instruction);

// --- New transfers

// In the order of IoInput. Null stands for the default: 0, or "enabled". Those
// without one are marked.
struct IoInstructionOperands {
  Operand* buffer = nullptr;  // Needed.
  Operand* x = nullptr;       // Needed.
  Operand* y = nullptr;       // Needed.
  Operand* z = nullptr;
  Operand* enable = nullptr;
  Operand* flags[3] = {};
  Operand* skip_x = nullptr;
  Operand* skip_y = nullptr;
  Operand* width = nullptr;   // Needed, but not by consume and commit.
  Operand* height = nullptr;  // The same.
  Operand* shift_x = nullptr;
  Operand* shift_y = nullptr;

  RegisterType output_type = OPERAND_REGISTER_NONE;
  int32_t output_count = 0;
  std::vector<Operand*> extra_inputs;
};

struct StalledIo {
  Instruction* io;
  // Its outputs are the data.
  Instruction* stall;
};
// Links both before the reference.
StalledIo MakeIoInstruction(Instruction* reference, Opcode opcode,
                            const InstructionModifiers& modifiers,
                            const IoInstructionOperands& operands);

// One instruction for each lane, which has a mask as its second input. Each
// passes its result on to the next as the first input. All but the last are
// linked before the reference; the last one still needs an output. Null without
// lanes.
Instruction* MakeLaneMaskedChain(int32_t lanes, Instruction* reference,
                                 Opcode opcode, Operand* value,
                                 const std::vector<Operand*>& extra_inputs);

// Registers that live in memory and are found by a number that may only be
// known at run time.
class RegisterVector {
 public:
  // Without a type, the first element decides.
  explicit RegisterVector(int32_t stride = 1,
                          korvane::RegisterType type = OPERAND_REGISTER_NONE)
      : register_type_(type), stride_(stride) {}

  const std::vector<Operand*>& operands() const { return operands_; }
  korvane::RegisterType RegisterType() const { return register_type_; }
  // Between the addresses of neighbours.
  int32_t stride() const { return stride_; }

  // All must have one type. Nulls stand for elements that nobody uses.
  void Add(Operand* operand);

  // The new instructions of these functions have outputs, and are the caller's
  // to link. Lanes that the mask leaves out get the default.
  Instruction* MakeLoad(const Instruction* reference,
                        const InstructionModifiers& modifiers,
                        Operand* default_value, int64_t lane_mask,
                        Operand* address) const;
  Instruction* MakeLoadOrZero(const Instruction* reference,
                              const InstructionModifiers& modifiers,
                              Operand* address) const;
  // The target holds what this vector does with one element changed.
  Instruction* MakeStore(const Instruction* reference,
                         const InstructionModifiers& modifiers,
                         const RegisterVector& target, Operand* address,
                         Operand* value) const;
  // From then on, the elements are new registers.
  Instruction* MakeStoreInPlace(const Instruction* reference,
                                const InstructionModifiers& modifiers,
                                Operand* address, Operand* value);

 private:
  std::vector<Operand*> operands_;
  korvane::RegisterType register_type_;
  int32_t stride_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_IO_INSTRUCTION_H_
