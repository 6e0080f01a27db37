#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_H_

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "korvane/base/buffer_padding.h"
#include "korvane/base/graph.h"
#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program.h"
#include "util/task/status.h"

namespace korvane {

// Where an operand was written that a debugger knows by its place.
struct DumpLocation {
  std::string program_name;
  int64_t instruction_id = -1;
  std::string operand_text;
};

bool operator<(const DumpLocation& a, const DumpLocation& b);

// The graph of an image pipeline: stages that read and write buffers.
//
//   Pipeline pipeline;
//   pipeline.AddStage(program.release());
//   pipeline.AddDmaStage(std::move(operation));
//   AddDmaStagesForPrograms(&pipeline);
//   const util::Status status = FinalizePipeline(&pipeline);
//   ...
//   pipeline.ReleasePrograms();
//
// A pipeline owns its stages and buffers, but not the programs: these may live
// on. One thread at a time may use it.
class Pipeline {
 public:
  // For the ids of new nodes: the next one.
  static constexpr int32_t kNextId = -1;

  Pipeline() = default;
  Pipeline(const Pipeline&) = delete;
  Pipeline& operator=(const Pipeline&) = delete;

  // For files and logs; empty if it has none.
  const std::string& name() const { return name_; }
  void set_name(std::string name) { name_ = std::move(name); }

  // In the order in which they were added.
  const std::vector<PipelineStage*>& stages() const { return stages_; }
  const std::vector<PipelineStage*>& compute_stages() const {
    return compute_stages_;
  }
  const std::vector<PipelineStage*>& dma_stages() const { return dma_stages_; }
  const std::vector<PipelineBuffer*>& buffers() const { return buffers_; }

  // Ids must be new.
  PipelineStage* AddStage(Program* program, int32_t stage_id = kNextId);
  PipelineStage* AddDmaStage(std::unique_ptr<DmaOperation> operation,
                             int32_t stage_id = kNextId);
  PipelineBuffer* AddBuffer(std::string_view program_buffer_name,
                            PipelineBuffer::Kind kind,
                            int32_t buffer_id = kNextId);
  // Deletes a node, which must not be connected any more.
  void RemoveNode(PipelineStage* stage);
  void RemoveNode(PipelineBuffer* buffer);

  // Another stage that does the same, still without buffers. Its program has
  // this number.
  PipelineStage* CloneComputeStage(PipelineStage* stage, int32_t clone_number);
  // Another buffer of this name, kind and padding.
  PipelineBuffer* CloneBuffer(PipelineBuffer* buffer);

  // Null if there is none.
  PipelineStage* FindStageById(int32_t stage_id) const;
  PipelineBuffer* FindBufferById(int32_t buffer_id) const;
  // An image or a table. Several programs may have a memory of the name.
  PipelineBuffer* FindBufferByProgramBufferName(std::string_view name) const;
  PipelineStage* FindStageByProgram(const Program* program) const;
  // The transfer that fills or empties the buffer of this name, or has the name
  // itself. There must not be two.
  PipelineStage* FindInputDmaStage(std::string_view buffer_name) const;
  PipelineStage* FindOutputDmaStage(std::string_view buffer_name) const;
  PipelineStage* FindDmaStage(std::string_view name) const;

  // --- Programs

  // Deletes them all.
  void ReleasePrograms();
  void DefineSymbolInAllPrograms(std::string_view name, int64_t value);
  // PROGRAM_NONE without compute stages.
  ProgramType GetProgramType() const;
  // Whether the author has chosen the image regions. Either all programs say so
  // or none.
  bool HasManualImageRegionOverrides() const;
  // Gives all buffers of one name the same line buffer, as long as there is no
  // real one.
  void AssignBufferIndices();

  // --- Order

  // Every stage behind those that feed it. Only pipelines that are mapped by
  // hand may have cycles; their stages keep their order.
  const std::vector<PipelineStage*>& topological_order() const {
    return topological_order_;
  }
  util::Status ComputeTopologicalOrder();
  // An edge leads from each stage to those that read what it writes.
  base::Graph<PipelineStage*> BuildStageGraph() const;

  // Whether the programs name the processors to run on.
  bool IsMapped() const;
  // Whether the author has mapped, and chosen regions for, all or nothing.
  util::Status CheckManualMapping() const;

  // --- For people

  // Lines at the head of the programs' text.
  std::vector<std::string>& comments() { return comments_; }
  const std::vector<std::string>& comments() const { return comments_; }

  // Remembers all results by the ids of their operands, before passes change
  // the programs.
  void RecordDumpLocations();
  // Where they are now.
  std::map<DumpLocation, DumpLocation> TranslateDumpLocations() const;

 private:
  template <typename Node>
  Node* AddNode(std::unique_ptr<Node> node);
  void DeleteNode(const PipelineNode* node);
  int32_t TakeStageId(int32_t stage_id);

  std::string name_;
  std::vector<std::unique_ptr<PipelineNode>> nodes_;
  std::vector<PipelineStage*> stages_;
  std::vector<PipelineStage*> compute_stages_;
  std::vector<PipelineStage*> dma_stages_;
  std::vector<PipelineBuffer*> buffers_;
  std::vector<PipelineStage*> topological_order_;
  int32_t next_stage_id_ = 0;
  int32_t next_buffer_id_ = 0;
  std::vector<std::string> comments_;
  std::map<int32_t, DumpLocation> dump_locations_;  // By operand id.
};

// What a program asks about its buffer of this name. A program without a
// pipeline has no such buffer, and doesn't pad; otherwise it must exist.
PipelineBuffer* PipelineBufferOf(const Program& program, std::string_view name);
common::hardware::BufferPadding GetBufferPadding(const Program& program,
                                                 std::string_view name);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_H_
