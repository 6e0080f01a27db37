#ifndef FACE_DETECTOR_PIPELINES_DETECTOR_STAGES_H_
#define FACE_DETECTOR_PIPELINES_DETECTOR_STAGES_H_

#include <HalideRuntime.h>

#include <vector>

namespace face_detector_pipelines {

// Calls the pipeline of a stage, 0 to 4, whose arguments differ only in number:
// the image, in stage 0 the place where its tiles begin, filter and exponents
// of each layer with weights, and the result. Returns the pipeline's code, 0
// for success.
int RunDetectorStage(int stage, const std::vector<halide_buffer_t*>& buffers);

}  // namespace face_detector_pipelines

#endif  // FACE_DETECTOR_PIPELINES_DETECTOR_STAGES_H_
