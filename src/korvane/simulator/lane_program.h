#ifndef KORVANE_SIMULATOR_LANE_PROGRAM_H_
#define KORVANE_SIMULATOR_LANE_PROGRAM_H_

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "korvane/compiler/representation/program.h"
#include "korvane/simulator/lane_processor.h"
#include "korvane/simulator/sheet_generator_transfer.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_units.h"

namespace korvane {

// A program that runs on the lanes of a simulated image processor's stencil
// processor, instruction by instruction. It sees the memories that the host has
// filled, and the line buffers through sheet generators. When it ends, all line
// buffers are done that it has read or written.
class LaneProgram {
 public:
  // The processor must outlive it.
  LaneProgram(int32_t stp_id, SimulatedProcessor* stp,
              std::shared_ptr<Program> program);

  // Goes on until it ends or has to wait. A program with a fault waits for
  // ever, and the log says why.
  SimulatedProgramState Work(SimulatedUnits* units);

 private:
  // Sees transfers begin.
  class Lanes final : public LaneProcessor {
   public:
    explicit Lanes(const ProcessorConfig& config, LaneProgram* owner)
        : LaneProcessor(config), owner_(*owner) {}
    void StartIo(int32_t channel, const int64_t (&place)[3],
                 const IoFlags& flags) override;

   private:
    LaneProgram& owner_;
  };

  struct LineBufferId {
    int32_t pool_id, line_buffer_id;
    int32_t read_pointer;  // Or -1 for one that it writes.
    bool operator<(const LineBufferId& other) const;
  };

  void ShowMemories();
  void StoreMemories();
  void StoreRegisters();
  bool IsAtEnd() const;

  SheetGeneratorTransfer ReadSheetGenerator(
      int32_t channel, const SheetGeneratorTransfer::Place& place);
  // A transfer takes place when somebody waits for it. False as long as the
  // line buffer isn't ready.
  bool FinishTransfer(int32_t channel);
  bool FinishAllTransfers();
  LineBufferId IdOf(const SheetGeneratorTransfer& transfer);
  bool WillWrite(const LineBufferId& id);
  SimulatedLineBuffer* FindReady(const SheetGeneratorTransfer& transfer);
  void ReleaseLineBuffers();
  void Fail(const std::string& why);

  SimulatedProcessor& stp_;
  const std::shared_ptr<Program> program_;
  Lanes lanes_;
  SimulatedUnits* units_ = nullptr;                      // While it works.
  std::map<int32_t, SheetGeneratorTransfer> transfers_;  // By channel.
  std::map<LineBufferId, SimulatedLineBuffer*> used_;
  std::map<LineBufferId, LineBufferPointer> pointers_;
  std::optional<std::set<LineBufferId>> written_;  // Once somebody asks.
  bool is_rehearsal_ = false;
  bool is_interrupted_ = false;
  std::string failure_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_LANE_PROGRAM_H_
