#ifndef KORVANE_COMPILER_REPRESENTATION_PROCESSOR_H_
#define KORVANE_COMPILER_REPRESENTATION_PROCESSOR_H_

#include <cstdint>

#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/memory.h"

namespace korvane {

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

struct ProcessorConfig {
  int32_t id = 1;
  int32_t lanes_x = -1;
  int32_t lanes_y = -1;
  // Lanes around the array, which hold what its edges see of their neighbours.
  int32_t halo_x = 0;
  int32_t halo_y = 0;
  // How far away a neighbour can be.
  int32_t max_offset_x = 4;
  int32_t max_offset_y = 4;
};

// A simulated stencil processor. By itself it has neither lanes nor registers:
// that is enough to compute constants. Who derives from it brings the rest.
class Processor {
 public:
  static constexpr int32_t kDimensions = 2;

  explicit Processor(Program* program, const ProcessorConfig& config = {})
      : program_(program), config_(config) {}
  Processor(const Processor&) = delete;
  Processor& operator=(const Processor&) = delete;
  virtual ~Processor() = default;

  Program* GetProgram() const { return program_; }
  const ProcessorConfig& config() const { return config_; }

  // The registers of a type. Never null.
  virtual Memory* GetMemory(RegisterType type);

  // The image coordinates of lane (0, 0).
  void SetPosition(int64_t x, int64_t y);
  int64_t GetPosition(int32_t dimension) const;

  // Lanes are numbered group by group, and row by row within each.
  virtual int32_t LaneGroupWidth() const { return 1; }
  virtual int32_t LaneGroupHeight() const { return 1; }
  int64_t LaneIndex(const ExecutionContext& context) const;

 private:
  Program* program_;
  ProcessorConfig config_;
  int64_t position_[kDimensions] = {};
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROCESSOR_H_
