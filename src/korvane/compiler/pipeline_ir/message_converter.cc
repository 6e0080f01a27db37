/*
 * Converts stored enumerators and messages case by case into the types of the host, and answers
 * with an invalid argument status where a value has no counterpart or lacks a part it needs.
 * ConvertIpuMemoryLocation joins two other converters, one for the node and one for the kind of
 * processor memory; the rest work alone. Nothing is kept between calls.
 */
#include "korvane/compiler/pipeline_ir/message_converter.h"

#include "absl/strings/ascii.h"
#include "util/task/status_builder.h"

namespace pipeline_ir {
namespace {

util::StatusOr<common::hardware::IpuMemoryType> ConvertProcessorMemoryKind(
    ProcessorMemoryLocation::Kind kind) {
  switch (kind) {
    case ProcessorMemoryLocation::INSTRUCTION_MEMORY:
      return common::hardware::STP_INSTRUCTION_MEMORY;
    case ProcessorMemoryLocation::SCALAR_CONSTANT_MEMORY:
      return common::hardware::STP_SCALAR_CONSTANT_MEMORY;
    case ProcessorMemoryLocation::SCALAR_DATA_MEMORY:
      return common::hardware::STP_SCALAR_DATA_MEMORY;
    case ProcessorMemoryLocation::VECTOR_MEMORY:
      return common::hardware::STP_VECTOR_MEMORY;
    case ProcessorMemoryLocation::VECTOR_BROADCAST_MEMORY:
      return common::hardware::STP_VECTOR_BROADCAST_MEMORY;
    case ProcessorMemoryLocation::KIND_UNSPECIFIED:
      break;
  }
  // Reached by the unspecified kind and by numbers that match no enumerator. Without a default
  // case, compilers can warn when an enumerator is missing above.
  return util::MakeInvalidArgumentStatus() << "Invalid memory kind: " << kind;
}

}  // namespace

util::StatusOr<common::software::DataType> ConvertNumericType(
    NumericType type) {
  switch (type) {
    case INT8:
      return common::software::DATA_TYPE_INT8;
    case UINT8:
      return common::software::DATA_TYPE_UINT8;
    case INT16:
      return common::software::DATA_TYPE_INT16;
    case UINT16:
      return common::software::DATA_TYPE_UINT16;
    case INT32:
      return common::software::DATA_TYPE_INT32;
    case UINT32:
      return common::software::DATA_TYPE_UINT32;
    case FLOAT16:
      return common::software::DATA_TYPE_FLOAT16;
    case NUMERIC_TYPE_UNSPECIFIED:
      return util::InvalidArgumentError("Unknown numeric type: 0");
    // INT10, for example, is reported as "int10". NumericType_Name gives an empty string for a
    // number that has no enumerator.
    default:
      // Packed pixels exist only inside of images.
      return util::MakeInvalidArgumentStatus()
             << "Unknown data type: "
             << absl::AsciiStrToLower(NumericType_Name(type));
  }
}

// The id is taken over unchanged and is 0 if it was not stored. Kinds without a case, such as
// MIPI_NODE, are errors.
util::StatusOr<common::hardware::IpuNodeIdentifier> ConvertIpuNodeIdentifier(
    const IpuNodeIdentifier& node) {
  switch (node.kind()) {
    case IpuNodeIdentifier::DMA_NODE:
      return {{common::hardware::DMA_NODE, node.id()}};
    case IpuNodeIdentifier::STP_NODE:
      return {{common::hardware::STP_NODE, node.id()}};
    case IpuNodeIdentifier::LBP_NODE:
      return {{common::hardware::LBP_NODE, node.id()}};
    default:
      return util::MakeInvalidArgumentStatus()
             << "Invalid node type: " << node.kind();
  }
}

util::StatusOr<common::hardware::IpuMemoryIdentifier> ConvertIpuMemoryLocation(
    const IpuMemoryLocation& location) {
  common::hardware::IpuMemoryIdentifier memory;
  // An invalid node returns here, before the location is looked at.
  ASSIGN_OR_RETURN(memory.node, ConvertIpuNodeIdentifier(location.node_id()));
  switch (location.location_case()) {
    case IpuMemoryLocation::kLineBufferLocation:
      memory.type = common::hardware::LBP_MEMORY;
      return memory;
    case IpuMemoryLocation::kProcessorMemoryLocation: {
      ASSIGN_OR_RETURN(memory.type,
                       ConvertProcessorMemoryKind(
                           location.processor_memory_location().kind()));
      return memory;
    }
    case IpuMemoryLocation::LOCATION_NOT_SET:
      break;
  }
  return util::InvalidArgumentError("Memory location without a place");
}

util::StatusOr<common::hardware::BufferPadding> ConvertPaddingParameter(
    const PaddingParameter& padding) {
  using common::hardware::PaddingMethod;
  switch (padding.method()) {
    case PaddingParameter::CONSTANT:
      // A constant must be stored explicitly, even if it is 0; otherwise break leads to the error
      // at the end, which prints the whole message.
      if (!padding.has_value()) break;
      return {{PaddingMethod::CONSTANT, padding.value(), {}}};
    case PaddingParameter::PERIODIC:
      if (!padding.has_period()) break;
      return {{PaddingMethod::PERIODIC, padding.period(), {}}};
    // Mirroring needs no number, so a stored value or period is ignored and 0 is passed.
    case PaddingParameter::MIRROR_IMAGE:
      return {{PaddingMethod::MIRROR_IMAGE, 0, {}}};
    case PaddingParameter::MIRROR_INTERIOR:
      return {{PaddingMethod::MIRROR_INTERIOR, 0, {}}};
    // The text of an empty message would be empty too, so this error prints the number of the
    // method.
    case PaddingParameter::PADDING_METHOD_UNSPECIFIED:
      return util::MakeInvalidArgumentStatus()
             << "Unsupported padding method: " << padding.method();
  }
  return util::MakeInvalidArgumentStatus()
         << "Unsupported padding: " << padding.ShortDebugString();
}

// The stored size is a oneof, so one case decides the mapping. Only fields that belong to it are
// filled in; the others keep the values that LineBufferSize begins with.
util::StatusOr<common::hardware::LineBufferSize> ConvertLineBufferSizeParameter(
    const LineBufferSizeParameter& size) {
  common::hardware::LineBufferSize converted;
  switch (size.size_case()) {
    case LineBufferSizeParameter::kSbSize:
      converted.type = common::hardware::MAPPING_SLIDING;
      converted.fb_rows = size.sb_size().fb_rows();
      converted.reuse_rows = size.sb_size().reuse_rows();
      converted.sb_rows = size.sb_size().sb_rows();
      converted.sb_cols = size.sb_size().sb_cols();
      converted.fb_offset = size.sb_size().fb_offset();
      return converted;
    case LineBufferSizeParameter::kFbSize:
      converted.type = common::hardware::MAPPING_FULLWIDTH;
      converted.fb_rows = size.fb_size().fb_rows();
      converted.reuse_rows = size.fb_size().reuse_rows();
      return converted;
    case LineBufferSizeParameter::kCbSize:
      converted.type = common::hardware::MAPPING_CONSTANT;
      converted.cb_num_entries = size.cb_size().num_entries();
      return converted;
    case LineBufferSizeParameter::SIZE_NOT_SET:
      break;
  }
  return util::InvalidArgumentError("Invalid size parameter type");
}

// Bits are exponents: 2 partition bits and 3 vector bits become 4 and 8, and an empty message
// becomes 1 and 1.
util::StatusOr<base::PartitionParameters> ConvertPartitionParameter(
    const PartitionParameter& partition) {
  constexpr int32_t kMaxBits = 3;
  const int32_t partition_bits = partition.partition_bits();
  const int32_t vector_bits = partition.vector_bits();
  // Checked before shifting, since a shift by a negative count is undefined. Both numbers end up
  // between 1 and 8.
  if (partition_bits < 0 || partition_bits > kMaxBits || vector_bits < 0 ||
      vector_bits > kMaxBits) {
    return util::MakeInvalidArgumentStatus()
           << "Unsupported partitioning: " << partition.ShortDebugString();
  }
  return base::PartitionParameters(1 << partition_bits, 1 << vector_bits);
}

}  // namespace pipeline_ir
