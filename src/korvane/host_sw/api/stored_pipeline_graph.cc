/*
 * Turns a pipeline into a stored message and builds an equal pipeline from such a message. Writing
 * visits the stages and buffers that need a place in hardware, and what a stage does with a buffer
 * goes on an edge between their names. Reading runs through one loader in a fixed order: buffers,
 * stages, connections, then edges, as later steps look up what earlier ones have registered.
 * Contradictions in the message end the load with an error. Borders of the host's images come
 * last, on a pipeline that is already loaded.
 */
#include "korvane/host_sw/api/stored_pipeline_graph.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "korvane/compiler/mapping/pipeline_checks.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/stored_region.h"
#include "korvane/interfaces/hardware/noc_description.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

namespace proto = precompiled_graph_proto;
using base::Range;
using common::hardware::kNocDataBlockWidth;
using korvane::BufferAxis;
using korvane::DmaOperation;
using korvane::Pipeline;
using korvane::PipelineBuffer;
using korvane::PipelineStage;
using korvane::Program;
using korvane::ProgramBuffer;

void Store(int64_t x, int64_t y, proto::CoordinatePair* stored) {
  stored->set_x(static_cast<int32_t>(x));
  stored->set_y(static_cast<int32_t>(y));
}

void Store(int64_t start, int64_t end, proto::Range* stored) {
  stored->set_start(static_cast<int32_t>(start));
  stored->set_end(static_cast<int32_t>(end));
}

// --- Writing

bool IsStored(const PipelineStage* stage) {
  // Both overloads also filter the ids that stages and buffers keep of each other. Otherwise a
  // stored node could name one that was left out, and loading would refuse the graph.
  return korvane::mapping::DoesRequireMapping(*stage);
}
bool IsStored(const PipelineBuffer* buffer) {
  return buffer->RequiresLineBuffer();
}

void StoreTransfer(const PipelineStage& stage, proto::PipelineStage* stored) {
  const DmaOperation& operation = *stage.dma_operation();
  // The mere presence of this field marks the stage as a transfer when it is loaded, so programs
  // must leave it unset. Which of the two names is meant follows from the direction: an input
  // transfer has an output name, and the other way round.
  stored->set_dma_buffer_name(stage.IsInputDmaStage() ? operation.output_name
                                                      : operation.input_name);
  stored->set_dma_split_width(operation.split_width);
  stored->set_dma_split_boundary(operation.split_boundary);
  stored->set_dma_num_dimensions(operation.num_dimensions);
}

// Keeps which inputs each output depends on, as pairs of program buffer names. The loader looks
// these names up among the buffers of the same stage.
void StoreProgram(const PipelineStage& stage, proto::PipelineStage* stored) {
  for (const PipelineBuffer* output : stage.output_buffers()) {
    for (const PipelineBuffer* input : stage.GetInputBuffersOf(*output)) {
      if (!IsStored(output) || !IsStored(input)) continue;
      auto* const dependency = stored->add_buffer_dependency();
      dependency->set_input(input->program_buffer_name());
      dependency->set_output(output->program_buffer_name());
    }
  }
  // Without an alignment both messages stay unset. The loader goes by the presence of the base,
  // and refuses a base that has no offset.
  if (!stage.program()->HasStartAddressAlignment()) return;
  const korvane::StartAddressAlignment alignment =
      stage.program()->GetStartAddressAlignment();
  Store(alignment.x, alignment.y, stored->mutable_alignment_base());
  Store(alignment.x_offset, alignment.y_offset,
        stored->mutable_alignment_offset());
}

void StoreStage(const PipelineStage& stage, proto::PipelineStage* stored) {
  stored->set_name(stage.name());
  stored->set_stage_id(stage.stage_id());
  stored->set_is_cloned(stage.is_cloned());
  stored->set_program_or_dma_name(stage.program_or_operation_name());
  if (stage.IsDmaStage()) {
    StoreTransfer(stage, stored);
  } else {
    StoreProgram(stage, stored);
  }
  // The stride is stored for programs and transfers alike, as both get it back on loading.
  const korvane::Pixels stride = stage.Stride();
  Store(stride.x, stride.y, stored->mutable_stride());
  for (const PipelineBuffer* input : stage.input_buffers()) {
    if (IsStored(input)) stored->add_input_buffer_id(input->buffer_id());
  }
  for (const PipelineBuffer* output : stage.output_buffers()) {
    if (IsStored(output)) stored->add_output_buffer_id(output->buffer_id());
  }
}

// Transfers use each element once.
void StoreAccess(const PipelineStage& stage, const PipelineBuffer& buffer,
                 bool is_read, proto::PipelineEdge* edge) {
  // Components are stored before the branch for transfers, because these need them too: the loader
  // derives the planes of an input transfer from this range.
  const Range& components = buffer.component_range();
  Store(components.start, components.end, edge->mutable_offset_z());
  // The loader accepts no other values from a transfer than this ratio of 1 to 1 and offsets from
  // 0 to 0.
  if (stage.IsDmaStage()) {
    Store(1, 1, edge->mutable_scale());
    Store(1, 1, edge->mutable_divisor());
    Store(0, 0, edge->mutable_offset_x());
    Store(0, 0, edge->mutable_offset_y());
    return;
  }
  const ProgramBuffer& access = is_read ? buffer.GetProgramBuffer(&stage)
                                        : buffer.GetWriterProgramBuffer(&stage);
  Store(access.x.scale, access.y.scale, edge->mutable_scale());
  Store(access.x.divisor, access.y.divisor, edge->mutable_divisor());
  // A stage that reads back what it writes has one record for both. There the minimum and maximum
  // offsets belong to the read, so a write must ask for its own offsets, or its edge would tell
  // those of the read.
  const auto store_offsets = [is_read](const BufferAxis& axis,
                                       proto::Range* stored) {
    const BufferAxis::Span offsets =
        is_read ? BufferAxis::Span{axis.min_offset, axis.max_offset}
                : axis.EffectiveWriteOffsets();
    Store(offsets.first, offsets.last, stored);
  };
  store_offsets(access.x, edge->mutable_offset_x());
  store_offsets(access.y, edge->mutable_offset_y());
  const ProgramBuffer::PipelineAccess& region =
      is_read ? access.input_access : access.output_access;
  StoreRegion(region.region, edge->mutable_access_region());
  edge->set_min_iteration(region.min_iteration);
  // The buffer's name is set only for a scale that is bound at run time, and its presence is what
  // makes the loader bind it again. The least scale goes with it.
  if (access.x.run_time_scale.is_late_bound()) {
    edge->set_scale_buffer_name_x(access.x.run_time_scale.buffer_name());
    edge->set_least_scale_x(access.x.run_time_scale.min());
  }
  if (access.y.run_time_scale.is_late_bound()) {
    edge->set_scale_buffer_name_y(access.y.run_time_scale.buffer_name());
    edge->set_least_scale_y(access.y.run_time_scale.min());
  }
}

// Adds the buffer and one edge for each stored stage that writes or reads it. The position of the
// stage's name, as source or as destination, is all that tells a write from a read. Edges of
// writers come before those of readers, though the loader doesn't rely on it.
void StoreBuffer(const PipelineBuffer& buffer, proto::PipelineGraph* graph) {
  proto::PipelineBuffer* const stored = graph->add_buffer();
  stored->set_name(buffer.name());
  stored->set_buffer_id(buffer.buffer_id());
  stored->set_kind(static_cast<proto::PipelineBuffer::Kind>(buffer.kind()));
  stored->set_is_cloned(buffer.is_cloned());
  stored->set_program_buffer_name(buffer.program_buffer_name());
  const common::hardware::BufferPadding& padding = buffer.padding();
  stored->mutable_padding()->set_method(
      static_cast<proto::PaddingParameter::PaddingMethod>(padding.method));
  stored->mutable_padding()->set_value_or_period(padding.value_or_period);
  StoreRegion(padding.padding_region,
              stored->mutable_padding()->mutable_padding_region());
  if (buffer.is_padding_compiled()) stored->set_is_padding_compiled(true);
  // SetBorders looks for this mark later, to put the stored padding back over the one that follows
  // from the host's images.
  if (korvane::mapping::IsPaddingEnforced(buffer)) {
    stored->set_is_padding_enforced(true);
  }
  const auto& address = buffer.preferred_mapping().address;
  stored->set_slice_id_lsb(address.slice_id_lsb);
  stored->set_slice_id_width(address.slice_id_width);
  for (const PipelineStage* writer : buffer.writers()) {
    if (!IsStored(writer)) continue;
    stored->add_writer_stage_id(writer->stage_id());
    proto::PipelineEdge* const edge = graph->add_edge();
    edge->set_source(writer->name());
    edge->set_dest(buffer.name());
    StoreAccess(*writer, buffer, /*is_read=*/false, edge);
  }
  for (const PipelineStage* reader : buffer.readers()) {
    if (!IsStored(reader)) continue;
    stored->add_reader_stage_id(reader->stage_id());
    proto::PipelineEdge* const edge = graph->add_edge();
    edge->set_source(buffer.name());
    edge->set_dest(reader->name());
    StoreAccess(*reader, buffer, /*is_read=*/true, edge);
  }
}

// --- Reading

template <typename... Texts>
util::Status Refuse(const Texts&... texts) {
  // All refusals of the loader go through here, so they share one error code and one prefix.
  return util::InvalidArgumentError(
      absl::StrCat("Stored pipeline: ", texts...));
}

// Whether an output can be put together from what copies of a stage write.
bool CanCollectParts(const PipelineStage& transfer) {
  const std::vector<PipelineBuffer*>& parts = transfer.input_buffers();
  // An input transfer has no input buffers and an output transfer may have a single one. Neither
  // has anything to put together, so their split values aren't looked at.
  if (parts.size() < 2) return true;
  const DmaOperation& operation = *transfer.dma_operation();
  // The width and the boundary must be at least 1, and the boundary must be a whole number of data
  // blocks. The parts must be cloned images with one program buffer name, that of the first part.
  return operation.split_width >= 1 && operation.split_boundary >= 1 &&
         operation.split_boundary % kNocDataBlockWidth == 0 &&
         std::all_of(parts.begin(), parts.end(), [&](const PipelineBuffer* p) {
           return p->is_cloned() && p->IsImage() &&
                  p->program_buffer_name() == parts[0]->program_buffer_name();
         });
}

// Used twice: for the padding that a buffer gets on loading, and again when SetBorders restores an
// enforced one.
common::hardware::BufferPadding LoadPadding(
    const proto::PipelineBuffer& stored) {
  return {
      static_cast<common::hardware::PaddingMethod>(stored.padding().method()),
      stored.padding().value_or_period(),
      LoadRegion(stored.padding().padding_region())};
}

// Builds one bundle from one message. The maps hold plain pointers to nodes that the pipeline in
// the bundle owns, and they serve only while loading. Load gives the bundle away, so a loader can
// be used once.
class PipelineLoader {
 public:
  explicit PipelineLoader(const proto::PipelineGraph& stored)
      : stored_(stored), bundle_(std::make_unique<PipelineBundle>()) {}

  // The order matters. Connect needs all nodes, as stages and buffers refer to each other by id.
  // Edges need the connections, because an edge is accepted only between a stage and a buffer that
  // are already joined. Only after the last edge can it be told which ones are lacking.
  util::StatusOr<std::unique_ptr<PipelineBundle>> Load() {
    for (const proto::PipelineBuffer& buffer : stored_.buffer()) {
      RETURN_IF_ERROR(AddBuffer(buffer));
    }
    for (const proto::PipelineStage& stage : stored_.stage()) {
      RETURN_IF_ERROR(AddStage(stage));
    }
    RETURN_IF_ERROR(Connect());
    for (const proto::PipelineEdge& edge : stored_.edge()) {
      RETURN_IF_ERROR(AddAccess(edge));
    }
    RETURN_IF_ERROR(CheckAccesses());
    // A topological order exists only without cycles, so this is checked before the order is
    // computed.
    if (pipeline().BuildStageGraph().HasCycle()) return Refuse("a cycle");
    RETURN_IF_ERROR(pipeline().ComputeTopologicalOrder());
    return std::move(bundle_);
  }

 private:
  Pipeline& pipeline() { return bundle_->pipeline; }

  // Of several nodes with a name, edges mean the first.
  template <typename Node>
  static util::Status Register(const std::string& name, int32_t id, Node* node,
                               std::map<std::string, Node*>* by_name,
                               std::map<int32_t, Node*>* by_id) {
    // Here emplace leaves an existing entry alone, which is what keeps the first node under a
    // shared name. Later ones can still be found by id.
    by_name->emplace(name, node);
    return by_id->emplace(id, node).second
               ? util::OkStatus()
               : Refuse("second ", name, " with id ", id);
  }
  // The next new node gets the next number.
  template <typename Nodes>
  static bool IsFree(int32_t id, const Nodes& by_id) {
    // The largest value is refused as well: after 2147483647 there would be no next number in 32
    // bits.
    return id >= 0 && id < std::numeric_limits<int32_t>::max() &&
           by_id.count(id) == 0;
  }

  util::Status AddBuffer(const proto::PipelineBuffer& stored) {
    if (!IsFree(stored.buffer_id(), buffers_by_id_)) {
      return Refuse("buffer id ", stored.buffer_id());
    }
    // Checked before SetSlices gets the values. The width and the lowest bit are judged together,
    // as they describe one field of an address.
    if (!korvane::LineBufferMapping::IsSliceIdSupported(
            stored.slice_id_width(), stored.slice_id_lsb())) {
      return Refuse("slices of ", stored.name());
    }
    PipelineBuffer* const buffer = pipeline().AddBuffer(
        stored.program_buffer_name(),
        static_cast<PipelineBuffer::Kind>(stored.kind()), stored.buffer_id());
    // The flags and the padding are set one by one, since AddBuffer takes only the name, the kind
    // and the id.
    buffer->set_is_cloned(stored.is_cloned());
    buffer->set_padding(LoadPadding(stored));
    if (stored.is_padding_compiled()) buffer->set_is_padding_compiled();
    buffer->SetSlices(stored.slice_id_width(), stored.slice_id_lsb());
    return Register(stored.name(), stored.buffer_id(), buffer, &buffers_,
                    &buffers_by_id_);
  }

  // Checks what can be told from the stage alone, before anything is added to the pipeline.
  // Whether its buffer ids exist is left to Connect.
  util::Status AddStage(const proto::PipelineStage& stored) {
    if (!IsFree(stored.stage_id(), stages_by_id_)) {
      return Refuse("stage id ", stored.stage_id());
    }
    // Without this check, a transfer with no buffers at all would pass for an input, as
    // AddTransfer decides by the empty list of inputs.
    if (stored.input_buffer_id().empty() && stored.output_buffer_id().empty()) {
      return Refuse(stored.name(), " has no buffers");
    }
    const auto is_step = [](const proto::CoordinatePair& step) {
      return step.x() >= 1 && step.y() >= 1;
    };
    const auto& [base, offset] =
        std::tie(stored.alignment_base(), stored.alignment_offset());
    // A missing stride is accepted, but one that is present must be at least 1 both ways. An
    // alignment is for programs only, needs its offset, and the offset must lie from 0 to below
    // the base. With a base of 4 by 2, the offset (1, 0) passes, while (4, 0) is refused because 4
    // is not below 4.
    if ((stored.has_stride() && !is_step(stored.stride())) ||
        (stored.has_alignment_base() &&
         (stored.has_dma_buffer_name() || !stored.has_alignment_offset() ||
          !is_step(base) || offset.x() < 0 || offset.x() >= base.x() ||
          offset.y() < 0 || offset.y() >= base.y()))) {
      return Refuse("the steps of ", stored.name());
    }
    PipelineStage* const stage =
        stored.has_dma_buffer_name() ? AddTransfer(stored) : AddProgram(stored);
    // AddTransfer returns null for a transfer that has both input and output buffers.
    if (stage == nullptr) {
      return Refuse(stored.name(), " moves images both ways");
    }
    stage->set_is_cloned(stored.is_cloned());
    return Register(stored.name(), stored.stage_id(), stage, &stages_,
                    &stages_by_id_);
  }

  // The direction isn't stored but follows from the buffers: a transfer that reads none brings an
  // image in, and one that writes none takes an image out.
  PipelineStage* AddTransfer(const proto::PipelineStage& stored) {
    const bool is_input = stored.input_buffer_id().empty();
    if (!is_input && !stored.output_buffer_id().empty()) return nullptr;
    auto operation = std::make_unique<DmaOperation>();
    operation->name = stored.program_or_dma_name();
    (is_input ? operation->output_name : operation->input_name) =
        stored.dma_buffer_name();
    operation->split_width = stored.dma_split_width();
    operation->split_boundary = stored.dma_split_boundary();
    operation->num_dimensions = stored.dma_num_dimensions();
    operation->stride = {stored.stride().x(), stored.stride().y()};
    // The description of the host's buffer must exist before edges are added, as AddTransferAccess
    // writes the number of components into it.
    operation->buffer.emplace();
    operation->transfer_description.emplace();
    return pipeline().AddDmaStage(std::move(operation), stored.stage_id());
  }

  PipelineStage* AddProgram(const proto::PipelineStage& stored) {
    // The bundle owns the program and the stage only points to it. Each program has its own
    // allocation, so the pointer stays valid when the vector grows.
    Program* const program = bundle_->programs
                                 .emplace_back(std::make_unique<Program>(
                                     stored.program_or_dma_name()))
                                 .get();
    // Of the traversal, only the stride is stored. A fixed raster scan serves to carry it, so that
    // the stage gives the same stride again.
    program->set_traversal_method({korvane::TraversalMethod::FIXED_RASTER_SCAN,
                                   stored.stride().x(), stored.stride().y()});
    if (stored.has_alignment_base()) {
      program->SetStartAddressAlignment(
          {stored.alignment_base().x(), stored.alignment_base().y(),
           stored.alignment_offset().x(), stored.alignment_offset().y()});
    }
    return pipeline().AddStage(program, stored.stage_id());
  }

  // Both sides must tell the same.
  util::Status Connect() {
    using Connections = std::set<std::pair<int32_t, int32_t>>;
    // All four hold pairs of a buffer id and a stage id, so that they can be compared directly. If
    // stage 5 lists buffer 2 as an input, (2, 5) goes into the inputs, and buffer 2 must list
    // stage 5 as a reader to put the same pair into the readers.
    Connections inputs, outputs, readers, writers;
    for (const proto::PipelineStage& stored : stored_.stage()) {
      PipelineStage* const stage = stages_by_id_.at(stored.stage_id());
      for (const int32_t id : stored.input_buffer_id()) {
        const auto buffer = buffers_by_id_.find(id);
        // Refuses an unknown id and also a buffer that the stage lists twice, for which emplace
        // reports that the pair is already there.
        if (buffer == buffers_by_id_.end() ||
            !inputs.emplace(id, stored.stage_id()).second) {
          return Refuse(stored.name(), " reads buffer ", id);
        }
        stage->AddInputBuffer(buffer->second);
      }
      for (const int32_t id : stored.output_buffer_id()) {
        const auto buffer = buffers_by_id_.find(id);
        if (buffer == buffers_by_id_.end() ||
            !outputs.emplace(id, stored.stage_id()).second) {
          return Refuse(stored.name(), " writes buffer ", id);
        }
        stage->AddOutputBuffer(buffer->second);
      }
    }
    for (const proto::PipelineBuffer& stored : stored_.buffer()) {
      for (const int32_t id : stored.reader_stage_id()) {
        readers.emplace(stored.buffer_id(), id);
      }
      for (const int32_t id : stored.writer_stage_id()) {
        writers.emplace(stored.buffer_id(), id);
      }
    }
    // From here on, each stage id in a buffer is known to exist: its pair equals one that came
    // from a registered stage. The lookups with at() below rely on this.
    if (inputs != readers || outputs != writers) {
      return Refuse("stages and buffers disagree");
    }
    // Goes through the buffers again instead of adding readers and writers along with the stages.
    // So each buffer keeps its own order of them, and storing the pipeline again gives the same
    // message.
    for (const proto::PipelineBuffer& stored : stored_.buffer()) {
      PipelineBuffer* const buffer = buffers_by_id_.at(stored.buffer_id());
      for (const int32_t id : stored.reader_stage_id()) {
        buffer->AddReader(stages_by_id_.at(id));
      }
      for (const int32_t id : stored.writer_stage_id()) {
        buffer->AddWriter(stages_by_id_.at(id));
      }
    }
    // This has to wait for the connections, as both the parts of a transfer and the names in the
    // dependencies are looked up among the buffers of the stage.
    for (const proto::PipelineStage& stored : stored_.stage()) {
      PipelineStage* const stage = stages_by_id_.at(stored.stage_id());
      if (stage->IsDmaStage()) {
        if (CanCollectParts(*stage)) continue;
        return Refuse("the parts of ", stored.name());
      }
      korvane::BufferDependencies::Map dependencies;
      for (const auto& dependency : stored.buffer_dependency()) {
        if (stage->FindInputBufferByName(dependency.input()) == nullptr ||
            stage->FindOutputBufferByName(dependency.output()) == nullptr) {
          return Refuse(stored.name(), " depends on unknown buffers");
        }
        // The map goes from an output to all its inputs, so several stored pairs with the same
        // output gather in one list.
        dependencies[dependency.output()].push_back(dependency.input());
      }
      stage->buffer_dependencies() =
          korvane::BufferDependencies(std::move(dependencies));
    }
    return util::OkStatus();
  }

  util::Status AddAccess(const proto::PipelineEdge& edge) {
    // Edges have no field for their direction. If the source is the name of a stage, the edge is a
    // write, and otherwise it must lead from a buffer to a stage that reads it.
    const bool is_read = stages_.count(edge.source()) == 0;
    const auto stage = stages_.find(is_read ? edge.dest() : edge.source());
    const auto buffer = buffers_.find(is_read ? edge.source() : edge.dest());
    if (stage == stages_.end() || buffer == buffers_.end() ||
        !(is_read ? stage->second->HasInputBuffer(buffer->second)
                  : stage->second->HasOutputBuffer(buffer->second))) {
      return Refuse("no way from ", edge.source(), " to ", edge.dest());
    }
    // Remembered by name for CheckAccesses, which later looks for an edge for each connection.
    accesses_.emplace(edge.source(), edge.dest());
    // Only components may be none: from 0 to -1.
    for (const auto& [range, shortest] :
         {std::pair(&edge.offset_x(), 1), std::pair(&edge.offset_y(), 1),
          std::pair(&edge.offset_z(), 0)}) {
      // The length is counted in 64 bits, as a damaged range could overflow 32. From 0 to -1 gives
      // 0, which is enough for components but too short for x and y, where at least 1 is needed.
      if (int64_t{range->end()} - range->start() + 1 < shortest) {
        return Refuse("a range from ", range->start(), " to ", range->end());
      }
    }
    // Others go into the memory of processors.
    if (stage->second->IsDmaStage() && is_read && !buffer->second->IsImage()) {
      return Refuse("no image: ", edge.source());
    }
    buffer->second->set_component_range(
        {edge.offset_z().start(), edge.offset_z().end()});
    return stage->second->IsDmaStage()
               ? AddTransferAccess(edge, is_read, stage->second)
               : AddProgramAccess(edge, is_read, *buffer->second,
                                  stage->second->program());
  }

  // Makes sure that a transfer takes elements one to one, just as StoreAccess writes it. For an
  // input transfer it also sets the components per plane, which no other field tells.
  static util::Status AddTransferAccess(const proto::PipelineEdge& edge,
                                        bool is_read, PipelineStage* stage) {
    const auto is = [](const auto& pair, int32_t value) {
      return pair.x() == value && pair.y() == value;
    };
    const auto is_zero = [](const proto::Range& range) {
      return range.start() == 0 && range.end() == 0;
    };
    if (!is(edge.scale(), 1) || !is(edge.divisor(), 1) ||
        !is_zero(edge.offset_x()) || !is_zero(edge.offset_y())) {
      return Refuse("a transfer scales images: ", edge.source());
    }
    if (is_read) return util::OkStatus();
    // As the range must start at 0, the length is the end plus 1: 0 to 2 gives 3 components, and 0
    // to -1 gives none, which is accepted. In 64 bits, even the largest end doesn't overflow
    // before it is compared with the limit.
    const int64_t length = int64_t{edge.offset_z().end()} + 1;
    // Images have some hundred at most.
    constexpr int64_t kMaxComponents = 1 << 16;
    if (edge.offset_z().start() != 0 || length < 0 || length > kMaxComponents) {
      return Refuse("components of ", edge.source());
    }
    stage->dma_operation()->buffer->components_per_plane = length;
    return util::OkStatus();
  }

  // Fills the program's record of one buffer. A stage that reads back its own output has two edges
  // for it, and both meet in a single record, found by the program buffer name.
  static util::Status AddProgramAccess(const proto::PipelineEdge& edge,
                                       bool is_read,
                                       const PipelineBuffer& buffer,
                                       Program* program) {
    // Scales and divisors below 1 are refused for reads and writes. The region and the first
    // iteration are required only of reads; a write may leave them out.
    if (edge.scale().x() < 1 || edge.scale().y() < 1 ||
        edge.divisor().x() < 1 || edge.divisor().y() < 1 ||
        (is_read && (!edge.has_access_region() || !edge.has_min_iteration()))) {
      return Refuse("the access from ", edge.source(), " to ", edge.dest());
    }
    ProgramBuffer access;
    access.name = buffer.program_buffer_name();
    access.type = is_read ? korvane::IO_INPUT : korvane::IO_OUTPUT;
    access.x.scale = edge.scale().x();
    access.y.scale = edge.scale().y();
    access.x.divisor = edge.divisor().x();
    access.y.divisor = edge.divisor().y();
    access.min_z = edge.offset_z().start();
    access.max_z = edge.offset_z().end();
    ProgramBuffer* record = program->FindBuffer(access.name);
    if (record == nullptr) {
      record = program->AddBuffer(access);
    } else if (record->type == access.type || !record->SameRatio(access) ||
               record->type == korvane::IO_ACCUMULATOR ||
               record->min_z != access.min_z || record->max_z != access.max_z) {
      return Refuse(program->name(), " uses ", access.name, " in two ways");
    } else {
      record->type = korvane::IO_ACCUMULATOR;
    }
    const auto set_offsets = [is_read, record](const proto::Range& stored,
                                               BufferAxis* axis) {
      // Keeps the result independent of the order of edges. Say the write covers 0 to 0 and the
      // read -1 to -1. If the write comes first, it fills both pairs, and the read then replaces
      // the minimum and maximum. If the read comes first, the record is already an accumulator
      // when the write arrives, which then sets only the write offsets. Either way the minimum and
      // maximum are -1 and the write offsets 0.
      if (is_read || record->type == korvane::IO_OUTPUT) {
        axis->min_offset = stored.start();
        axis->max_offset = stored.end();
      }
      if (!is_read) axis->write_offsets = {stored.start(), stored.end()};
    };
    set_offsets(edge.offset_x(), &record->x);
    set_offsets(edge.offset_y(), &record->y);
    // Each direction has its own place, so the second edge doesn't replace the region of the
    // first.
    ProgramBuffer::PipelineAccess& region =
        is_read ? record->input_access : record->output_access;
    region.region = LoadRegion(edge.access_region());
    region.min_iteration = edge.min_iteration();
    if (edge.has_scale_buffer_name_x()) {
      record->x.run_time_scale.BindBuffer(edge.scale_buffer_name_x(),
                                          edge.least_scale_x());
    }
    if (edge.has_scale_buffer_name_y()) {
      record->y.run_time_scale.BindBuffer(edge.scale_buffer_name_y(),
                                          edge.least_scale_y());
    }
    return util::OkStatus();
  }

  // Later, everybody asks for them. Programs have records of their own.
  util::Status CheckAccesses() const {
    // Stages list buffers by id but edges go by name, so the names must be found first.
    std::map<int32_t, std::string> buffer_names;
    for (const proto::PipelineBuffer& buffer : stored_.buffer()) {
      buffer_names[buffer.buffer_id()] = buffer.name();
    }
    for (const proto::PipelineStage& stored : stored_.stage()) {
      // False for a stage whose name an earlier one already has. Edges with this name were given
      // to the earlier stage, so a program in this place would have no records.
      const bool is_first =
          stages_.at(stored.name()) == stages_by_id_.at(stored.stage_id());
      const auto has_access = [&](int32_t buffer_id, bool is_read) {
        const std::string& buffer = buffer_names.at(buffer_id);
        const bool is_meant =
            buffers_.at(buffer) == buffers_by_id_.at(buffer_id);
        const bool is_program = !stored.has_dma_buffer_name();
        // An edge with the right names is always needed. A program must also be the first of its
        // name and so must its buffer, while transfers may share a name, because they have no
        // program that lacks a record.
        return (!is_program || (is_first && is_meant)) &&
               accesses_.count(is_read ? std::pair(buffer, stored.name())
                                       : std::pair(stored.name(), buffer)) != 0;
      };
      for (const int32_t id : stored.input_buffer_id()) {
        if (!has_access(id, true)) return Refuse(stored.name(), " lacks edges");
      }
      for (const int32_t id : stored.output_buffer_id()) {
        if (!has_access(id, false))
          return Refuse(stored.name(), " lacks edges");
      }
    }
    return util::OkStatus();
  }

  // Only a reference, so the message must outlive the loader.
  const proto::PipelineGraph& stored_;
  std::unique_ptr<PipelineBundle> bundle_;
  // By the names that edges use, and by id.
  std::map<std::string, PipelineStage*> stages_;
  std::map<std::string, PipelineBuffer*> buffers_;
  std::map<int32_t, PipelineStage*> stages_by_id_;
  std::map<int32_t, PipelineBuffer*> buffers_by_id_;
  // The source and destination of the edges that joined a known stage and buffer.
  std::set<std::pair<std::string, std::string>> accesses_;
};

}  // namespace

// Keeps the order in which the pipeline has its stages and buffers. The edges aren't gathered
// here: StoreBuffer adds them along with each buffer.
proto::PipelineGraph PipelineToProto(const Pipeline& pipeline) {
  proto::PipelineGraph stored;
  for (const PipelineStage* stage : pipeline.stages()) {
    if (IsStored(stage)) StoreStage(*stage, stored.add_stage());
  }
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (IsStored(buffer)) StoreBuffer(*buffer, &stored);
  }
  return stored;
}

util::StatusOr<std::unique_ptr<PipelineBundle>> ProtoToPipeline(
    const proto::PipelineGraph& stored) {
  return PipelineLoader(stored).Load();
}

// The pipeline must have been loaded from the same stored graph, since its buffers are found by
// the ids in there.
util::Status SetBorders(const std::vector<korvane::mapping::GraphImage>& images,
                        const proto::PipelineGraph& stored,
                        Pipeline* pipeline) {
  // This must come first. It sets paddings from the images, and would otherwise replace the
  // enforced ones that the loop puts back.
  RETURN_IF_ERROR(korvane::mapping::SetBufferPaddings(images, pipeline));
  for (const proto::PipelineBuffer& stored_buffer : stored.buffer()) {
    if (!stored_buffer.is_padding_enforced()) continue;
    PipelineBuffer* const buffer =
        pipeline->FindBufferById(stored_buffer.buffer_id());
    common::hardware::BufferPadding padding = LoadPadding(stored_buffer);
    // Some only concern the rows and columns that the line buffer has.
    if (padding.padding_region.IsValid()) {
      padding.padding_region = buffer->padding().padding_region;
    }
    buffer->set_padding(padding);
  }
  return util::OkStatus();
}

}  // namespace imx_internal
