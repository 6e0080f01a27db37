#ifndef KORVANE_COMPILER_REPRESENTATION_OWNED_PIPELINE_H_
#define KORVANE_COMPILER_REPRESENTATION_OWNED_PIPELINE_H_

#include <memory>

#include "korvane/compiler/representation/pipeline.h"

namespace korvane {

// Deletes a pipeline together with its programs.
struct PipelineDeleter {
  void operator()(Pipeline* pipeline) const;
};
using OwnedPipeline = std::unique_ptr<Pipeline, PipelineDeleter>;

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_OWNED_PIPELINE_H_
