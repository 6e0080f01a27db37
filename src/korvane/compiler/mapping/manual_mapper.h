#ifndef KORVANE_COMPILER_MAPPING_MANUAL_MAPPER_H_
#define KORVANE_COMPILER_MAPPING_MANUAL_MAPPER_H_

#include "korvane/compiler/mapping/pipeline_mapper.h"

namespace korvane::mapping {

// Follows the author of a pipeline, who has chosen a processor for each program
// and a pool for each buffer.
class ManualPipelineMapper final : public PipelineMapper {
 public:
  using PipelineMapper::PipelineMapper;
  util::Status Map() override;

 private:
  util::Status MapComputeStages();
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_MANUAL_MAPPER_H_
