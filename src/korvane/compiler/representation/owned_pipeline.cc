/*
 * Frees the programs before the stages that lead to them.
 */
#include "korvane/compiler/representation/owned_pipeline.h"

namespace korvane {

void PipelineDeleter::operator()(Pipeline* pipeline) const {
  pipeline->ReleasePrograms();
  delete pipeline;
}

}  // namespace korvane
