#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_STAGE_MERGER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_STAGE_MERGER_H_

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::mapping {

// Which stages are merged although their authors don't ask for it.
enum MergeStrategy : int32_t {
  NO_MERGE = 0,
  // Producers only with consumers that read just what they write.
  SAME_ACCESS_MERGE = 1,
  ALWAYS_MERGE = 2,
};

// Makes one stage of a producer and its consumer, or of two that read the same
// image. What one part hands on to the other can then stay in registers.
//
// Authors name groups of stages that must end up together:
//
//   .property __hint_stage_merge_group="blur","sharpen"
class PipelineStageMerger {
 public:
  PipelineStageMerger(
      const common::hardware::StencilProcessorDescription& processor,
      const translation::TranslatorOptions& options, MergeStrategy strategy,
      Pipeline* pipeline);

  // Once. Fails if a group names no stage or cannot be merged.
  util::Status Transform();

 private:
  struct Pair {
    PipelineStage* first;
    PipelineStage* second;
  };
  using Test = bool (PipelineStageMerger::*)(const Pair&);
  using Merge = void (PipelineStageMerger::*)(const Pair&);

  util::Status ReadHints();
  util::Status CheckHints() const;
  // Of the hints to merge them: why that failed so far.
  std::vector<std::string*> FindHints(const Pair& pair);
  // Returns false.
  bool Refuse(const Pair& pair, const char* obstacle);

  // Until there are no more pairs. Returns whether there were any.
  bool MergeHorizontally();
  bool MergeVertically();
  void MergePairs(const std::vector<Pair>& pairs, Test can_merge, Merge merge);

  // With each other, or a producer with its consumer.
  bool CanMergeSiblings(const Pair& pair);
  bool CanMergeWithConsumer(const Pair& pair);
  void MergeSiblings(const Pair& pair);
  void MergeWithConsumer(const Pair& pair);
  void Fuse(const Pair& pair);

  void PromoteBuffer(PipelineStage* stage, PipelineBuffer* buffer);

  const common::hardware::StencilProcessorDescription processor_;
  const translation::TranslatorOptions options_;
  const MergeStrategy strategy_;
  Pipeline& pipeline_;
  // By the names of two programs, in alphabetical order: why they are apart.
  std::map<std::pair<std::string, std::string>, std::string> hints_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_STAGE_MERGER_H_
