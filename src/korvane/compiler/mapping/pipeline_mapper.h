#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_MAPPER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_MAPPER_H_

#include <cstddef>
#include <cstdint>
#include <string>

#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "util/task/status.h"

namespace korvane::mapping {

// Gives every stage of a pipeline a node of the target, and every slice of a
// buffer a line-buffer pool:
//
//   RETURN_IF_ERROR(CreatePipelineMapper(&pipeline, target, options)->Map());
//
// Both sides then know each other, and the programs know their processors and
// line buffers. Whoever maps another pipeline clears the target first.
class PipelineMapper {
 public:
  PipelineMapper(Pipeline* pipeline, IpuTarget* target,
                 const translation::TranslatorOptions& options)
      : pipeline_(*pipeline), target_(*target), options_(options) {}
  PipelineMapper(const PipelineMapper&) = delete;
  PipelineMapper& operator=(const PipelineMapper&) = delete;
  virtual ~PipelineMapper() = default;

  // Once. Fails if the target has no place for everything.
  virtual util::Status Map() = 0;

  // For logs.
  std::string MappingResultToString() const;

 protected:
  Pipeline& pipeline() const { return pipeline_; }
  IpuTarget& target() const { return target_; }
  const translation::TranslatorOptions& options() const { return options_; }

  // Puts the stages in order, and joins transfers that need no line buffer.
  void Prepare();
  // Each stage needs a processor of its own.
  static util::Status CheckEnoughProcessors(size_t num_stages,
                                            size_t num_processors);
  // Undoes the mapping of compute stages and buffers.
  void ClearMapping();

  void MapStage(PipelineStage* stage, TargetNode* node);
  // All transfers that need a place.
  void MapDmaStages();
  void MapSlice(PipelineBuffer* buffer, int32_t slice_id, StorageNode* node);
  // The slices go to neighbouring pools, from this one on.
  bool CanMapBufferToStorageNode(const PipelineBuffer& buffer,
                                 int32_t first_lbp_id) const;
  void MapBufferToStorageNode(PipelineBuffer* buffer, int32_t first_lbp_id);
  void UnmapBuffer(PipelineBuffer* buffer);

  // The end of every mapping: places in the pools, and what programs must know.
  util::Status Finish();

 private:
  util::Status AllocateLineBuffers();
  util::Status VerifyEverythingIsMapped() const;
  void RecordMappedStpIds();

  Pipeline& pipeline_;
  IpuTarget& target_;
  const translation::TranslatorOptions options_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_MAPPER_H_
