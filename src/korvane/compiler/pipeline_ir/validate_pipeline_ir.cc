/*
 * Returns the first fault found in a stored pipeline as an invalid-argument status that tells
 * where it lies, or OK. A generic pass by reflection looks for absent fields and unspecified
 * enumerators. Validator then goes from the maps and the links between stages and buffers to nodes
 * and edges, and on to sizes, memory, channels and symbols. Early checks prove that ids exist and
 * collect sets of nodes; later ones rely on both and use at() without asking again. Moving a check
 * forward can therefore turn an error status into a crash.
 */
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <limits>
#include <set>
#include <string>
#include <utility>

#include "google/protobuf/descriptor.h"
#include "google/protobuf/message.h"
#include "korvane/compiler/pipeline_ir/message_converter.h"
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"
#include "util/task/status_builder.h"

namespace pipeline_ir {
namespace {

using google::protobuf::FieldDescriptor;
using google::protobuf::Map;
using google::protobuf::Message;
using google::protobuf::Reflection;

// Default arguments are evaluated where the function is called, so the status carries the file and
// line of the check that failed and not of this helper.
util::StatusBuilder Invalid(const char* file = __builtin_FILE(),
                            int line = __builtin_LINE()) {
  return util::MakeInvalidArgumentStatus(file, line);
}

// Fields for which 0 or nothing is a fine answer.
bool MayBeAbsent(const std::string& field) {
  // Full names as the descriptors give them, of fields and oneofs alike. Outside of maps, repeated
  // fields and oneofs, a field is demanded unless it is listed here, so a new optional one needs
  // an entry. Being absent is all that the list excuses: a listed field that is set still goes
  // through the checks below.
  static constexpr const char* kNames[] = {
      "pipeline_ir.Buffer.padding_parameter",
      "pipeline_ir.Buffer.partition_parameter",
      "pipeline_ir.DmaTransferParameter.stripe_height",
      "pipeline_ir.LineBufferSizeParameter.FullwidthSize.fb_rows",
      "pipeline_ir.LineBufferSizeParameter.FullwidthSize.reuse_rows",
      "pipeline_ir.LineBufferSizeParameter.SlidingSize.fb_offset",
      "pipeline_ir.LineBufferSizeParameter.SlidingSize.fb_rows",
      "pipeline_ir.LineBufferSizeParameter.SlidingSize.reuse_rows",
      "pipeline_ir.LineBufferSizeParameter.SlidingSize.sb_cols",
      "pipeline_ir.LineBufferSizeParameter.SlidingSize.sb_rows",
      "pipeline_ir.PaddingParameter.padding_parameter",
      "pipeline_ir.PartitionParameter.minimum_entries",
      "pipeline_ir.PartitionParameter.partition_bits",
      "pipeline_ir.PartitionParameter.vector_bits",
      "pipeline_ir.PipelineReshapeInfo.SeedStage.group_id",
      "pipeline_ir.TransferDescription.is_gather",
  };
  return std::find(std::begin(kNames), std::end(kNames), field) !=
         std::end(kNames);
}

// Every field must be there, and every enumerator say something; also in the
// messages inside, except in those that lie in maps.
util::Status CheckFields(const Message& message) {
  const Reflection& reflection = *message.GetReflection();
  const auto& type = *message.GetDescriptor();
  // A oneof is judged as a whole: one member has to be set, whichever it is.
  for (int i = 0; i < type.oneof_decl_count(); ++i) {
    const auto* const oneof = type.oneof_decl(i);
    if (!reflection.HasOneof(message, oneof) &&
        !MayBeAbsent(oneof->full_name())) {
      return Invalid() << oneof->full_name() << " is missing";
    }
  }
  for (int i = 0; i < type.field_count(); ++i) {
    const FieldDescriptor* const field = type.field(i);
    // Map entries would pass as repeated messages below. They are left to the overload for maps,
    // which can name the key of a faulty entry.
    if (field->is_map()) continue;
    const bool is_message =
        field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
    if (field->is_repeated()) {
      // Repeated numbers and strings have no presence to check, and an empty list is accepted for
      // messages too.
      if (!is_message) continue;
      for (int j = 0; j < reflection.FieldSize(message, field); ++j) {
        RETURN_IF_ERROR(
            CheckFields(reflection.GetRepeatedMessage(message, field, j)));
      }
    } else if (!reflection.HasField(message, field)) {
      // Members of a oneof that were not chosen are absent by nature; the loop above has dealt
      // with them.
      if (field->containing_oneof() == nullptr &&
          !MayBeAbsent(field->full_name())) {
        return Invalid() << field->full_name() << " is missing";
      }
    } else if (is_message) {
      RETURN_IF_ERROR(CheckFields(reflection.GetMessage(message, field)));
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_ENUM &&
               reflection.GetEnumValue(message, field) == 0) {
      // Reached even if the value 0 was stored explicitly, as it says no more than an absent
      // field.
      return Invalid() << field->full_name() << " is unspecified";
    }
  }
  return util::OkStatus();
}

// Adds the key to the error, which the check of a single message cannot know. Maps have no fixed
// order, so with several faulty entries it is open which one is reported.
template <typename Key, typename Value>
util::Status CheckFields(const Map<Key, Value>& map) {
  for (const auto& [key, value] : map) {
    RETURN_IF_ERROR(CheckFields(value)) << "at key " << key;
  }
  return util::OkStatus();
}

// Whether everything that a map speaks of exists.
template <typename Value, typename Known>
util::Status CheckKeys(const Map<int32_t, Value>& map,
                       const Map<int32_t, Known>& known) {
  for (const auto& [id, value] : map) {
    if (!known.contains(id)) return Invalid() << "Unknown id " << id;
  }
  return util::OkStatus();
}

// Looks at the keys before the contents, so an entry for something unknown is reported as such
// even if its fields are incomplete too.
template <typename Value, typename Known>
util::Status CheckMap(const Map<int32_t, Value>& map,
                      const Map<int32_t, Known>& known) {
  RETURN_IF_ERROR(CheckKeys(map, known));
  return CheckFields(map);
}

// Everything known has a region.
template <typename Known>
util::Status CheckShapes(const Map<int32_t, ImageShape>& shapes,
                         const Map<int32_t, Known>& known) {
  RETURN_IF_ERROR(CheckMap(shapes, known));
  // All keys are known at this point and keys are unique, so equal sizes mean equal sets. Later
  // checks can thus call at() on the shapes with any id from the graph.
  if (shapes.size() != known.size()) return Invalid() << "Shapes are missing";
  for (const auto& [id, shape] : shapes) {
    for (const Range& range : shape.dimension()) {
      // The end is inclusive: 0:0 is one position, and only a start beyond the end leaves nothing.
      if (range.start() > range.end()) {
        return Invalid() << "Empty shape " << id;
      }
    }
  }
  return util::OkStatus();
}

// Whether a shape, an alignment or an edge speaks of columns and rows, which
// images of other sizes change.
template <typename Message>
bool IsReshaped(const Message& message) {
  return message.dimension_size() >= 2;
}

// In rows, columns or entries: far more than a pool holds.
constexpr int32_t kMaxLineBufferSize = 1 << 20;

// Each check relies on those before it.
class Validator {
 public:
  // Keeps references into ir and copies nothing, so ir must outlive the validator and stay
  // unchanged meanwhile.
  explicit Validator(const PipelineIr& ir)
      : graph_(ir.pipeline_graph()),
        shape_(ir.pipeline_shape()),
        info_(ir.reshape_info()),
        configurations_(ir.pipeline_configurations()),
        mapping_(ir.pipeline_mapping()),
        symbol_tables_(ir.pipeline_symbol_tables()) {}

  // Meant for one call per object: the sets of nodes and channels keep their contents, and a
  // second run would take the same nodes for duplicates.
  util::Status Validate() {
    RETURN_IF_ERROR(CheckMapsOfStages()) << "among stages";
    RETURN_IF_ERROR(CheckMapsOfBuffers()) << "among buffers";
    // From here on each buffer has exactly one writer, and writers and readers are stages of the
    // graph.
    RETURN_IF_ERROR(CheckLinks());
    for (const auto& [id, stage] : graph_.stage_map()) {
      RETURN_IF_ERROR(CheckStage(stage)) << "in stage " << id;
    }
    for (const auto& [id, buffer] : graph_.buffer_map()) {
      RETURN_IF_ERROR(CheckBuffer(buffer)) << "in buffer " << id;
    }
    RETURN_IF_ERROR(CheckNodes());
    RETURN_IF_ERROR(CheckEdges());
    // The same check serves both ends of the edges; the member pointer picks the end that the map
    // is about.
    RETURN_IF_ERROR(
        CheckEdgeIndices(info_.incoming_edge_index_map(), &DataEdge::dest_id));
    RETURN_IF_ERROR(CheckEdgeIndices(info_.outgoing_edge_index_map(),
                                     &DataEdge::source_id));
    // Has to wait for CheckEdges(), which finds out the nodes that have a range.
    RETURN_IF_ERROR(CheckAlignments(info_.stage_pre_alignments()));
    RETURN_IF_ERROR(CheckAlignments(info_.stage_post_alignments()));
    RETURN_IF_ERROR(CheckPatches());
    for (const auto& [id, buffer] : graph_.buffer_map()) {
      RETURN_IF_ERROR(CheckBufferEdges(id, buffer)) << "of buffer " << id;
    }
    RETURN_IF_ERROR(CheckTransferSteps());
    // CheckSymbols() needs this loop behind it, as it reads the first dimension of parameter
    // buffers without counting dimensions.
    for (const auto& [id, buffer] : graph_.buffer_map()) {
      RETURN_IF_ERROR(CheckBufferMapping(id, buffer)) << "of buffer " << id;
    }
    for (const auto& [id, stage] : graph_.stage_map()) {
      RETURN_IF_ERROR(CheckStageMapping(id, stage)) << "of stage " << id;
    }
    return CheckSymbols();
  }

 private:
  using DataEdge = PipelineReshapeInfo::DataEdge;

  // The stages of the graph come first, as they are the known ids for all other maps. The
  // alignments in the reshape info are missing here because their keys are nodes.
  util::Status CheckMapsOfStages() const {
    const auto& stages = graph_.stage_map();
    RETURN_IF_ERROR(CheckFields(stages));
    RETURN_IF_ERROR(CheckShapes(shape_.stage_shapes(), stages));
    RETURN_IF_ERROR(CheckMap(info_.stage_node_map(), stages));
    RETURN_IF_ERROR(
        CheckMap(configurations_.dma_transfer_parameters(), stages));
    RETURN_IF_ERROR(
        CheckMap(configurations_.stage_traversal_strides(), stages));
    RETURN_IF_ERROR(CheckMap(mapping_.stage_mappings(), stages));
    return CheckMap(symbol_tables_.stage_symbol_tables(), stages);
  }

  util::Status CheckMapsOfBuffers() const {
    const auto& buffers = graph_.buffer_map();
    RETURN_IF_ERROR(CheckFields(buffers));
    RETURN_IF_ERROR(CheckShapes(shape_.buffer_shapes(), buffers));
    // The values are plain node numbers without fields; CheckNodes() looks at them.
    RETURN_IF_ERROR(CheckKeys(info_.buffer_node_map(), buffers));
    RETURN_IF_ERROR(
        CheckMap(configurations_.line_buffer_size_parameters(), buffers));
    return CheckMap(mapping_.buffer_mappings(), buffers);
  }

  // Stages and buffers must tell the same about who reads and writes what, each
  // pair once.
  util::Status CheckLinks() const {
    using Links = std::set<std::pair<int32_t, int32_t>>;  // Stage, buffer.
    // All four sets put the stage first, whichever side a pair comes from, so they can be compared
    // directly. In HalvingPipeline() inputs and readers both hold (1, 1), (4, 0), (4, 2) and (4,
    // 3).
    Links inputs, outputs, readers, writers;
    bool are_unique = true;
    for (const auto& [id, stage] : graph_.stage_map()) {
      for (const int32_t buffer : stage.input_buffer_id()) {
        are_unique &= inputs.emplace(id, buffer).second;
      }
      for (const int32_t buffer : stage.output_buffer_id()) {
        are_unique &= outputs.emplace(id, buffer).second;
      }
    }
    for (const auto& [id, buffer] : graph_.buffer_map()) {
      for (const int32_t reader : buffer.reader_stage_id()) {
        are_unique &= readers.emplace(reader, id).second;
      }
      // Cannot meet a duplicate, since each buffer is visited once and has one writer.
      writers.emplace(buffer.writer_stage_id(), id);
    }
    // Two stages that write the same buffer fail here: outputs then has two pairs for it and
    // writers only one. So does an id that is missing from the graph, as the other side has no
    // matching pair.
    if (!are_unique || inputs != readers || outputs != writers) {
      return Invalid() << "Stages and buffers do not fit together";
    }
    return util::OkStatus();
  }

  util::Status CheckStage(const Stage& stage) const {
    if (stage.has_program()) {
      if (stage.program().has_pisa_binary()) return util::OkStatus();
      return Invalid() << "Program without binary";
    }
    // What is not a program is a transfer, because CheckFields() made sure that one of them is
    // set.
    const int32_t dimensions = stage.transfer().layout().num_dimensions();
    if (dimensions >= 1 && dimensions <= 4) return util::OkStatus();
    return Invalid() << "Wrong number of dimensions: " << dimensions;
  }

  util::Status CheckBuffer(const Buffer& buffer) const {
    if (buffer.has_padding_parameter()) {
      // The converted value is dropped and only its status counts, so the rules for padding stay
      // in the converter. The partition below is treated likewise.
      RETURN_IF_ERROR(
          ConvertPaddingParameter(buffer.padding_parameter()).status());
    }
    if (!buffer.has_partition_parameter()) return util::OkStatus();
    if (buffer.kind() != Buffer::LUT) {
      return Invalid() << "Only tables have partitions";
    }
    return ConvertPartitionParameter(buffer.partition_parameter()).status();
  }

  // No node belongs to two stages or buffers, and all have columns and rows.
  util::Status CheckNodes() {
    // Collects the nodes of stages and buffers in two separate sets. For HalvingPipeline() they
    // are {0, 1, 2} and {3, 4}. A stage may have several nodes, a buffer has one.
    for (const auto& [id, nodes] : info_.stage_node_map()) {
      // The shape exists, as CheckMapsOfStages() has compared the keys. One with a single
      // dimension, like that of a parameter transfer, makes any node entry wrong.
      bool is_right = IsReshaped(shape_.stage_shapes().at(id));
      for (const int32_t node : nodes.entry()) {
        is_right &= stage_nodes_.insert(node).second;
      }
      if (!is_right) return Invalid() << "Wrong nodes of stage " << id;
    }
    for (const auto& [id, node] : info_.buffer_node_map()) {
      if (!IsReshaped(shape_.buffer_shapes().at(id)) ||
          stage_nodes_.count(node) > 0 || !buffer_nodes_.insert(node).second) {
        return Invalid() << "Wrong node of buffer " << id;
      }
    }
    return util::OkStatus();
  }

  // Ranges spread from the seeds, each edge giving its source one.
  util::Status CheckEdges() {
    // Without a seed no node would have a range to start from.
    if (info_.seed_stage().empty()) return Invalid() << "No seed stage";
    for (const auto& seed : info_.seed_stage()) {
      const IntegerList* const nodes =
          FindOrNull(info_.stage_node_map(), seed.stage_id());
      if (nodes == nullptr || seed.split_alignment() < 1) {
        return Invalid() << "Wrong seed stage " << seed.stage_id();
      }
      nodes_with_range_.insert(nodes->entry().begin(), nodes->entry().end());
    }
    for (int i = 0; i < info_.edge_size(); ++i) {
      const DataEdge& edge = info_.edge(i);
      // An input edge leads from a buffer to the stage that reads it, an output edge from a stage
      // to the buffer that it writes. The kind thus decides which set each end must be in.
      const bool is_input = edge.kind() == DataEdge::INPUT_EDGE;
      const auto& sources = is_input ? buffer_nodes_ : stage_nodes_;
      const auto& destinations = is_input ? stage_nodes_ : buffer_nodes_;
      if (sources.count(edge.source_id()) == 0 ||
          destinations.count(edge.dest_id()) == 0) {
        return Invalid() << "Edge " << i << " joins wrong nodes";
      }
      // The destination needs a range before the edge can pass one on to its source. In
      // HalvingPipeline() the seed gives node 1 a range, and edges 0 to 3 give one to nodes 4, 2,
      // 3 and 0 in turn. With the first two swapped, the edge 2 -> 4 would come before node 4 has
      // a range.
      if (nodes_with_range_.count(edge.dest_id()) == 0) {
        return Invalid() << "Edge " << i << " comes too early";
      }
      nodes_with_range_.insert(edge.source_id());
      const auto& dimensions = edge.coordinate_parameters().dimension();
      // Columns and rows both need coordinates. A divisor of at least 1 rules out division by
      // zero, and the offsets must form a range that is not empty.
      if (!IsReshaped(edge.coordinate_parameters()) ||
          !std::all_of(
              dimensions.begin(), dimensions.end(), [](const auto& dimension) {
                return dimension.scale() >= 1 && dimension.divisor() >= 1 &&
                       dimension.offset().start() <= dimension.offset().end();
              })) {
        return Invalid() << "Edge " << i << " has wrong coordinates";
      }
    }
    return util::OkStatus();
  }

  // Every edge must be in the list of the node at that end, and nowhere else.
  util::Status CheckEdgeIndices(const Map<int32_t, IntegerList>& map,
                                int32_t (DataEdge::*end)() const) const {
    // Shared by all nodes, so an edge that is listed twice is noticed even across lists.
    std::set<int32_t> found;
    for (const auto& [node, indices] : map) {
      for (const int32_t index : indices.entry()) {
        // The bounds come first, because the index is used to fetch the edge right after. Edge 0
        // of HalvingPipeline(), 4 -> 1, belongs to the incoming list of node 1 and the outgoing
        // list of node 4.
        if (index < 0 || index >= info_.edge_size() ||
            (info_.edge(index).*end)() != node || !found.insert(index).second) {
          return Invalid() << "Wrong edge " << index << " at node " << node;
        }
      }
    }
    // Each index found is valid and counted once, so equal numbers mean that no edge was left out.
    if (static_cast<int>(found.size()) != info_.edge_size()) {
      return Invalid() << "Edges without a node";
    }
    return util::OkStatus();
  }

  util::Status CheckAlignments(const Map<int32_t, NodeAlignment>& map) const {
    RETURN_IF_ERROR(CheckFields(map));
    for (const auto& [node, alignment] : map) {
      const auto& dimensions = alignment.dimension();
      // Keys are nodes and need not all appear, but a node that does must belong to a stage and
      // have a range.
      if (stage_nodes_.count(node) == 0 || nodes_with_range_.count(node) == 0 ||
          !IsReshaped(alignment) ||
          !std::all_of(dimensions.begin(), dimensions.end(),
                       [](const Alignment& alignment) {
                         // Also demands a positive stride, since no offset from 0 up is below a
                         // stride of 0. Offset 0 fits stride 16, while offset 4 does not fit
                         // stride 4.
                         return alignment.offset() >= 0 &&
                                alignment.offset() < alignment.stride();
                       })) {
        return Invalid() << "Wrong alignment of node " << node;
      }
    }
    return util::OkStatus();
  }

  bool HasProgram(int32_t stage_id) const {
    // Patches and reductions bring ids that no earlier check has seen, so an unknown one yields
    // false instead of failing in at().
    const Stage* const stage = FindOrNull(graph_.stage_map(), stage_id);
    return stage != nullptr && stage->has_program();
  }

  util::Status CheckPatches() const {
    for (const auto& patch : info_.parameter_patch_info()) {
      const auto& edges = patch.edge_index();
      // A patch changes a parameter of a program, for columns (0) or rows (1). Its list of edges
      // may be empty, but each index in it must exist.
      if (!HasProgram(patch.stage_id()) || patch.dimension() < 0 ||
          patch.dimension() > 1 ||
          !std::all_of(edges.begin(), edges.end(), [this](int32_t index) {
            return index >= 0 && index < info_.edge_size();
          })) {
        return Invalid() << "Wrong patch of " << patch.parameter_name();
      }
    }
    for (const int32_t id : info_.global_reduction_stage_id()) {
      if (!HasProgram(id) || !HasStage(id, info_)) {
        return Invalid() << "No reduction stage " << id;
      }
    }
    for (const int32_t id : info_.repeat_image_buffer_id()) {
      if (!info_.buffer_node_map().contains(id)) {
        return Invalid() << "No repeated buffer " << id;
      }
    }
    return util::OkStatus();
  }

  // Programs depend on the size of every image that they touch, transfers only
  // if they have nodes.
  util::Status CheckBufferEdges(int32_t id, const Buffer& buffer) const {
    // Parameters and tables keep their size whatever the image, so they need no edges.
    if (!IsImageBuffer(buffer)) return util::OkStatus();
    const auto needs_edge = [this](int32_t stage_id) {
      return graph_.stage_map().at(stage_id).has_program() ||
             HasStage(stage_id, info_);
    };
    // A program without a node fails here as well, as no edge can then lead to its image.
    if (needs_edge(buffer.writer_stage_id()) &&
        FindOutputEdge(id, buffer.writer_stage_id(), info_) == nullptr) {
      return Invalid() << "No edge from the writer";
    }
    for (const int32_t reader : buffer.reader_stage_id()) {
      if (needs_edge(reader) && FindInputEdge(id, reader, info_) == nullptr) {
        return Invalid() << "No edge to reader " << reader;
      }
    }
    return util::OkStatus();
  }

  util::Status CheckTransferSteps() const {
    for (const auto& [id, transfer] :
         configurations_.dma_transfer_parameters()) {
      // The stripe height may be 0, which is also what an absent one reads as; the sheet and the
      // strides below need at least 1.
      if (transfer.sheet_size().width() < 1 ||
          transfer.sheet_size().height() < 1 || transfer.stripe_height() < 0) {
        return Invalid() << "Wrong transfer sizes of stage " << id;
      }
    }
    for (const auto& [id, stride] : configurations_.stage_traversal_strides()) {
      if (stride.x() < 1 || stride.y() < 1) {
        return Invalid() << "Wrong strides of stage " << id;
      }
    }
    return util::OkStatus();
  }

  util::Status CheckBufferMapping(int32_t id, const Buffer& buffer) const {
    const BufferMapping* const mapping =
        FindOrNull(mapping_.buffer_mappings(), id);
    // A mapping is optional at this point. Whether a transfer or a symbol needs one is decided by
    // the checks of those.
    if (mapping == nullptr) return util::OkStatus();
    for (const IpuMemoryLocation& location : mapping->location()) {
      RETURN_IF_ERROR(ConvertIpuMemoryLocation(location).status());
    }
    // Several locations, or none, count as processor memory. Line buffers among them are refused
    // there, since each location must then be of the processor kind.
    if (IsInLineBuffer(id)) return CheckLineBuffer(id, buffer, *mapping);
    return CheckProcessorMemory(id, buffer, *mapping);
  }

  bool IsInLineBuffer(int32_t buffer_id) const {
    const BufferMapping* const mapping =
        FindOrNull(mapping_.buffer_mappings(), buffer_id);
    // The count is tested first, so location(0) is not read from an empty list.
    return mapping != nullptr && mapping->location_size() == 1 &&
           mapping->location(0).has_line_buffer_location();
  }

  util::Status CheckLineBuffer(int32_t id, const Buffer& buffer,
                               const BufferMapping& mapping) const {
    const IpuMemoryLocation& location = mapping.location(0);
    const LineBufferLocation& place = location.line_buffer_location();
    if (location.node_id().kind() != IpuNodeIdentifier::LBP_NODE ||
        location.node_id().id() < 0 || place.line_buffer_id() < 0 ||
        place.fb_base_address() < 0 || place.sb_base_address() < 0 ||
        place.allocation_size() < 0) {
      return Invalid() << "Wrong line buffer";
    }
    if (shape_.buffer_shapes().at(id).dimension_size() != 3) {
      return Invalid() << "A line buffer has columns, rows and planes";
    }
    const LineBufferSizeParameter* const size =
        FindOrNull(configurations_.line_buffer_size_parameters(), id);
    if (size == nullptr) return Invalid() << "No line buffer size";
    // A size that was not chosen reads as a default message full of zeros, so the loop can go
    // through the counts of all kinds without asking which one is set.
    const LineBufferSizeParameter::SlidingSize& sb_size = size->sb_size();
    const LineBufferSizeParameter::FullwidthSize& fb_size = size->fb_size();
    // The first row offset fb_offset is left out, as it may be negative: HalvingPipeline() has -4.
    for (const int32_t count :
         {sb_size.fb_rows(), sb_size.sb_rows(), sb_size.sb_cols(),
          sb_size.reuse_rows(), fb_size.fb_rows(), fb_size.reuse_rows(),
          size->cb_size().num_entries()}) {
      if (count < 0 || count > kMaxLineBufferSize) {
        return Invalid() << "Wrong line buffer size " << count;
      }
    }
    if (!ConvertLineBufferSizeParameter(*size)->IsValid()) {
      return Invalid() << "Empty line buffer";
    }
    if (size->has_sb_size()) return CheckSlidingBuffer(id, buffer);
    // The buffer itself has three dimensions here, so the length of the list is taken from the
    // shape of the stage that writes it.
    if (size->has_cb_size()) {
      return CheckParameterShape(
          shape_.stage_shapes().at(buffer.writer_stage_id()),
          size->cb_size().num_entries());
    }
    return util::OkStatus();
  }

  // Where the window slides follows from how both neighbours step through the
  // buffer.
  util::Status CheckSlidingBuffer(int32_t id, const Buffer& buffer) const {
    const auto& strides = configurations_.stage_traversal_strides();
    const int32_t writer = buffer.writer_stage_id();
    // The number of readers is tested before the first one is used. In HalvingPipeline() buffer 0
    // qualifies: stages 0 and 4 both have strides, and edges 3 and 2 join them to it.
    if (buffer.reader_stage_id_size() != 1 || !strides.contains(writer) ||
        !strides.contains(buffer.reader_stage_id(0)) ||
        FindOutputEdge(id, writer, info_) == nullptr ||
        FindInputEdge(id, buffer.reader_stage_id(0), info_) == nullptr) {
      return Invalid()
             << "A sliding buffer needs a writer and one reader whose "
                "steps are known";
    }
    return util::OkStatus();
  }

  util::Status CheckParameterShape(const ImageShape& shape,
                                   int64_t max_entries) const {
    // The end is inclusive, so a list of 256 entries ends at 255 and just fits max_entries 256.
    if (shape.dimension_size() != 1 || shape.dimension(0).start() != 0 ||
        shape.dimension(0).end() >= max_entries) {
      return Invalid() << "Parameters are a list that begins at 0";
    }
    return util::OkStatus();
  }

  util::Status CheckProcessorMemory(int32_t id, const Buffer& buffer,
                                    const BufferMapping& mapping) const {
    for (const IpuMemoryLocation& location : mapping.location()) {
      if (!location.has_processor_memory_location() ||
          !IsProcessor(location.node_id()) ||
          location.processor_memory_location().offset_in_bytes() < 0) {
        return Invalid() << "Wrong memory";
      }
    }
    // The writer is known to exist from CheckLinks(). If it is a program, transfer() gives an
    // empty default, which can be read before has_transfer() is asked below.
    const Stage& writer = graph_.stage_map().at(buffer.writer_stage_id());
    const ArrayLayout& layout = writer.transfer().layout();
    if (mapping.location().empty() || IsImageBuffer(buffer) ||
        !writer.has_transfer() || layout.num_dimensions() != 1) {
      return Invalid() << "Processors get lists of parameters from the host";
    }
    RETURN_IF_ERROR(ConvertNumericType(layout.element_type()).status());
    // There is no capacity to compare with here, but the bound keeps the number of entries, end +
    // 1, within 32 bits.
    return CheckParameterShape(shape_.buffer_shapes().at(id),
                               std::numeric_limits<int32_t>::max());
  }

  // Processors count from 1, so id 0 does not name one.
  static bool IsProcessor(const IpuNodeIdentifier& node) {
    return node.kind() == IpuNodeIdentifier::STP_NODE && node.id() >= 1;
  }

  // Not const, as it collects the channels of all transfers. Programs need a processor; transfers
  // need a channel for each image, or no mapping at all if they bring only parameters.
  util::Status CheckStageMapping(int32_t id, const Stage& stage) {
    const StageMapping* const mapping =
        FindOrNull(mapping_.stage_mappings(), id);
    if (stage.has_program()) {
      if (mapping == nullptr || !IsProcessor(mapping->node_id())) {
        return Invalid() << "No processor for the program";
      }
      return util::OkStatus();
    }
    // Picks the side of the transfer that lies on the device: the buffers it fills when data comes
    // in, those it empties when data goes out.
    const bool is_input =
        stage.transfer().direction() == TransferDescription::HOST_TO_IPU;
    const auto& buffers =
        is_input ? stage.output_buffer_id() : stage.input_buffer_id();
    if (mapping == nullptr) {
      // The host writes parameters by itself.
      if (std::none_of(buffers.begin(), buffers.end(),
                       [this](int32_t id) { return IsInLineBuffer(id); })) {
        return util::OkStatus();
      }
      return Invalid() << "No channel for the image";
    }
    if (mapping->node_id().kind() != IpuNodeIdentifier::DMA_NODE ||
        mapping->node_id().id() < 0 ||
        !configurations_.dma_transfer_parameters().contains(id)) {
      return Invalid() << "Wrong transfer";
    }
    // Only the first node counts, and it needs an alignment after the ranges have spread.
    // Transfers without nodes need none.
    if (HasStage(id, info_)) {
      const IntegerList& nodes = info_.stage_node_map().at(id);
      if (nodes.entry().empty() ||
          !info_.stage_post_alignments().contains(nodes.entry(0))) {
        return Invalid() << "No alignment";
      }
    }
    for (const int32_t buffer_id : buffers) {
      const int32_t* const channel =
          FindOrNull(mapping->dma_channel_id_map(), buffer_id);
      if (channel == nullptr || *channel < 0 || !IsInLineBuffer(buffer_id)) {
        return Invalid() << "No channel to buffer " << buffer_id;
      }
      // The set spans all stages, so a channel serves one buffer in the whole pipeline; stages 0
      // and 1 of HalvingPipeline() use 0 and 1.
      if (!channels_.insert(*channel).second) {
        return Invalid() << "Another transfer has channel " << *channel;
      }
    }
    return util::OkStatus();
  }

  util::Status CheckSymbols() const {
    for (const auto& [stage_id, table] : symbol_tables_.stage_symbol_tables()) {
      RETURN_IF_ERROR(CheckFields(table.symbol_map()))
          << "in stage " << stage_id;
      for (const auto& [name, place] : table.symbol_map()) {
        // Symbols live in processor memory, whose buffers have passed CheckParameterShape() and so
        // have one dimension that begins at 0. Its end is the last valid index: with 0:6, end_x at
        // 6 fits and 7 would not.
        if (!mapping_.buffer_mappings().contains(place.buffer_id()) ||
            IsInLineBuffer(place.buffer_id()) || place.index() < 0 ||
            place.index() > shape_.buffer_shapes()
                                .at(place.buffer_id())
                                .dimension(0)
                                .end()) {
          return Invalid() << "No place for symbol " << name << " of stage "
                           << stage_id;
        }
      }
    }
    return util::OkStatus();
  }

  const PipelineGraph& graph_;
  const PipelineShape& shape_;
  const PipelineReshapeInfo& info_;
  const PipelineConfigurations& configurations_;
  const PipelineMapping& mapping_;
  const PipelineSymbolTables& symbol_tables_;
  // Filled by CheckNodes() and read by the checks of edges and alignments.
  std::set<int32_t> stage_nodes_;
  std::set<int32_t> buffer_nodes_;
  // Starts with the nodes of the seed stages and grows edge by edge in CheckEdges().
  std::set<int32_t> nodes_with_range_;
  std::set<int32_t> channels_;
};

}  // namespace

// The pass over ir comes first and skips maps; Validator checks their contents, since it knows
// which ids their keys may be.
util::Status ValidatePipelineIr(const PipelineIr& ir) {
  RETURN_IF_ERROR(CheckFields(ir));
  return Validator(ir).Validate();
}

}  // namespace pipeline_ir
