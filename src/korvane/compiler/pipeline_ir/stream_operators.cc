/*
 * Writes the pipeline messages as readable text for logs. The operators nest: the one for
 * PipelineIr calls those of its parts, which go down through stages, buffers and mappings to
 * single ranges and names. Maps are printed through SortedMapEntries, because a protobuf map has
 * no fixed order of iteration and equal messages should give equal text. Many operators check that
 * the fields they need are set, and enumerators need a name in their list; a message that fails
 * this ends the process, so half-built messages cannot be printed freely.
 */
#include "korvane/compiler/pipeline_ir/stream_operators.h"

#include <cstddef>

#include "base/check.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"

namespace pipeline_ir {
namespace {

// The name of an enumerator, from a list that begins with the one for 1: what
// is unspecified has no name.
template <size_t size>
const char* NameOf(int value, const char* const (&names)[size],
                   const char* what) {
  // The array's size is deduced from the list, so the accepted values grow with it. For the 11
  // numeric types, 1 gives int8 and 11 gives float16, while 0 and 12 abort.
  CHECK(value >= 1 && value <= static_cast<int>(size))
      << "Unknown " << what << ": " << value;
  return names[value - 1];
}

// Puts the separator between values, not after the last: before is empty for the first value and
// the separator from then on. An empty list prints nothing.
template <typename Values>
void PrintJoined(std::ostream& stream, const Values& values,
                 const char* separator) {
  const char* before = "";
  for (const auto& value : values) {
    stream << before << value;
    before = separator;
  }
}

// Writes a blank before each id, so callers end their label without one: "input:" with ids 1 and 4
// becomes "input: 1 4".
template <typename Ids>
void PrintIds(std::ostream& stream, const Ids& ids) {
  for (const int32_t id : ids) stream << " " << id;
}

// One line for each entry: "  stage 3: " and its value.
template <typename Map>
void PrintLines(std::ostream& stream, const Map& map, const char* before_key) {
  // The entries are pointers into the map, which has to outlive the loop. The value is written by
  // its own operator, so the same template serves maps of many types.
  for (const auto* entry : SortedMapEntries(map)) {
    stream << before_key << entry->first << ": " << entry->second << "\n";
  }
}

// Joins the dimensions of a region with a slash, as in "  stage 0: 0:1279/0:719", and closes the
// list with an empty line, even if the map is empty.
void PrintShapes(std::ostream& stream,
                 const google::protobuf::Map<int32_t, ImageShape>& shapes,
                 const char* before_id) {
  for (const auto* entry : SortedMapEntries(shapes)) {
    stream << before_id << entry->first << ": ";
    PrintJoined(stream, entry->second.dimension(), "/");
    stream << "\n";
  }
  stream << "\n";
}

// Streaming or preload is always stated, so that flag must be set; gather is mentioned only when
// it is on. The layout brings a comma of its own, as in "uint8, dim: 2".
void PrintTransfer(std::ostream& stream, const TransferDescription& transfer) {
  static constexpr const char* kDirections[] = {"in", "out"};
  CHECK(transfer.has_name());
  CHECK(transfer.has_is_streaming());
  stream << "transfer, " << transfer.name() << ", " << transfer.layout() << ", "
         << NameOf(transfer.direction(), kDirections, "transfer direction")
         << (transfer.is_streaming() ? ", streaming" : ", preload")
         << (transfer.is_gather() ? ", gather" : "");
}

}  // namespace

// The order of the names must follow the numbers of the enum, since NameOf finds them by position.
std::ostream& operator<<(std::ostream& stream, NumericType type) {
  static constexpr const char* kNames[] = {
      "int8",  "uint8",  "int10", "uint10", "int12",  "uint12",
      "int16", "uint16", "int32", "uint32", "float16"};
  return stream << NameOf(type, kNames, "numeric type");
}

std::ostream& operator<<(std::ostream& stream, const ArrayLayout& layout) {
  CHECK(layout.has_element_type());
  return stream << layout.element_type()
                << ", dim: " << layout.num_dimensions();
}

std::ostream& operator<<(std::ostream& stream, const Range& range) {
  // An unset bound reads as its default and would look like a real one in the log, hence the
  // checks here and in the operators below.
  CHECK(range.has_start());
  CHECK(range.has_end());
  return stream << range.start() << ":" << range.end();
}

// Has the same form as a Range, so only the surrounding text tells a pair from a start and an end.
std::ostream& operator<<(std::ostream& stream, const CoordinatePair& pair) {
  CHECK(pair.has_x());
  CHECK(pair.has_y());
  return stream << pair.x() << ":" << pair.y();
}

std::ostream& operator<<(std::ostream& stream, const Rectangle& rectangle) {
  CHECK(rectangle.has_width());
  CHECK(rectangle.has_height());
  return stream << rectangle.width() << "/" << rectangle.height();
}

std::ostream& operator<<(
    std::ostream& stream,
    const StreamingCoordinateTransformParameters& coordinate) {
  // Each dimension is made of three fields and not one printable value, so the loop places the
  // slashes itself instead of calling PrintJoined.
  const char* separator = "";
  for (const auto& dimension : coordinate.dimension()) {
    CHECK(dimension.has_scale());
    CHECK(dimension.has_divisor());
    CHECK(dimension.has_offset());
    stream << separator << "s=" << dimension.scale()
           << ",d=" << dimension.divisor() << ",o=" << dimension.offset();
    separator = "/";
  }
  return stream;
}

// The stride comes first: a stride of 16 with offset 0 prints as "16:0", and NodeAlignment joins
// several of these with slashes.
std::ostream& operator<<(std::ostream& stream, const Alignment& alignment) {
  CHECK(alignment.has_stride());
  CHECK(alignment.has_offset());
  return stream << alignment.stride() << ":" << alignment.offset();
}

std::ostream& operator<<(std::ostream& stream, const NodeAlignment& alignment) {
  PrintJoined(stream, alignment.dimension(), "/");
  return stream;
}

std::ostream& operator<<(std::ostream& stream, Buffer::Kind kind) {
  static constexpr const char* kNames[] = {"inout", "acc", "lut", "const",
                                           "block_const"};
  return stream << NameOf(kind, kNames, "buffer kind");
}

std::ostream& operator<<(std::ostream& stream,
                         const PaddingParameter& padding) {
  // The method decides which other field must be set: a value for constant padding, a period for
  // periodic padding, and none for the two mirror methods.
  CHECK(padding.has_method());
  switch (padding.method()) {
    case PaddingParameter::CONSTANT:
      CHECK(padding.has_value());
      return stream << "const(" << padding.value() << ")";
    case PaddingParameter::PERIODIC:
      CHECK(padding.has_period());
      return stream << "period(" << padding.period() << ")";
    case PaddingParameter::MIRROR_IMAGE:
      return stream << "mirror_image";
    case PaddingParameter::MIRROR_INTERIOR:
      return stream << "mirror_interior";
    default:
      LOG(FATAL) << "Unknown padding method: "
                 << static_cast<int>(padding.method());
  }
  // Not reached after LOG(FATAL), which ends the process; it gives the function a return on every
  // path.
  return stream;
}

std::ostream& operator<<(std::ostream& stream,
                         const IpuNodeIdentifier& ipu_node) {
  static constexpr const char* kNames[] = {"DMA", "STP", "LBP", "MIPI"};
  // A kind that this enum does not know is left unset by the parser, so a node from a newer writer
  // fails here. Otherwise the name and the id are written without a gap, as in "DMA0".
  CHECK(ipu_node.has_kind());
  CHECK(ipu_node.has_id());
  return stream << NameOf(ipu_node.kind(), kNames, "ipu node kind")
                << ipu_node.id();
}

// Has no node in its text; IpuMemoryLocation writes that in front.
std::ostream& operator<<(std::ostream& stream,
                         const LineBufferLocation& location) {
  CHECK(location.has_line_buffer_id());
  CHECK(location.has_fb_base_address());
  CHECK(location.has_sb_base_address());
  CHECK(location.has_allocation_size());
  return stream << "lb_id:" << location.line_buffer_id()
                << ",fb:" << location.fb_base_address()
                << ",sb:" << location.sb_base_address()
                << ",size:" << location.allocation_size();
}

// Prints, for example, "vector,offset:64,size:128", where the offset is in bytes.
std::ostream& operator<<(std::ostream& stream,
                         const ProcessorMemoryLocation& location) {
  static constexpr const char* kNames[] = {
      "inst", "scalar_const", "scalar_data", "vector", "vector_broadcast"};
  CHECK(location.has_kind());
  CHECK(location.has_offset_in_bytes());
  CHECK(location.has_allocation_size());
  return stream << NameOf(location.kind(), kNames, "processor memory kind")
                << ",offset:" << location.offset_in_bytes()
                << ",size:" << location.allocation_size();
}

std::ostream& operator<<(std::ostream& stream,
                         const IpuMemoryLocation& location) {
  CHECK(location.has_node_id());
  stream << location.node_id() << ": ";
  // Exactly one kind of location has to be set. There is no default, so a compiler that checks
  // enum switches can point out a case that was added to the message.
  switch (location.location_case()) {
    case IpuMemoryLocation::kLineBufferLocation:
      return stream << location.line_buffer_location();
    case IpuMemoryLocation::kProcessorMemoryLocation:
      return stream << location.processor_memory_location();
    case IpuMemoryLocation::LOCATION_NOT_SET:
      LOG(FATAL) << "Unknown location type";
  }
  return stream;
}

std::ostream& operator<<(std::ostream& stream,
                         const StageMapping& stage_mapping) {
  CHECK(stage_mapping.has_node_id());
  stream << stage_mapping.node_id() << ": ";
  // Each channel is followed by a comma and a blank, the last one too: "DMA0: buffer 2 -> ch 5, ".
  // A stage without channels ends after the node and its colon.
  for (const auto* entry :
       SortedMapEntries(stage_mapping.dma_channel_id_map())) {
    stream << "buffer " << entry->first << " -> ch " << entry->second << ", ";
  }
  return stream;
}

std::ostream& operator<<(std::ostream& stream, const BufferLocation& location) {
  CHECK(location.has_buffer_id());
  CHECK(location.has_index());
  return stream << "buffer " << location.buffer_id() << ",index "
                << location.index();
}

std::ostream& operator<<(std::ostream& stream,
                         const LineBufferSizeParameter& size_parameter) {
  // Prints the one size that is set, with its kind in front of the brackets. The fields of the
  // first two kinds are not checked, so unset ones appear with their defaults; the number of
  // entries of the third must be set.
  switch (size_parameter.size_case()) {
    case LineBufferSizeParameter::kSbSize: {
      const auto& size = size_parameter.sb_size();
      return stream << "sb_size[fb_rows " << size.fb_rows() << ",sb_rows "
                    << size.sb_rows() << ",sb_cols " << size.sb_cols()
                    << ",fb_offset " << size.fb_offset() << ",reuse_rows "
                    << size.reuse_rows() << "]";
    }
    case LineBufferSizeParameter::kFbSize: {
      const auto& size = size_parameter.fb_size();
      return stream << "fb_size[fb_rows " << size.fb_rows() << ",reuse_rows "
                    << size.reuse_rows() << "]";
    }
    case LineBufferSizeParameter::kCbSize:
      CHECK(size_parameter.cb_size().has_num_entries());
      return stream << "cb_size[entries "
                    << size_parameter.cb_size().num_entries() << "]";
    case LineBufferSizeParameter::SIZE_NOT_SET:
      LOG(FATAL) << "Invalid size parameter type";
  }
  return stream;
}

std::ostream& operator<<(std::ostream& stream,
                         const PipelineReshapeInfo::DataEdge& edge) {
  return stream << "node " << edge.source_id() << " -> node " << edge.dest_id()
                << (edge.kind() == PipelineReshapeInfo::DataEdge::INPUT_EDGE
                        ? " (in): "
                        : " (out): ")
                << edge.coordinate_parameters();
}

std::ostream& operator<<(
    std::ostream& stream,
    const PipelineReshapeInfo::ParameterPatchInfo& patch_info) {
  // The list has a single name, so a kind other than 1 aborts. The name ends in a blank and the
  // next text starts with one, which gives two blanks before "stage"; the same happens between
  // "edges" and the first index.
  static constexpr const char* kNames[] = {"scale: "};
  stream << NameOf(patch_info.kind(), kNames, "patch info kind") << " stage "
         << patch_info.stage_id() << ", dimension " << patch_info.dimension()
         << ", parameter " << patch_info.parameter_name() << ", edges ";
  PrintIds(stream, patch_info.edge_index());
  return stream;
}

std::ostream& operator<<(std::ostream& stream, const Stage& stage) {
  // A stage is either a transfer or a program, and one without content aborts. Both forms end in
  // the buffer ids, as in "(input: 0 output: 1)".
  switch (stage.content_case()) {
    case Stage::kTransfer:
      PrintTransfer(stream, stage.transfer());
      break;
    case Stage::kProgram:
      CHECK(stage.program().has_name());
      stream << "compute,  " << stage.program().name();
      break;
    case Stage::CONTENT_NOT_SET:
      LOG(FATAL) << "Invalid stage content";
  }
  stream << ", (input:";
  PrintIds(stream, stage.input_buffer_id());
  stream << " output:";
  PrintIds(stream, stage.output_buffer_id());
  return stream << ")";
}

std::ostream& operator<<(std::ostream& stream, const Buffer& buffer) {
  CHECK(buffer.has_name());
  CHECK(buffer.has_kind());
  stream << buffer.name() << ", " << buffer.kind();
  // Padding is optional and leaves no trace in the line when it is absent.
  if (buffer.has_padding_parameter()) {
    stream << ", " << buffer.padding_parameter();
  }
  // The writer is not checked here, because the check in the graph's operator prints the buffer in
  // its message when the writer is missing.
  stream << ", (writer: " << buffer.writer_stage_id() << " reader:";
  PrintIds(stream, buffer.reader_stage_id());
  return stream << ")";
}

std::ostream& operator<<(std::ostream& stream, const PipelineGraph& graph) {
  stream << "Pipeline graph: \n";
  PrintLines(stream, graph.stage_map(), "  stage ");
  // Does what PrintLines would do, but also requires a writer for each buffer, which a buffer
  // printed on its own may lack.
  for (const auto* entry : SortedMapEntries(graph.buffer_map())) {
    CHECK(entry->second.has_writer_stage_id()) << entry->second;
    stream << "  buffer " << entry->first << ": " << entry->second << "\n";
  }
  return stream << std::endl;
}

std::ostream& operator<<(std::ostream& stream, const PipelineShape& shape) {
  stream << "Pipeline Shape: \n";
  PrintShapes(stream, shape.stage_shapes(), "  stage ");
  PrintShapes(stream, shape.buffer_shapes(), "  buffer ");
  // PrintShapes has already ended the list with an empty line, so this flushes without adding
  // another.
  return stream << std::flush;
}

std::ostream& operator<<(std::ostream& stream,
                         const PipelineReshapeInfo& info) {
  stream << "Pipeline Reshape Info: \n  Stage-node map:\n";
  // A stage may stand for several nodes, which are listed in brackets, as in "stage 0: [0 3]".
  for (const auto* entry : SortedMapEntries(info.stage_node_map())) {
    stream << "    stage " << entry->first << ": [";
    PrintJoined(stream, entry->second.entry(), " ");
    stream << "]\n";
  }
  stream << "  Buffer-node map:\n";
  PrintLines(stream, info.buffer_node_map(), "    buffer ");
  stream << "  Seed stages:\n";
  // The seed's group is not shown, although seeds of one group are cut into the same blocks.
  for (const auto& seed : info.seed_stage()) {
    CHECK(seed.has_stage_id());
    stream << "    seed: stage " << seed.stage_id() << ": split alignment "
           << seed.split_alignment() << "\n";
  }
  stream << "  Pre-alignment:\n";
  PrintLines(stream, info.stage_pre_alignments(), "    node ");
  stream << "  Post-alignment:\n";
  PrintLines(stream, info.stage_post_alignments(), "    node ");
  stream << "  Parameter patch info:\n";
  for (const auto& patch_info : info.parameter_patch_info()) {
    stream << "    " << patch_info << "\n";
  }
  stream << "  Global reduction stages:\n";
  for (const int32_t id : info.global_reduction_stage_id()) {
    stream << "    stage " << id << "\n";
  }
  // The second colon belongs to the listing as its readers know it.
  stream << "  Repeat image buffers: :\n";
  for (const int32_t id : info.repeat_image_buffer_id()) {
    stream << "    buffer " << id << "\n";
  }
  stream << "  Data edges:\n";
  // The edges are numbered by their position, since the patch entries above name them by that
  // index.
  for (int i = 0; i < info.edge_size(); ++i) {
    stream << "    edge " << i << ": " << info.edge(i) << "\n";
  }
  return stream << std::endl;
}

std::ostream& operator<<(std::ostream& stream,
                         const PipelineConfigurations& configurations) {
  stream << "Pipeline Configurations: \n";
  PrintLines(stream, configurations.line_buffer_size_parameters(), "  buffer ");
  // Written out field by field instead of through PrintLines, because two labelled numbers share
  // the line.
  for (const auto* entry :
       SortedMapEntries(configurations.dma_transfer_parameters())) {
    stream << "  stage " << entry->first << ": dma transfer sheet_size "
           << entry->second.sheet_size() << ", stripe_height "
           << entry->second.stripe_height() << "\n";
  }
  for (const auto* entry :
       SortedMapEntries(configurations.stage_traversal_strides())) {
    stream << "  stage " << entry->first << ": stride " << entry->second
           << "\n";
  }
  return stream << std::endl;
}

std::ostream& operator<<(std::ostream& stream, const PipelineMapping& mapping) {
  stream << "Pipeline Mapping: \n";
  PrintLines(stream, mapping.stage_mappings(), "  stage ");
  for (const auto* entry : SortedMapEntries(mapping.buffer_mappings())) {
    stream << "  buffer " << entry->first << ": ";
    // A buffer can have several locations. Each is followed by a comma and a blank, so the line
    // ends with them too.
    for (const auto& location : entry->second.location()) {
      stream << location << ", ";
    }
    stream << "\n";
  }
  return stream << std::endl;
}

std::ostream& operator<<(std::ostream& stream,
                         const PipelineSymbolTables& symbol_tables) {
  stream << "Pipeline Symbol Tables: \n";
  // Sorted at both levels, first by stage and then by symbol, with the symbols indented below
  // their stage.
  for (const auto* entry :
       SortedMapEntries(symbol_tables.stage_symbol_tables())) {
    stream << "  stage " << entry->first << ":\n";
    PrintLines(stream, entry->second.symbol_map(), "    ");
  }
  return stream << std::endl;
}

std::ostream& operator<<(std::ostream& stream, const PipelineIr& ir) {
  stream << "### Pipeline IR: \n";
  if (ir.has_pipeline_name()) {
    stream << "Name: " << ir.pipeline_name() << "\n";
  }
  // Asks whether the hash is set, not whether it is nonzero, so a hash of 0 is still printed.
  if (ir.has_target_device_hash()) {
    stream << "Target device hash: " << ir.target_device_hash() << "\n";
  }
  // Absent parts are skipped, not printed as empty sections, so a pipeline can be logged before
  // all its parts exist. Those that are present must still pass the checks of their own operators.
  if (ir.has_pipeline_graph()) stream << ir.pipeline_graph();
  if (ir.has_pipeline_shape()) stream << ir.pipeline_shape();
  if (ir.has_reshape_info()) stream << ir.reshape_info();
  if (ir.has_pipeline_configurations()) stream << ir.pipeline_configurations();
  if (ir.has_pipeline_mapping()) stream << ir.pipeline_mapping();
  if (ir.has_pipeline_symbol_tables()) stream << ir.pipeline_symbol_tables();
  return stream << std::endl;
}

}  // namespace pipeline_ir
