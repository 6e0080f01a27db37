#ifndef KORVANE_SIMULATOR_LANE_PROCESSOR_H_
#define KORVANE_SIMULATOR_LANE_PROCESSOR_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "korvane/compiler/execution/io_model.h"
#include "korvane/compiler/execution/stencil_processor.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/simulator/sheet_transfers.h"
#include "korvane/simulator/sparse_memory.h"
#include "util/task/status.h"

namespace korvane {

// A stencil processor for tests. It has registers and memories of any size, and
// reports as an error what real programs must not do:
//
//   LaneProcessor processor(LaneProcessor::ConfigForLanes(4, 4));
//   processor.GetDataMemory(DATA_MEMORY_INPUT)->set_source(...);
//   const util::Status status = processor.Run(program.get());
//   processor.GetDataMemory(DATA_MEMORY_OUTPUT)->Contents();
//
// In images, (0, 0) is the element at the processor's position. Sheets are
// moved unless there is another I/O model.
class LaneProcessor : public StencilProcessor {
 public:
  explicit LaneProcessor(const ProcessorConfig& config);
  static ProcessorConfig ConfigForLanes(int32_t lanes_x, int32_t lanes_y);

  SparseMemory* GetMemory(RegisterType type) override;
  SparseMemory* GetDataMemory(DataMemory memory) override;

  // Until the program terminates. Fails if it reads what nothing wrote, asks
  // for the impossible, fails an assertion or takes more steps.
  util::Status Run(Program* program, int64_t max_steps = 1'000'000);
  // As if nothing had written them. Data memories stay.
  void ClearRegisters();
  // What the program did wrong first. Then the processor has halted.
  const std::string& fault() const { return fault_; }
  // How many steps the last run took.
  int64_t steps() const { return steps_; }

  // What the program printed.
  const std::string& printed() const { return printed_; }

  void Refuse(const Instruction& instruction, const std::string& why) override;
  void OnInterlockRelease(int32_t interlock) override {
    transfers_.Finish(interlock);
  }
  void Print(const std::string& text) override { printed_ += text; }

 private:
  void AddFault(const std::string& message);

  std::vector<std::unique_ptr<SparseMemory>> registers_;  // By RegisterType.
  std::vector<std::unique_ptr<SparseMemory>> memories_;   // By DataMemory.
  SheetTransfers transfers_;
  int64_t steps_ = 0;
  std::string fault_;  // The first one.
  std::string printed_;
};

// An I/O model that only writes down what it was asked for.
class IoRecorder final : public IoModel {
 public:
  void Handle(const IoRequest& request) override {
    requests.push_back(request);
  }

  std::vector<IoRequest> requests;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_LANE_PROCESSOR_H_
