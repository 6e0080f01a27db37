#ifndef KORVANE_COMPILER_MAPPING_SIMPLE_MAPPER_H_
#define KORVANE_COMPILER_MAPPING_SIMPLE_MAPPER_H_

#include "korvane/compiler/mapping/pipeline_mapper.h"
#include "util/task/statusor.h"

namespace korvane::mapping {

// Takes the processors one after the other, and for each buffer the pool beside
// its writer. Nobody looks whether that is far.
class SimplePipelineMapper final : public PipelineMapper {
 public:
  using PipelineMapper::PipelineMapper;
  util::Status Map() override;

 private:
  util::Status MapComputeStages();
  util::StatusOr<int32_t> ChooseStorageNode(const PipelineBuffer& buffer) const;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_SIMPLE_MAPPER_H_
