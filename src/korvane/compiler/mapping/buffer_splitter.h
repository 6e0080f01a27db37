#ifndef KORVANE_COMPILER_MAPPING_BUFFER_SPLITTER_H_
#define KORVANE_COMPILER_MAPPING_BUFFER_SPLITTER_H_

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::mapping {

// A buffer keeps its rows until the last stage has read them. Where that one
// needs only some of the components, these move to a buffer of their own, and
// the others are free earlier.
//
// Fails if a stage reads components that nobody writes.
util::Status SplitBuffers(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_BUFFER_SPLITTER_H_
