/*
 * Turns a graph of the catalog into a pipeline message. First, inputs, programs and outputs get
 * stages and buffers, with ids that count up in this order; images_ remembers for each name who
 * writes and who reads it. Then edges are added from the outputs back to the inputs. Last, one
 * pass over these edges computes the region of each stage and image, and with it the room that an
 * image takes in its pool. Later steps rely on the ids and on the order of the edges.
 */
#include "korvane/apps/halide/graph_messages.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/range.h"

namespace korvane::halide {
namespace {

using pipeline_ir::Buffer;
using pipeline_ir::IpuNodeIdentifier;
using pipeline_ir::PipelineIr;
using pipeline_ir::ProcessorMemoryLocation;
using DataEdge = pipeline_ir::PipelineReshapeInfo::DataEdge;

// The image processor moves blocks of 4 x 4 pixels.
constexpr int32_t kBlockSize = 4;
constexpr int32_t kSheetWidth = 64;
constexpr int32_t kLineBufferRows = 8;
// Every kind of image processor has at least as many.
constexpr int32_t kNumPools = 4;
// Bytes count as two here as well, so room in a pool doesn't depend on the element type.
constexpr int32_t kBytesPerPixel = 2;

// Columns and rows of a buffer or a stage.
using Shape = std::pair<base::Range, base::Range>;

pipeline_ir::NumericType NumericTypeOf(ElementType type) {
  switch (type) {
    case ElementType::kUint8:
      return pipeline_ir::UINT8;
    case ElementType::kInt16:
      return pipeline_ir::INT16;
    case ElementType::kUint16:
      return pipeline_ir::UINT16;
  }
  // Reached just by values outside the enum. Without a default case, compilers can warn about a
  // type that is missing above.
  return pipeline_ir::NUMERIC_TYPE_UNSPECIFIED;
}

// Both ends belong to the range. Each call appends a dimension, so callers must go in the order of
// columns, rows, planes.
void SetRange(const base::Range& range, pipeline_ir::ImageShape* shape) {
  auto* const dimension = shape->add_dimension();
  dimension->set_start(range.start);
  dimension->set_end(range.end);
}

// What is read for a range of elements.
base::Range Apply(const Footprint& footprint, const base::Range& range) {
  // Computed in 64 bits and rounded down also below zero, so that -1 / 2 is -1. Upsampling maps 0
  // to 479 onto 0 to 240, downsampling maps 0 to 959 onto -1 to 1919.
  const auto map = [&](int64_t element, int32_t offset) {
    return static_cast<int32_t>(base::FloorOfRatio(
        element * footprint.scale + offset, footprint.divisor));
  };
  return {map(range.start, footprint.first), map(range.end, footprint.last)};
}

// Builds one message. Stages and image buffers have their ids as nodes, those
// of buffers behind those of stages.
class MessageBuilder {
 public:
  // Keeps a reference, so the graph must outlive the builder.
  MessageBuilder(const Graph& graph, int32_t device_hash) : graph_(graph) {
    ir_.set_pipeline_name(graph.name);
    ir_.set_target_device_hash(device_hash);
    // Looks without effect, but the call makes the empty submessage present.
    ir_.mutable_pipeline_symbol_tables();
  }

  PipelineIr Build() {
    for (const GraphImage& image : graph_.inputs) AddInput(image);
    for (const GraphProgram& program : graph_.programs) AddProgram(program);
    for (const std::string& name : graph_.outputs) AddOutput(name);
    for (size_t i = 0; i < graph_.programs.size(); ++i) SetProgramText(i);
    AddEdges();
    AddShapes();
    // Members aren't moved implicitly. The message is gone afterwards, so a builder can build just
    // once.
    return std::move(ir_);
  }

 private:
  // Readers are added while stage ids count up, so they are sorted by id.
  struct ImageBuffer {
    int32_t id;
    int32_t writer;
    GraphImage image;
    // In the order of read pointers.
    std::vector<std::pair<int32_t, Footprint>> readers;
  };

  pipeline_ir::PipelineGraph* graph() { return ir_.mutable_pipeline_graph(); }
  // Creates the stage when its id is first used.
  pipeline_ir::Stage* stage(int32_t id) {
    return &(*graph()->mutable_stage_map())[id];
  }
  // Fails for an unknown name, so an image must be added before anything refers to it.
  ImageBuffer& image(const std::string& name) { return images_.at(name); }
  // Each output of a pyramid is half as large as the one before.
  size_t HalvingsOf(size_t output) const {
    // Two outputs, as those of the Laplace denoiser, have the same size. With four, the last one
    // is halved 3 times: 1024 becomes 128.
    return graph_.outputs.size() > 2 ? output : 0;
  }
  // Keeps buffers apart from stages as long as there are at most 1000 stages.
  static int32_t NodeOf(const ImageBuffer& buffer) { return 1000 + buffer.id; }

  // --- Stages

  void AddTransfer(const std::string& name, const GraphImage& image,
                   bool is_input, int32_t stage_id) {
    auto* const transfer = stage(stage_id)->mutable_transfer();
    transfer->set_name("__" + name);
    transfer->set_direction(
        is_input ? pipeline_ir::TransferDescription::HOST_TO_IPU
                 : pipeline_ir::TransferDescription::IPU_TO_HOST);
    transfer->mutable_layout()->set_element_type(NumericTypeOf(image.type));
    transfer->mutable_layout()->set_num_dimensions(
        image.num_components > 0 ? 3 : 2);
    transfer->set_is_streaming(true);
    AddImageStage(stage_id, kSheetWidth, kBlockSize);

    auto& configurations = *ir_.mutable_pipeline_configurations();
    auto& steps = (*configurations.mutable_dma_transfer_parameters())[stage_id];
    // The same size as the step of the stage, so each step moves one sheet.
    steps.mutable_sheet_size()->set_width(kSheetWidth);
    steps.mutable_sheet_size()->set_height(kBlockSize);
    steps.set_stripe_height(kBlockSize);
  }

  // A stage that goes over an image in steps.
  void AddImageStage(int32_t id, int32_t step_x, int32_t step_y) {
    // Stages of constants don't come through here. So they are missing in this map, which
    // AddShapes goes through, and get their shapes in AddConstants.
    auto& info = *ir_.mutable_reshape_info();
    (*info.mutable_stage_node_map())[id].add_entry(id);
    for (auto* const alignments : {info.mutable_stage_pre_alignments(),
                                   info.mutable_stage_post_alignments()}) {
      for (int axis = 0; axis < 2; ++axis) {
        auto* const alignment = (*alignments)[id].add_dimension();
        alignment->set_stride(kBlockSize);
        alignment->set_offset(0);
      }
    }
    auto& strides = *ir_.mutable_pipeline_configurations()
                         ->mutable_stage_traversal_strides();
    strides[id].set_x(step_x);
    strides[id].set_y(step_y);
  }

  void AddInput(const GraphImage& image) {
    const int32_t id = next_stage_++;
    AddTransfer(image.name, image, /*is_input=*/true, id);
    const ImageBuffer& buffer = AddImage(image, id);
    MapTransfer(id, buffer.id);
  }

  void AddOutput(const std::string& name) {
    const int32_t id = next_stage_++;
    ImageBuffer& buffer = image(name);
    AddTransfer(name, buffer.image, /*is_input=*/false, id);
    // The host counts as one more reader, with a read pointer of its own. It takes the image as it
    // is, hence the default footprint.
    AddReader(id, {}, &buffer);
    MapTransfer(id, buffer.id);
    output_stages_.push_back(id);
  }

  void MapTransfer(int32_t stage_id, int32_t buffer_id) {
    auto& mapping =
        (*ir_.mutable_pipeline_mapping()->mutable_stage_mappings())[stage_id];
    // Inputs and outputs share one DMA node, but each has its own channel.
    mapping.mutable_node_id()->set_kind(IpuNodeIdentifier::DMA_NODE);
    mapping.mutable_node_id()->set_id(0);
    (*mapping.mutable_dma_channel_id_map())[buffer_id] = next_channel_++;
  }

  void AddProgram(const GraphProgram& program) {
    const int32_t id = next_stage_++;
    // Each program gets a processor for itself, numbered from 1.
    const int32_t processor = ++num_processors_;
    program_stages_.push_back(id);
    auto& mapping =
        (*ir_.mutable_pipeline_mapping()->mutable_stage_mappings())[id];
    mapping.mutable_node_id()->set_kind(IpuNodeIdentifier::STP_NODE);
    mapping.mutable_node_id()->set_id(processor);
    AddImageStage(id, 16, 16);
    stage(id)->mutable_program()->set_name(program.name);
    // Before the outputs are added, so a program can't read what it writes itself. Images come
    // first among its input buffers, constants after them.
    for (const auto& input : program.inputs) {
      AddReader(id, input.footprint, &image(input.image));
    }
    for (const GraphImage& output : program.outputs) AddImage(output, id);
    int32_t offset = 0;
    for (const std::string& name : program.constants) {
      AddConstants(name, 1, id, processor, offset++);
    }
    // Takes the word behind the other constants: with three of them, it lies at byte 6.
    AddConstants(program.name + ".ipu_params", 1, id, processor, offset);
  }

  // --- Buffers

  ImageBuffer& AddImage(const GraphImage& image, int32_t writer) {
    const int32_t id = next_buffer_++;
    Buffer& buffer = (*graph()->mutable_buffer_map())[id];
    buffer.set_name("__" + image.name);
    buffer.set_kind(Buffer::INPUT_OUTPUT);
    buffer.mutable_padding_parameter()->set_method(
        pipeline_ir::PaddingParameter::MIRROR_IMAGE);
    buffer.set_writer_stage_id(writer);
    stage(writer)->add_output_buffer_id(id);
    (*ir_.mutable_reshape_info()->mutable_buffer_node_map())[id] = 1000 + id;

    auto& size = (*ir_.mutable_pipeline_configurations()
                       ->mutable_line_buffer_size_parameters())[id];
    size.mutable_fb_size()->set_fb_rows(kLineBufferRows);
    size.mutable_fb_size()->set_reuse_rows(0);
    auto* const location =
        (*ir_.mutable_pipeline_mapping()->mutable_buffer_mappings())[id]
            .add_location();
    location->mutable_node_id()->set_kind(IpuNodeIdentifier::LBP_NODE);
    // Consecutive ids go to different pools: buffer 6 is line buffer 1 of pool 2. The address in
    // the pool is set later by PlaceInPool, once the width is known.
    location->mutable_node_id()->set_id(id % kNumPools);
    auto* const place = location->mutable_line_buffer_location();
    place->set_line_buffer_id(id / kNumPools);
    place->set_sb_base_address(0);

    // Names must be unique, as emplace keeps an entry that is already there. The reference stays
    // valid when more images are added, since a map doesn't move its elements.
    return images_.emplace(image.name, ImageBuffer{id, writer, image, {}})
        .first->second;
  }

  void AddReader(int32_t stage_id, const Footprint& footprint,
                 ImageBuffer* buffer) {
    // The reader is noted in three places, which have to agree: its stage, the buffer in the
    // message, and the list for edges and read pointers.
    stage(stage_id)->add_input_buffer_id(buffer->id);
    (*graph()->mutable_buffer_map())[buffer->id].add_reader_stage_id(stage_id);
    buffer->readers.emplace_back(stage_id, footprint);
  }

  // Words in the memory of the only processor that reads them.
  void AddConstants(const std::string& name, int32_t count, int32_t reader,
                    int32_t processor, int32_t offset) {
    // Takes its stage id right behind those of its program, so programs don't have consecutive
    // ids. The Laplace denoiser of level 1 has inputs 0 to 5, the aligner 6 with its parameters 7,
    // and the filter 8 with its constants 9 to 12.
    const int32_t writer = next_stage_++;
    const int32_t id = next_buffer_++;
    auto* const transfer = stage(writer)->mutable_transfer();
    transfer->set_name("__" + name);
    transfer->set_direction(pipeline_ir::TransferDescription::HOST_TO_IPU);
    transfer->mutable_layout()->set_element_type(pipeline_ir::INT16);
    transfer->mutable_layout()->set_num_dimensions(1);
    transfer->set_is_streaming(false);
    stage(writer)->add_output_buffer_id(id);
    stage(reader)->add_input_buffer_id(id);

    Buffer& buffer = (*graph()->mutable_buffer_map())[id];
    buffer.set_name("__" + name);
    buffer.set_kind(Buffer::CONSTANTS);
    buffer.set_writer_stage_id(writer);
    buffer.add_reader_stage_id(reader);

    auto* const location =
        (*ir_.mutable_pipeline_mapping()->mutable_buffer_mappings())[id]
            .add_location();
    location->mutable_node_id()->set_kind(IpuNodeIdentifier::STP_NODE);
    location->mutable_node_id()->set_id(processor);
    auto* const place = location->mutable_processor_memory_location();
    place->set_kind(ProcessorMemoryLocation::SCALAR_DATA_MEMORY);
    place->set_offset_in_bytes(2 * offset);
    place->set_allocation_size(2 * count);

    auto& shapes = *ir_.mutable_pipeline_shape();
    // Set at once, since constants have no edges from which AddShapes could compute them.
    SetRange({0, count - 1}, &(*shapes.mutable_stage_shapes())[writer]);
    SetRange({0, count - 1}, &(*shapes.mutable_buffer_shapes())[id]);
  }

  // --- Programs

  // Read pointers follow the order of the readers' ids.
  std::string ReferenceTo(const ImageBuffer& buffer, int32_t reader) const {
    const int32_t pool = buffer.id % kNumPools;
    const int32_t line_buffer = buffer.id / kNumPools;
    // The number of readers with lower ids. The second reader of buffer 6 thus gets "2:1:1".
    const auto pointer = std::count_if(
        buffer.readers.begin(), buffer.readers.end(),
        [reader](const auto& other) { return other.first < reader; });
    return absl::StrCat(pool, ":", line_buffer, ":", pointer);
  }

  void SetProgramText(size_t index) {
    const GraphProgram& program = graph_.programs[index];
    const int32_t id = program_stages_[index];
    // For the Laplace layer it is "//<HostKernel> laplace 0:0:0 1:0:0 -> 2:0" and a line break.
    // These 42 characters are filled up with line breaks to 48, a multiple of 16. Constants aren't
    // mentioned.
    std::string text = "//<HostKernel> " + program.function;
    for (const auto& input : program.inputs) {
      absl::StrAppend(&text, " ", ReferenceTo(image(input.image), id));
    }
    absl::StrAppend(&text, " ->");
    for (const GraphImage& output : program.outputs) {
      const int32_t buffer = image(output.name).id;
      absl::StrAppend(&text, " ", buffer % kNumPools, ":", buffer / kNumPools);
    }
    text += "\n";
    text.resize(base::CeilOfRatio(static_cast<int64_t>(text.size()), 16) * 16,
                '\n');
    stage(id)->mutable_program()->set_pisa_binary(text);
  }

  // --- How sizes depend on each other: from the outputs back to the inputs

  void AddEdge(DataEdge::Kind kind, int32_t source, int32_t destination,
               const Footprint& footprint) {
    auto& info = *ir_.mutable_reshape_info();
    // Taken before the edge is added, so it is the index of the new one.
    const int32_t index = info.edge_size();
    DataEdge* const edge = info.add_edge();
    edge->set_kind(kind);
    edge->set_source_id(source);
    edge->set_dest_id(destination);
    // Both axes get the same values, which is why AddShapes reads just the first.
    for (int axis = 0; axis < 2; ++axis) {
      auto* const parameters =
          edge->mutable_coordinate_parameters()->add_dimension();
      parameters->set_scale(footprint.scale);
      parameters->set_divisor(footprint.divisor);
      parameters->mutable_offset()->set_start(footprint.first);
      parameters->mutable_offset()->set_end(footprint.last);
    }
    (*info.mutable_incoming_edge_index_map())[destination].add_entry(index);
    (*info.mutable_outgoing_edge_index_map())[source].add_entry(index);
  }

  void AddWriterEdges(int32_t writer) {
    for (const int32_t id : stage(writer)->output_buffer_id()) {
      AddEdge(DataEdge::OUTPUT_EDGE, writer, 1000 + id, {});
    }
  }

  void AddReaderEdges(int32_t reader) {
    // Goes by the names of the images, not by the order of the program's inputs. Constants aren't
    // among them and get no edges.
    for (const auto& [name, buffer] : images_) {
      for (const auto& [id, footprint] : buffer.readers) {
        if (id == reader) {
          AddEdge(DataEdge::INPUT_EDGE, NodeOf(buffer), reader, footprint);
        }
      }
    }
  }

  void AddEdges() {
    // In the pyramid with four outputs, the split alignments are 32, 16, 8 and 4, so a cut at 32
    // in the first is one at 4 in the last. In graphs with one or two outputs, they are 4.
    for (size_t i = 0; i < output_stages_.size(); ++i) {
      auto* const seed = ir_.mutable_reshape_info()->add_seed_stage();
      seed->set_stage_id(output_stages_[i]);
      seed->set_group_id(0);
      // All are cut at the same places.
      seed->set_split_alignment(kBlockSize
                                << (HalvingsOf(output_stages_.size() - 1) -
                                    HalvingsOf(i)));
      AddReaderEdges(output_stages_[i]);
    }
    // Backwards, so that all readers of an image have had their turn before its writer. AddShapes
    // depends on it: it goes over the edges once and needs the whole region of a destination
    // before it applies the edge to the source.
    for (auto it = program_stages_.rbegin(); it != program_stages_.rend();
         ++it) {
      AddWriterEdges(*it);
      AddReaderEdges(*it);
    }
    for (const GraphImage& input : graph_.inputs) {
      AddWriterEdges(image(input.name).writer);
    }
  }

  // --- The sizes for which it is compiled

  void AddShapes() {
    std::map<int32_t, Shape> shapes;  // By node.
    for (size_t i = 0; i < output_stages_.size(); ++i) {
      shapes[output_stages_[i]] = {{0, (graph_.width >> HalvingsOf(i)) - 1},
                                   {0, (graph_.height >> HalvingsOf(i)) - 1}};
    }
    for (const DataEdge& edge : ir_.reshape_info().edge()) {
      const auto& parameters = edge.coordinate_parameters().dimension(0);
      const Footprint footprint = {parameters.scale(), parameters.divisor(),
                                   parameters.offset().start(),
                                   parameters.offset().end()};
      // Fails for an image that nobody reads, so each one needs a reader or must be an output.
      const Shape& destination = shapes.at(edge.dest_id());
      const Shape needed = {Apply(footprint, destination.first),
                            Apply(footprint, destination.second)};
      // The first edge sets the region, others widen it. In the four-level pyramid, the third
      // program writes 0 to 255 for the host, but the fourth reads -1 to 255, so it has to compute
      // -1 to 255.
      const auto [known, is_new] = shapes.emplace(edge.source_id(), needed);
      if (is_new) continue;
      known->second.first.Union(needed.first);
      known->second.second.Union(needed.second);
    }
    auto& result = *ir_.mutable_pipeline_shape();
    for (const auto& [stage_id, nodes] : ir_.reshape_info().stage_node_map()) {
      auto& shape = (*result.mutable_stage_shapes())[stage_id];
      SetRange(shapes.at(stage_id).first, &shape);
      SetRange(shapes.at(stage_id).second, &shape);
    }
    for (const auto& [name, buffer] : images_) {
      const Shape& region = shapes.at(NodeOf(buffer));
      // Images without a third dimension still have one plane, so buffer shapes have three
      // dimensions in any case.
      const int32_t planes = std::max(buffer.image.num_components, 1);
      auto& shape = (*result.mutable_buffer_shapes())[buffer.id];
      SetRange(region.first, &shape);
      SetRange(region.second, &shape);
      SetRange({0, planes - 1}, &shape);
      PlaceInPool(buffer.id, region.first.end + 1 - region.first.start, planes);
    }
  }

  void PlaceInPool(int32_t buffer_id, int32_t width, int32_t planes) {
    // A width of 257 is rounded up to 260, which gives 8 * 1 * 2 * 260 = 4160 bytes for one plane.
    const int32_t size =
        kLineBufferRows * planes * kBytesPerPixel *
        static_cast<int32_t>(base::RoundUpToCongruent(width, kBlockSize, 0));
    auto* const place =
        (*ir_.mutable_pipeline_mapping()->mutable_buffer_mappings())[buffer_id]
            .mutable_location(0)
            ->mutable_line_buffer_location();
    // Buffers of a pool lie one behind the other without gaps, in the order of their images'
    // names, as AddShapes calls it.
    int32_t& end = pool_ends_[buffer_id % kNumPools];
    place->set_fb_base_address(end);
    place->set_allocation_size(size);
    end += size;
  }

  const Graph& graph_;
  PipelineIr ir_;
  // Sorted by name, which makes the order of edges and the addresses in the pools the same in each
  // run.
  std::map<std::string, ImageBuffer> images_;
  std::vector<int32_t> program_stages_;
  std::vector<int32_t> output_stages_;
  int32_t next_stage_ = 0;
  int32_t next_buffer_ = 0;
  int32_t next_channel_ = 0;
  int32_t num_processors_ = 0;
  int32_t pool_ends_[kNumPools] = {};
};

}  // namespace

// The hash is just stored in the message. Nothing else depends on it, so all kinds get the same
// wiring.
PipelineIr MakePipelineIr(const Graph& graph, int32_t device_hash) {
  return MessageBuilder(graph, device_hash).Build();
}

}  // namespace korvane::halide
