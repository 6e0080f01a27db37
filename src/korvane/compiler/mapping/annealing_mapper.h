#ifndef KORVANE_COMPILER_MAPPING_ANNEALING_MAPPER_H_
#define KORVANE_COMPILER_MAPPING_ANNEALING_MAPPER_H_

#include <vector>

#include "korvane/compiler/mapping/annealing.h"
#include "korvane/compiler/mapping/pipeline_mapper.h"

namespace korvane::mapping {

// Searches for places between which data travel short ways, without filling any
// pool beyond its size.
class SimulatedAnnealingPipelineMapper final : public PipelineMapper {
 public:
  using PipelineMapper::PipelineMapper;
  util::Status Map() override;

 private:
  // Stages by their ids, which go to processors, and slices of buffers, which
  // go to pools.
  AnnealingProblem MakeReadProblem() const;
  AnnealingProblem MakeWriteProblem() const;
  // Adds the slices and what stages do with them.
  void AddBuffers(AnnealingProblem* reads, AnnealingProblem* writes);
  util::Status WriteBack(const Annealing::Solution& solution);

  std::vector<BufferSlice> slices_;  // The items of the write problem.
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_ANNEALING_MAPPER_H_
