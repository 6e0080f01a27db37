#ifndef RESEARCH_OMBRIN_TOOL_CUSTOM_OPERATORS_H_
#define RESEARCH_OMBRIN_TOOL_CUSTOM_OPERATORS_H_

#include "research/ombrin/tool/tflite_c_api.h"

namespace research::ombrin {

// Lets interpreters accept models with the GPU engine's own operators:
// MaxPoolingWithArgmax2D, MaxUnpooling2D and Convolution2DTransposeBias. Such a
// model runs only where the engine takes these operators over.
void AddCustomOperators(TfLiteInterpreterOptions* options);

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TOOL_CUSTOM_OPERATORS_H_
