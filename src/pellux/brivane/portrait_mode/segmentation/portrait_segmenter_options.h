#ifndef PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_SEGMENTER_OPTIONS_H_
#define PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_SEGMENTER_OPTIONS_H_

#include <string>

#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.pb.h"

namespace brivane {

// Stands in the file names of models by the author of the default one.
inline constexpr char kAuthorMarker[] = "_standin_";

// The options that suit a model, found by the name of its file. A name of no
// known family is fatal.
PortraitSegmenterOptions PortraitSegmenterOptionsForModel(
    const std::string& model_path);

}  // namespace brivane

#endif  // PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_SEGMENTER_OPTIONS_H_
