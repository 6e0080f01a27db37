/*
 * Empties the oneof that carries the binary in each program stage; names and transfer stages stay
 * as they are.
 */
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"

namespace pipeline_ir {

void ClearPisaBinaries(PipelineIr* ir) {
  for (auto& [id, stage] : *ir->mutable_pipeline_graph()->mutable_stage_map()) {
    if (!stage.has_program()) continue;
    CHECK(stage.program().has_pisa_binary()) << "in stage " << id;
    stage.mutable_program()->clear_program();
  }
}

}  // namespace pipeline_ir
