#ifndef KORVANE_HOST_SW_API_ADDING_GRAPH_H_
#define KORVANE_HOST_SW_API_ADDING_GRAPH_H_

#include <cstdint>
#include <vector>

#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/simulated_device.h"

namespace imx_internal {

// A simulated image processor with a graph for tests, which adds the parameter
// "amount" to all pixels:
//
//   AddingGraph adding;
//   ImxJob* const job = adding.MakeJob();
//   adding.FillInput();
//   adding.Set("amount", 1, job);
//   EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
//   EXPECT_THAT(adding.TakeDifference(), Each(1));
//
// Its images are twice as wide as what the graph was compiled for, so it cuts
// them into two stripes. "scale_x" may only be 1.
class AddingGraph {
 public:
  static constexpr int32_t kWidth = 1280;

  using Place = SimulatedDevice::Place;

  explicit AddingGraph(Place place = Place::kHere, int32_t height = 32);
  ~AddingGraph();
  AddingGraph(const AddingGraph&) = delete;
  AddingGraph& operator=(const AddingGraph&) = delete;

  korvane::SimulatedIpu& ipu() { return device_.ipu(); }
  // Of the linked chip.
  ipu::SimulatedCommandProcessor& processor() { return device_.processor(); }
  // What does the work.
  static korvane::SimulatedIpu::ProgramRunner MakeProgramRunner();

  ImxDevice* device() const { return device_.get(); }
  ImxCompiledGraph* graph() const { return graph_; }
  ImxDeviceBuffer* input() const { return buffers_[0]; }
  ImxDeviceBuffer* output() const { return buffers_[1]; }

  // With its buffers. The caller deletes it.
  ImxJob* MakeJob();
  // The input, and the output.
  std::vector<ImxTransferNodeBinding> MakeBindings() const;
  static ImxError Set(const char* name, int16_t value, ImxJob* job);

  void FillInput();
  // What was added to each pixel. Clears the output.
  std::vector<uint16_t> TakeDifference();

 private:
  SimulatedDevice device_;
  const int32_t num_pixels_;
  ImxNode* nodes_[2];
  ImxCompiledGraph* graph_ = nullptr;
  ImxDeviceBuffer* buffers_[2];
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_ADDING_GRAPH_H_
