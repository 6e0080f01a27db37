#ifndef KORVANE_HOST_SW_API_IMAGE_DESCRIPTION_H_
#define KORVANE_HOST_SW_API_IMAGE_DESCRIPTION_H_

#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/compiler/mapping/buffer_paddings.h"
#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/compiler/mapping/data_blob.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/interfaces/software/buffer_description.h"
#include "util/task/statusor.h"

// How hosts' images and values, and the data of a graph, lie in memory.
namespace imx_internal {

// An image that a job moves, from the start of its memory on, of which it says
// nothing itself. A transfer must fit into 31 bits in each direction.
util::StatusOr<common::software::BufferDescription> DescribeTransferImage(
    const ImxNode& node, const ImxBufferConfig& binding);

// The same image as a program sees it, without memory. Transfers move values as
// they are, so these have the type in memory.
util::StatusOr<common::software::BufferDescription> DescribeProgramImage(
    const ImxNode& node);

// The columns and rows of an image, which must not lie a million away from 0.
util::StatusOr<base::ImageRegion> GetImageRegion(const ImxShape& shape);

// What the compiler wants to know about the nodes.
util::StatusOr<std::vector<korvane::mapping::GraphImage>> DescribeGraphImages(
    const NamedNodes& nodes);

// A parameter where the host has it. Its shape starts at 0.
util::StatusOr<common::software::BufferDescription> DescribeHostParameter(
    const ImxParameterSetting& parameter);

// The host's copy of a blob. Each entry is at least as wide as the words of the
// memory that it goes to. With emulated 32-bit values, those are two entries.
util::StatusOr<common::software::BufferDescription> DescribeDataBlob(
    const korvane::mapping::DataBlob& blob, bool emulate_32bit_io);

// Gives all blobs their copies on the host, full of zeros.
util::Status AllocateDataBlobs(
    korvane::mapping::CompiledApplication* application);

// Whether DMA channels can move such an image. If not, the log says why.
bool IsWithinHardwareLimits(const ImxParameterType& type,
                            const common::hardware::DmaConfig& dma);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_IMAGE_DESCRIPTION_H_
