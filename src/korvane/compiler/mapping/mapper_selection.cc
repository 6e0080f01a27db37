/*
 * Picks the strategy that places a pipeline on the processor, by the first rule that applies. A
 * mapping by hand goes before everything else, then the flag, then the options, and the simple
 * mapper is what remains. The mapper is only created here; its caller has to run it.
 */
#include "korvane/compiler/mapping/mapper_selection.h"

#include <cstddef>

#include "base/flags.h"
#include "base/vlog.h"
#include "korvane/compiler/mapping/affinity_mapper.h"
#include "korvane/compiler/mapping/annealing_mapper.h"
#include "korvane/compiler/mapping/manual_mapper.h"
#include "korvane/compiler/mapping/simple_mapper.h"
#include "korvane/compiler/representation/pipeline_buffer.h"

// Overrides the options, but not a mapping by hand.
DEFINE_FLAG(bool, force_simulated_annealing, false,
            "Force Simulated Annealing");

namespace korvane::mapping {

std::unique_ptr<PipelineMapper> CreatePipelineMapper(
    Pipeline* pipeline, IpuTarget* target,
    const translation::TranslatorOptions& options) {
  // With more processors its search takes too long.
  constexpr size_t kMaxProcessorsForAffinity = 16;
  // The first buffer speaks for the whole pipeline. One without buffers has no first one to ask,
  // and is never taken as mapped by hand.
  if (!pipeline->buffers().empty() &&
      pipeline->buffers().front()->IsAllocated()) {
    VLOG(1) << "Running manual mapper";
    return std::make_unique<ManualPipelineMapper>(pipeline, target, options);
  }
  if (FLAGS_force_simulated_annealing) {
    VLOG(1) << "Running simulated annealing mapper (forced)";
    return std::make_unique<SimulatedAnnealingPipelineMapper>(pipeline, target,
                                                              options);
  }
  // The limit is inclusive: 16 processors still get this mapper. With 17 the option is passed
  // over, and annealing follows if it is asked for, or else the simple mapper.
  if (options.use_affinity_mapper &&
      target->compute_nodes().size() <= kMaxProcessorsForAffinity) {
    VLOG(1) << "Running affinity mapper";
    return std::make_unique<AffinityPipelineMapper>(pipeline, target, options);
  }
  if (options.use_simulated_annealing_mapper) {
    VLOG(1) << "Running simulated annealing mapper";
    return std::make_unique<SimulatedAnnealingPipelineMapper>(pipeline, target,
                                                              options);
  }
  VLOG(1) << "Running simple mapper";
  return std::make_unique<SimplePipelineMapper>(pipeline, target, options);
}

}  // namespace korvane::mapping
