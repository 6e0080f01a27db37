/*
 * Holds one complete pipeline as text and derives the others from it by editing the parsed
 * message. The text is parsed anew on each call, so callers own the result and can change it
 * without touching another test's copy. The edits rely on the ids, the order of the edges and the
 * number of dimensions in the text, so they must change along with it. Since the same ids turn up
 * in graph, shapes, reshape info, configurations and mapping, an edit to one part usually needs
 * its counterpart in the others.
 */
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

#include <cstdint>
#include <string>

#include "base/check.h"
#include "google/protobuf/text_format.h"

namespace pipeline_ir {
namespace {

// The numbers depend on each other. Stage 4 covers 368 rows for an image of 360, the next multiple
// of its stride 16. Edge 2 has scale 2 and offsets up to 1, so buffer 0 ends at 2 * 639 + 1 = 1279
// and 2 * 367 + 1 = 735. At two bytes a value, its 8 full rows take 8 * 1284 * 2 = 20544 bytes;
// the sliding part begins there and adds 36 * 36 * 2 = 2592, which makes 23136. Buffer 1 takes 32
// * 640 * 2 = 40960.
constexpr char kText[] = R"(
pipeline_name: "halving_cluster0"
target_device_hash: 6

pipeline_graph {
  stage_map {
    key: 0
    value {
      transfer {
        name: "__in"
        direction: HOST_TO_IPU
        layout { element_type: UINT16 num_dimensions: 2 }
        is_streaming: true
      }
      output_buffer_id: 0
    }
  }
  stage_map {
    key: 1
    value {
      transfer {
        name: "__out"
        direction: IPU_TO_HOST
        layout { element_type: UINT16 num_dimensions: 2 }
        is_streaming: true
      }
      input_buffer_id: 1
    }
  }
  stage_map {
    key: 2
    value {
      transfer {
        name: "__halve.ipu_params"
        direction: HOST_TO_IPU
        layout { element_type: INT16 num_dimensions: 1 }
        is_streaming: false
      }
      output_buffer_id: 2
    }
  }
  stage_map {
    key: 3
    value {
      transfer {
        name: "__curve"
        direction: HOST_TO_IPU
        layout { element_type: UINT16 num_dimensions: 1 }
        is_streaming: false
      }
      output_buffer_id: 3
    }
  }
  stage_map {
    key: 4
    value {
      program { name: "halve" pisa_binary: "code" }
      input_buffer_id: [ 0, 2, 3 ]
      output_buffer_id: 1
    }
  }
  buffer_map {
    key: 0
    value {
      name: "in"
      kind: INPUT_OUTPUT
      writer_stage_id: 0
      reader_stage_id: 4
      padding_parameter { method: MIRROR_INTERIOR }
    }
  }
  buffer_map {
    key: 1
    value {
      name: "out"
      kind: INPUT_OUTPUT
      writer_stage_id: 4
      reader_stage_id: 1
      padding_parameter { method: CONSTANT value: 0 }
    }
  }
  buffer_map {
    key: 2
    value {
      name: "halve.ipu_params"
      kind: CONSTANTS
      writer_stage_id: 2
      reader_stage_id: 4
    }
  }
  buffer_map {
    key: 3
    value {
      name: "curve"
      kind: LUT
      writer_stage_id: 3
      reader_stage_id: 4
      partition_parameter {
        partition_bits: 2
        vector_bits: 0
        minimum_entries: 64
      }
    }
  }
}

pipeline_shape {
  stage_shapes {
    key: 0
    value { dimension { start: 0 end: 1279 } dimension { start: 0 end: 719 } }
  }
  stage_shapes {
    key: 1
    value { dimension { start: 0 end: 639 } dimension { start: 0 end: 359 } }
  }
  stage_shapes { key: 2 value { dimension { start: 0 end: 6 } } }
  stage_shapes { key: 3 value { dimension { start: 0 end: 255 } } }
  stage_shapes {
    key: 4
    value { dimension { start: 0 end: 639 } dimension { start: 0 end: 367 } }
  }
  buffer_shapes {
    key: 0
    value {
      dimension { start: -4 end: 1279 }
      dimension { start: -4 end: 735 }
      dimension { start: 0 end: 0 }
    }
  }
  buffer_shapes {
    key: 1
    value {
      dimension { start: 0 end: 639 }
      dimension { start: 0 end: 359 }
      dimension { start: 0 end: 0 }
    }
  }
  buffer_shapes { key: 2 value { dimension { start: 0 end: 6 } } }
  buffer_shapes { key: 3 value { dimension { start: 0 end: 255 } } }
}

reshape_info {
  stage_node_map { key: 0 value { entry: 0 } }
  stage_node_map { key: 1 value { entry: 1 } }
  stage_node_map { key: 4 value { entry: 2 } }
  buffer_node_map { key: 0 value: 3 }
  buffer_node_map { key: 1 value: 4 }
  seed_stage { stage_id: 1 group_id: 0 split_alignment: 16 }
  edge {
    kind: INPUT_EDGE
    source_id: 4
    dest_id: 1
    coordinate_parameters {
      dimension { scale: 1 divisor: 1 offset { start: 0 end: 0 } }
      dimension { scale: 1 divisor: 1 offset { start: 0 end: 0 } }
    }
  }
  edge {
    kind: OUTPUT_EDGE
    source_id: 2
    dest_id: 4
    coordinate_parameters {
      dimension { scale: 1 divisor: 1 offset { start: 0 end: 0 } }
      dimension { scale: 1 divisor: 1 offset { start: 0 end: 0 } }
    }
  }
  edge {
    kind: INPUT_EDGE
    source_id: 3
    dest_id: 2
    coordinate_parameters {
      dimension { scale: 2 divisor: 1 offset { start: -4 end: 1 } }
      dimension { scale: 2 divisor: 1 offset { start: -1 end: 1 } }
    }
  }
  edge {
    kind: OUTPUT_EDGE
    source_id: 0
    dest_id: 3
    coordinate_parameters {
      dimension { scale: 1 divisor: 1 offset { start: 0 end: 0 } }
      dimension { scale: 1 divisor: 1 offset { start: 0 end: 0 } }
    }
  }
  incoming_edge_index_map { key: 0 }
  incoming_edge_index_map { key: 1 value { entry: 0 } }
  incoming_edge_index_map { key: 2 value { entry: 2 } }
  incoming_edge_index_map { key: 3 value { entry: 3 } }
  incoming_edge_index_map { key: 4 value { entry: 1 } }
  outgoing_edge_index_map { key: 0 value { entry: 3 } }
  outgoing_edge_index_map { key: 1 }
  outgoing_edge_index_map { key: 2 value { entry: 1 } }
  outgoing_edge_index_map { key: 3 value { entry: 2 } }
  outgoing_edge_index_map { key: 4 value { entry: 0 } }
  stage_pre_alignments {
    key: 0
    value { dimension { stride: 4 offset: 0 } dimension { stride: 4 offset: 0 } }
  }
  stage_pre_alignments {
    key: 1
    value { dimension { stride: 4 offset: 0 } dimension { stride: 4 offset: 0 } }
  }
  stage_pre_alignments {
    key: 2
    value { dimension { stride: 16 offset: 0 } dimension { stride: 16 offset: 0 } }
  }
  stage_post_alignments {
    key: 0
    value { dimension { stride: 4 offset: 0 } dimension { stride: 4 offset: 0 } }
  }
  stage_post_alignments {
    key: 1
    value { dimension { stride: 4 offset: 0 } dimension { stride: 4 offset: 0 } }
  }
  stage_post_alignments {
    key: 2
    value { dimension { stride: 16 offset: 0 } dimension { stride: 16 offset: 0 } }
  }
  parameter_patch_info {
    kind: PATCH_SCALE_FACTOR
    stage_id: 4
    dimension: 0
    parameter_name: "scale_x"
    edge_index: 2
  }
}

pipeline_configurations {
  line_buffer_size_parameters {
    key: 0
    value {
      sb_size { fb_rows: 8 sb_rows: 36 sb_cols: 36 fb_offset: -4 reuse_rows: 0 }
    }
  }
  line_buffer_size_parameters {
    key: 1
    value { fb_size { fb_rows: 32 reuse_rows: 0 } }
  }
  dma_transfer_parameters {
    key: 0
    value { sheet_size { width: 16 height: 4 } stripe_height: 4 }
  }
  dma_transfer_parameters {
    key: 1
    value { sheet_size { width: 16 height: 4 } stripe_height: 4 }
  }
  stage_traversal_strides { key: 0 value { x: 16 y: 4 } }
  stage_traversal_strides { key: 1 value { x: 16 y: 4 } }
  stage_traversal_strides { key: 4 value { x: 16 y: 16 } }
}

pipeline_mapping {
  stage_mappings {
    key: 0
    value {
      node_id { kind: DMA_NODE id: 0 }
      dma_channel_id_map { key: 0 value: 0 }
    }
  }
  stage_mappings {
    key: 1
    value {
      node_id { kind: DMA_NODE id: 0 }
      dma_channel_id_map { key: 1 value: 1 }
    }
  }
  stage_mappings { key: 4 value { node_id { kind: STP_NODE id: 1 } } }
  buffer_mappings {
    key: 0
    value {
      location {
        node_id { kind: LBP_NODE id: 0 }
        line_buffer_location {
          line_buffer_id: 0
          fb_base_address: 0
          sb_base_address: 20544
          allocation_size: 23136
        }
      }
    }
  }
  buffer_mappings {
    key: 1
    value {
      location {
        node_id { kind: LBP_NODE id: 1 }
        line_buffer_location {
          line_buffer_id: 0
          fb_base_address: 0
          sb_base_address: 0
          allocation_size: 40960
        }
      }
    }
  }
  buffer_mappings {
    key: 2
    value {
      location {
        node_id { kind: STP_NODE id: 1 }
        processor_memory_location {
          kind: SCALAR_DATA_MEMORY
          offset_in_bytes: 64
          allocation_size: 14
        }
      }
    }
  }
  buffer_mappings {
    key: 3
    value {
      location {
        node_id { kind: STP_NODE id: 1 }
        processor_memory_location {
          kind: VECTOR_BROADCAST_MEMORY
          offset_in_bytes: 0
          allocation_size: 512
        }
      }
    }
  }
}

pipeline_symbol_tables {
  stage_symbol_tables {
    key: 4
    value {
      symbol_map { key: "scale_x" value { buffer_id: 2 index: 0 } }
      symbol_map { key: "end_x" value { buffer_id: 2 index: 6 } }
    }
  }
}
)";

// Both ends belong to the range, so equal ends mean a single position.
void SetRange(int32_t first, int32_t last, Range* range) {
  range->set_start(first);
  range->set_end(last);
}

}  // namespace

// Sizes become inclusive ends: 640 x 480 gives 0:639 and 0:479. The shape must already have two
// dimensions, since none is added here; a third one, such as the planes of a line buffer, keeps
// its range. A size of 0 would give 0:-1, which CheckShapes rejects as empty.
void SetImageSize(int32_t width, int32_t height, ImageShape* shape) {
  SetRange(0, width - 1, shape->mutable_dimension(0));
  SetRange(0, height - 1, shape->mutable_dimension(1));
}

PipelineIr HalvingPipeline() {
  PipelineIr ir;
  // A mistake in the text stops the program here, before a partly filled pipeline reaches a test.
  CHECK(google::protobuf::TextFormat::ParseFromString(kText, &ir));
  return ir;
}

// Changes what depends on the image size or on the pixels read. Graph, node numbers, traversal
// strides and mapping stay those of HalvingPipeline().
PipelineIr BlurringPipeline() {
  PipelineIr ir = HalvingPipeline();
  // Edge 2 leads from buffer 0 to the program and so tells which input pixels a position needs.
  // With scale 1 and offsets -1 to 1, position 10 needs 9 to 11, in columns as well as rows.
  for (auto& dimension : *ir.mutable_reshape_info()
                              ->mutable_edge(2)
                              ->mutable_coordinate_parameters()
                              ->mutable_dimension()) {
    dimension.set_scale(1);
    SetRange(-1, 1, dimension.mutable_offset());
  }
  // These maps have nodes as keys, not stages. Only node 2, the program's, had another stride than
  // 4 before.
  for (auto* const alignments :
       {ir.mutable_reshape_info()->mutable_stage_pre_alignments(),
        ir.mutable_reshape_info()->mutable_stage_post_alignments()}) {
    for (auto& [node, alignment] : *alignments) {
      for (auto& dimension : *alignment.mutable_dimension())
        dimension.set_stride(4);
    }
  }
  // Stages 2 and 3 are left out: they transfer parameters, whose single dimension has nothing to
  // do with the image.
  for (const int32_t stage : {0, 1, 4}) {
    SetImageSize(
        640, 480,
        &(*ir.mutable_pipeline_shape()->mutable_stage_shapes())[stage]);
  }
  // The third range, 0:0, stays as it is.
  for (const int32_t buffer : {0, 1}) {
    SetImageSize(
        640, 480,
        &(*ir.mutable_pipeline_shape()->mutable_buffer_shapes())[buffer]);
  }
  auto& shapes = *ir.mutable_pipeline_shape()->mutable_buffer_shapes();
  // Must follow the loop, which would overwrite it. One pixel around 0:639 and 0:479 reaches from
  // -1 to 640 and 480; the buffer begins at -4, the multiple of stride 4 below that.
  SetRange(-4, 640, shapes[0].mutable_dimension(0));
  SetRange(-4, 480, shapes[0].mutable_dimension(1));
  auto& size = (*ir.mutable_pipeline_configurations()
                     ->mutable_line_buffer_size_parameters())[0];
  // Choosing fb_size drops the sb_size that came with the text, since the message holds only one
  // kind of size.
  size.mutable_fb_size()->set_fb_rows(8);
  return ir;
}

// num_programs includes the program that is already there: 1 or less adds none, and 29 adds 28, as
// stages 10 to 64. Each round puts one program and its input buffer between stage 0 and the buffer
// that stage 0 wrote so far; what lies behind that buffer is not touched.
PipelineIr LongPipeline(int num_programs) {
  PipelineIr ir = HalvingPipeline();
  PipelineGraph& graph = *ir.mutable_pipeline_graph();
  auto& stages = *graph.mutable_stage_map();
  auto& buffers = *graph.mutable_buffer_map();
  PipelineReshapeInfo& info = *ir.mutable_reshape_info();
  auto& incoming = *info.mutable_incoming_edge_index_map();
  auto& outgoing = *info.mutable_outgoing_edge_index_map();
  PipelineMapping& mapping = *ir.mutable_pipeline_mapping();
  // The references taken here outlive the insertions below, because a protobuf map does not move
  // its values when it grows.
  auto& channels =
      *(*mapping.mutable_stage_mappings())[0].mutable_dma_channel_id_map();
  // Must come before the loop, which copies this program into each new stage. The binaries make up
  // most of the size: 29 of them take 84100 bytes.
  stages[4].mutable_program()->set_pisa_binary(std::string(2900, 'p'));

  // Each new program comes between the image from the host and the first buffer
  // so far. Its id, and that of its own buffer, are also their nodes.
  int32_t first = 0;
  // Stages get even numbers and buffers odd ones, beyond the ids and nodes 0 to 4 that are taken,
  // so no two of them meet.
  for (int32_t stage = 10; stage < 8 + 2 * num_programs; stage += 2) {
    const int32_t buffer = stage + 1;
    Stage& program = stages[stage];
    *program.mutable_program() = stages[4].program();
    // The chain grows towards the host. After the first round it runs from stage 0 through buffer
    // 11 and stage 10 to buffer 0, after the second from stage 0 through buffer 13 and stage 12 to
    // buffer 11.
    program.add_input_buffer_id(buffer);
    program.add_output_buffer_id(first);
    buffers[buffer] = buffers[0];
    // The writer cannot be taken over from the copy: from the second round on, buffer 0 is written
    // by stage 10.
    buffers[buffer].set_writer_stage_id(0);
    buffers[buffer].set_reader_stage_id(0, stage);
    // Buffers name their writer and stages their outputs. Both sides have to agree, so the old
    // first buffer and stage 0 change in the same round.
    buffers[first].set_writer_stage_id(stage);
    stages[0].set_output_buffer_id(0, buffer);

    // Takes the value out before adding the new key, so that no reference into the map is in use
    // while it grows. The key copied from must exist, as at() demands it.
    const auto copy = [](auto* map, int32_t from, int32_t to) {
      const auto value = map->at(from);
      (*map)[to] = value;
    };
    // The new program covers the full image of stage 0, while its buffer takes over the wider
    // region of buffer 0.
    copy(ir.mutable_pipeline_shape()->mutable_stage_shapes(), 0, stage);
    copy(ir.mutable_pipeline_shape()->mutable_buffer_shapes(), 0, buffer);
    PipelineConfigurations& sizes = *ir.mutable_pipeline_configurations();
    copy(sizes.mutable_line_buffer_size_parameters(), 0, buffer);
    // Strides and processor come from stage 4, the place in memory from buffer 0. All programs
    // thus sit on the same processor, and the new buffers share one place.
    copy(sizes.mutable_stage_traversal_strides(), 4, stage);
    copy(mapping.mutable_stage_mappings(), 4, stage);
    copy(mapping.mutable_buffer_mappings(), 0, buffer);
    // Channels are looked up by buffer, and stage 0 no longer writes the old one. Its channel
    // remains 0, apart from channel 1 of stage 1.
    channels.clear();
    channels[buffer] = 0;

    (*info.mutable_stage_node_map())[stage].add_entry(stage);
    (*info.mutable_buffer_node_map())[buffer] = buffer;
    // Key 0 is a node here, that of stage 0, with stride 4 instead of the 16 of the program's
    // node.
    copy(info.mutable_stage_pre_alignments(), 0, stage);
    copy(info.mutable_stage_post_alignments(), 0, stage);
    const int last = info.edge_size() - 1;
    // A copy and not a reference, as the next line changes this very edge. The last edge is the
    // one from stage 0 to the first buffer so far.
    const PipelineReshapeInfo::DataEdge from_host = info.edge(last);
    info.mutable_edge(last)->set_source_id(stage);
    // The list of incoming edges needs no change for this one, as it still ends at the same
    // buffer.
    outgoing[stage].add_entry(last);
    // Ranges spread from the output back to the host, so new edges go to the end, each after the
    // one that gives its destination a range. In the first round edge 3 becomes 10 -> 3, edge 4 is
    // 11 -> 10 and edge 5 is 0 -> 11. The second round turns edge 5 into 12 -> 11 and goes on from
    // there.
    PipelineReshapeInfo::DataEdge& input = *info.add_edge();
    input = from_host;
    // Only kind and ends differ from the copied edge. Its scale 1 and offset 0 stay, so the
    // program reads just the position that it writes.
    input.set_kind(PipelineReshapeInfo::DataEdge::INPUT_EDGE);
    input.set_source_id(buffer);
    input.set_dest_id(stage);
    outgoing[buffer].add_entry(last + 1);
    incoming[stage].add_entry(last + 1);
    *info.add_edge() = from_host;
    info.mutable_edge(last + 2)->set_dest_id(buffer);
    // Replaces the old index instead of adding one, because the edge with that index now starts at
    // the new stage.
    outgoing[0].set_entry(0, last + 2);
    incoming[buffer].add_entry(last + 2);
    first = buffer;
  }
  return ir;
}

}  // namespace pipeline_ir
