#ifndef KORVANE_COMPILER_PIPELINE_IR_MESSAGE_CONVERTER_H_
#define KORVANE_COMPILER_PIPELINE_IR_MESSAGE_CONVERTER_H_

#include "korvane/base/buffer_padding.h"
#include "korvane/base/data_type.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/base/partition_parameters.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"
#include "util/task/statusor.h"

// Turns values of stored pipelines into those that the host and its drivers
// work with. Both number their enumerators in their own ways, and not
// everything that can be stored has a counterpart.
namespace pipeline_ir {

util::StatusOr<common::software::DataType> ConvertNumericType(NumericType type);

util::StatusOr<common::hardware::IpuNodeIdentifier> ConvertIpuNodeIdentifier(
    const IpuNodeIdentifier& node);

// The memory without the place in it.
util::StatusOr<common::hardware::IpuMemoryIdentifier> ConvertIpuMemoryLocation(
    const IpuMemoryLocation& location);

// The padding region is left to the caller, who knows the image.
util::StatusOr<common::hardware::BufferPadding> ConvertPaddingParameter(
    const PaddingParameter& padding);

util::StatusOr<common::hardware::LineBufferSize> ConvertLineBufferSizeParameter(
    const LineBufferSizeParameter& size);

util::StatusOr<base::PartitionParameters> ConvertPartitionParameter(
    const PartitionParameter& partition);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_MESSAGE_CONVERTER_H_
