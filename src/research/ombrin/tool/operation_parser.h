#ifndef RESEARCH_OMBRIN_TOOL_OPERATION_PARSER_H_
#define RESEARCH_OMBRIN_TOOL_OPERATION_PARSER_H_

#include <cstdint>
#include <string>

#include "research/ombrin/flow/model.h"
#include "research/ombrin/tool/tflite_reader.h"
#include "util/task/status.h"

namespace research::ombrin {

// Translates one operator of TensorFlow Lite into nodes of the graph. After a
// failure, nodes may be left over.
using OperationParser = util::Status (*)(TfLiteNodeReader* reader,
                                         flow::Model* graph);

// Null if there is none. The custom name counts only for custom operators.
OperationParser FindOperationParser(int32_t builtin_code,
                                    const std::string& custom_name);

bool IsOperationSupported(int32_t builtin_code, int32_t version,
                          const std::string& custom_name);

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TOOL_OPERATION_PARSER_H_
