#ifndef KORVANE_SIMULATOR_SIMULATED_TRANSFER_H_
#define KORVANE_SIMULATOR_SIMULATED_TRANSFER_H_

#include <cstddef>
#include <memory>

#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/software/buffer_description.h"
#include "korvane/simulator/simulated_units.h"

namespace korvane {

// One transfer of a DMA channel, between an image in memory and a line buffer
// or a processor. In line buffers, pixels have 16 bits.
//
// The memory is a shared one, or else the user's own: then it is copied when
// the transfer starts, and ReadBack() fetches the result.
class SimulatedTransfer {
 public:
  explicit SimulatedTransfer(const common::hardware::DmaChannelConfig& config);

  // 0, or what errno would be.
  int Start();
  // False as long as the line buffer has no room or no image.
  bool Run(SimulatedUnits* units);

  // In gather mode, one transfer takes places out of a line buffer, four rows
  // for each sheet: x, y, component and 1. Another one, which has to wait for
  // them, brings the sheets of an image that begin there.
  bool WantsPlaces() const;
  void SetPlaces(const SimulatedImage& places) { places_ = places; }
  const SimulatedImage& places() const { return places_; }

  bool HasReadBack() const;
  void ReadBack(void* data, size_t size) const;

 private:
  class Memory;

  bool FillLineBuffer(SimulatedLineBuffer* line_buffer);
  bool ReadLineBuffer(SimulatedLineBuffer* line_buffer);
  void Gather(SimulatedImage* stored);
  void FillProcessor(SimulatedProcessor* processor);
  void FillLanes(bool has_halo, size_t offset, SimulatedProcessor* processor);

  common::hardware::DmaChannelConfig config_;
  common::software::BufferDescription image_;
  std::shared_ptr<Memory> memory_;
  SimulatedImage places_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SIMULATED_TRANSFER_H_
