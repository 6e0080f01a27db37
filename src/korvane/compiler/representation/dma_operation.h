#ifndef KORVANE_COMPILER_REPRESENTATION_DMA_OPERATION_H_
#define KORVANE_COMPILER_REPRESENTATION_DMA_OPERATION_H_

#include <cstdint>
#include <optional>
#include <string>

#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace korvane {

// Columns and rows: a place, or the size of a step.
using Pixels = common::hardware::DmaChannelConfig::Pixels;

// What a gather transfer brings: places, or the pixels that are there.
struct GatherChannelInfo {
  enum Type : int32_t { kGatherCoordinate = 0, kGatherData = 1 };

  Type type = kGatherCoordinate;
  int32_t fifo_id = 0;
  int32_t sheet_width = 0;
  int32_t sheet_height = 0;
};

// A transfer between an image outside the image processor and a buffer of a
// pipeline. The name that it doesn't need stays empty.
struct DmaOperation {
  std::string name;
  // The buffer that a transfer into the pipeline fills, or one out of it
  // empties.
  std::string output_name;
  std::string input_name;

  // The host's image. None if the data are loaded before the pipeline runs.
  std::optional<common::software::BufferDescription> buffer;
  // The same image as it is stored, or as it comes from a camera.
  std::optional<common::software::BufferDescription> transfer_description;

  Pixels origin;  // In the host's image.
  Pixels offset;
  Pixels stride;  // What is moved at once.
  int32_t num_dimensions = 0;
  int32_t stripe_height = 0;  // 0 lets the compiler choose.

  // Between the copies of a stage; 0 if they don't share the transfer.
  int32_t split_width = 0;
  int32_t split_boundary = 0;

  bool gather_mode = false;
  bool gathers_output = false;
  GatherChannelInfo gather_channel_info;
  bool skip_configure_dma = false;  // Somebody else configures the channel.
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_DMA_OPERATION_H_
