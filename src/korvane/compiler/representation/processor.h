#ifndef KORVANE_COMPILER_REPRESENTATION_PROCESSOR_H_
#define KORVANE_COMPILER_REPRESENTATION_PROCESSOR_H_

#include <cstdint>
#include <functional>
#include <string>
#include <utility>

#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/memory.h"
#include "korvane/interfaces/hardware/hw_config.h"

namespace korvane {

class Instruction;
class IoModel;
class Processor;
class Program;

// For whom an instruction runs or an operand is read: one lane of a processor,
// or its scalar unit.
struct ExecutionContext {
  static constexpr int32_t kScalar = -32768;

  Processor* processor = nullptr;
  int32_t x = kScalar;
  int32_t y = kScalar;
};

// What programs read and write besides registers.
enum DataMemory : int32_t {
  DATA_MEMORY_LOCAL,           // load, store, daadd
  DATA_MEMORY_CONSTANT_TABLE,  // ldc
  DATA_MEMORY_LOOKUP_TABLE,    // lut
  DATA_MEMORY_ACCUMULATOR,     // aadd
  DATA_MEMORY_INPUT,
  DATA_MEMORY_OUTPUT,
  DATA_MEMORY_SCALAR,  // ldu, stu
  DATA_MEMORY_VECTOR,  // ldp, stp: each lane has its own.
  DATA_MEMORY_COUNT,
};

struct ProcessorConfig {
  int32_t id = 1;
  int32_t lanes_x = -1;
  int32_t lanes_y = -1;
  // Lanes around the array, which hold what its edges see of their neighbours.
  // The array is a ring with them: behind the last one comes lane 0.
  int32_t halo_x = 0;
  int32_t halo_y = 0;
  // How far away a neighbour can be.
  int32_t max_offset_x = 4;
  int32_t max_offset_y = 4;
  // Lanes of a group see each other's memory.
  int32_t lane_group_width = 1;
  int32_t lane_group_height = 1;
  common::hardware::IsaVersion isa_version =
      common::hardware::IsaVersion::TAVIK;
};

// What a transfer is told besides its values. Some do without the last ones.
struct IoFlags {
  bool flag[3] = {};
  bool check = false;
  bool non_blocking = false;
  bool raw = false;
  bool flip_x = false;
  bool flip_y = false;
};

// A simulated stencil processor as its instructions see it: memories, lanes, a
// position in the image, and the course of the program. By itself it has
// neither lanes nor registers, which is enough to compute constants. Who
// derives from it brings the rest; see StencilProcessor for running programs.
class Processor {
 public:
  static constexpr int32_t kDimensions = 2;

  explicit Processor(Program* program, const ProcessorConfig& config = {})
      : config_(config), program_(program) {}
  Processor(const Processor&) = delete;
  Processor& operator=(const Processor&) = delete;
  virtual ~Processor() = default;

  Program* GetProgram() const { return program_; }
  const ProcessorConfig& config() const { return config_; }

  // --- Storage. Never null.

  virtual Memory* GetMemory(RegisterType type);
  virtual Memory* GetDataMemory(DataMemory memory);

  // --- Place in the image

  // The image coordinates of lane (0, 0).
  void SetPosition(int64_t x, int64_t y);
  void MoveAlong(int32_t dimension, int64_t position);
  int64_t GetPosition(int32_t dimension) const;
  // How far a lane is from lane (0, 0) there. The second half of the halo is
  // left of it, or above.
  int64_t LaneOffset(int32_t dimension, int32_t lane) const;
  // Whether that is where the image begins.
  void SetIsFirst(bool x, bool y);
  bool IsFirst(int32_t dimension) const;

  // --- Lanes are numbered group by group, and row by row within each.

  int64_t LaneIndex(const ExecutionContext& context) const;
  ExecutionContext LaneContext(int64_t index);
  int64_t LanesPerGroup() const;
  // A mask has one bit for each lane of a group.
  bool IsLaneEnabled(const ExecutionContext& context, int64_t mask) const;

  // --- The course of the program, as addresses of instructions

  // The one that runs, or -1.
  int64_t current_pc() const { return current_pc_; }
  // The one that ran before it.
  int64_t previous_pc() const { return previous_pc_; }
  // The one that comes next.
  int64_t pc() const { return pc_; }
  void Jump(int64_t address) { pc_ = address; }
  // One more instruction runs before the jump.
  void JumpDelayed(int64_t address) { delayed_jump_ = address; }

  // The instruction has to wait: it runs again in the next step. Until then,
  // no other lane does anything.
  void Stall() { is_stalled_ = true; }
  bool is_stalled() const { return is_stalled_; }
  void Halt() { is_halted_ = true; }
  bool is_halted() const { return is_halted_; }
  void FailAssertion(const std::string& text);
  bool has_failed_assertion() const { return has_failed_assertion_; }
  // An instruction cannot do what it is asked to, as when it divides by 0. Ends
  // the process unless a processor knows better. Then its result is void.
  virtual void Refuse(const Instruction& instruction, const std::string& why);

  // An instruction has run for a lane or the scalar unit.
  virtual void OnExecuted(const Instruction& /*instruction*/) {}

  // --- What is around the processor. Without an I/O model, transfers do
  // nothing.

  IoModel* io_model() const { return io_model_; }
  void set_io_model(IoModel* model) { io_model_ = model; }
  virtual void StartIo(int32_t /*channel*/, const int64_t (&/*values*/)[3],
                       const IoFlags& /*flags*/) {}
  // Two bits for each of the channels 0 to 7.
  virtual int32_t GetChannelStatus(int32_t /*channel*/) { return 0; }
  // A stall has seen this interlock open.
  virtual void OnInterlockRelease(int32_t /*interlock*/) {}
  using InterruptCallback = std::function<void(int32_t value)>;
  void set_interrupt_callback(InterruptCallback callback) {
    interrupt_callback_ = std::move(callback);
  }
  const InterruptCallback& interrupt_callback() const {
    return interrupt_callback_;
  }
  // What the program writes for its developers. By default, to the standard
  // output.
  virtual void Print(const std::string& text);

 protected:
  static constexpr int64_t kNoAddress = -1;

  const ProcessorConfig config_;
  Program* program_;

  int64_t pc_ = 0;
  int64_t current_pc_ = kNoAddress;
  int64_t previous_pc_ = kNoAddress;
  int64_t delayed_jump_ = kNoAddress;
  bool is_stalled_ = false;
  bool is_halted_ = false;
  bool has_failed_assertion_ = false;

 private:
  int64_t position_[kDimensions] = {};
  bool is_first_[kDimensions] = {};
  IoModel* io_model_ = nullptr;
  InterruptCallback interrupt_callback_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROCESSOR_H_
