/*
 * Works out the settings of one camera link stream from a node, its transfer and a channel.
 * Configure() first settles the stripe height and checks it against the limits of the image
 * processor, then has a calculator derive the row and segment numbers from the transfer's image.
 * Input streams of one interface get consecutive ranges of segments, tracked in next_segments_, so
 * their result depends on the streams that the same object has configured before.
 */
#include "korvane/host_sw/api/mipi_streams.h"

#include <vector>

#include "korvane/compiler/common/mipi_parameter_values_calculator.h"
#include "korvane/compiler/mapping/dma_node.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/node.h"
#include "util/task/status_builder.h"

namespace imx_internal {

using common::hardware::MipiInterfaceDescription;
using korvane::MipiDirection;
using korvane::PipelineStage;

util::StatusOr<ImxCompiledGraph::MipiStream> MipiStreamConfigurator::Configure(
    const ImxNode& node, const PipelineStage& transfer, int32_t channel_id) {
  const std::vector<MipiInterfaceDescription>& interfaces =
      node.is_input ? ipu_.mipi_desc.input_interfaces
                    : ipu_.mipi_desc.output_interfaces;
  const int32_t interface = transfer.mipi_interface();
  const bool is_direct = IsDirectMipiTransfer(transfer);
  // A direct transfer has a fixed stripe height, whatever its stride is. The checks below apply to
  // it as well.
  const int32_t stripe_height =
      is_direct ? kDirectMipiStripeHeight : transfer.Stride().y;
  const auto& dma = ipu_.dma_desc;
  const int32_t max_height = node.is_input ? dma.max_mipi_input_stripe_height
                                           : dma.max_mipi_output_stripe_height;
  // Stripes must consist of whole sheets: with a sheet height of 8, a stripe height of 16 passes,
  // while 12 and 0 are refused.
  if (stripe_height <= 0 || stripe_height % dma.mipi_dma_sheet_height != 0) {
    return util::MakeInvalidArgumentStatus()
           << "For MIPI transfers, stripe_height (specified by user option: "
              "dma_transfer_region_height_rows must be a multiple of "
           << dma.mipi_dma_sheet_height;
  }
  if (stripe_height > max_height) {
    return util::MakeInvalidArgumentStatus()
           << "For MIPI " << (node.is_input ? "input" : "output")
           << " transfers, stripe_height (usually specified by user option: "
              "dma_transfer_region_height_rows) must not be greater than "
           << max_height;
  }
  const auto& image = *transfer.dma_operation()->transfer_description;
  ASSIGN_OR_RETURN(
      const auto calculator,
      korvane::MipiParameterValuesCalculator::Create(image, is_direct));

  ImxCompiledGraph::MipiStream stream;
  // A negative interface becomes a huge index here, which at() does not let through.
  const auto& link = interfaces.at(static_cast<size_t>(interface));
  stream.id =
      node.is_input
          ? korvane::mapping::MipiInputStreamForChannel(link, channel_id)
          : korvane::mapping::MipiOutputStreamForChannel(link, channel_id);
  stream.to_memory = is_direct;
  imx_hal::MipiStreamConfig& config = stream.config;
  config.virtual_channel = node.mipi.mipi_virtual_channel_id;
  config.mipi_data_type = node.mipi.mipi_data_type;
  config.processor_data_type = static_cast<int32_t>(calculator.data_type());
  config.image_width = static_cast<int32_t>(calculator.RowLength());
  config.image_height = static_cast<int32_t>(image.height);
  config.stripe_height = stripe_height;
  const MipiDirection direction =
      node.is_input ? MipiDirection::kInput : MipiDirection::kOutput;
  int32_t segment_start = 0;
  if (node.is_input) {
    // An interface that was not seen before starts at segment 0, as the map creates its entry with
    // that value.
    segment_start = config.segment_start = next_segments_[interface];
    config.segment_words_per_row =
        static_cast<int32_t>(calculator.WordsPerRow());
  }
  config.segments_per_row =
      static_cast<int32_t>(calculator.SegmentsPerRow(direction));
  ASSIGN_OR_RETURN(
      config.segment_end,
      calculator.SegmentEnd(direction, stripe_height, segment_start));
  // The end is the last segment in use, so if this stream ends at 99, the next one on the
  // interface starts at 100. This comes after the last step that can fail, so a refused stream
  // takes no segments.
  if (node.is_input) next_segments_[interface] = config.segment_end + 1;
  return stream;
}

bool IsDirectMipiTransfer(const PipelineStage& transfer) {
  return transfer.IsInputDmaStage()
             ? korvane::mapping::IsDirectInputTransfer(transfer)
             : korvane::mapping::IsDirectMipiOutputTransfer(transfer);
}

}  // namespace imx_internal
