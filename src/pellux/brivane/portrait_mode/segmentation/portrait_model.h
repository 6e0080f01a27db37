#ifndef PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_MODEL_H_
#define PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_MODEL_H_

#include "wireless/android/camera/common/embedded_file.h"

// The trained model that finds people in images. It is no part of this project:
// the build takes it from the folder "portrait_mode" of its data.
namespace brivane {

inline constexpr char kDefaultPortraitModel[] =
    "tflite_standin_multi-subject_2018-06-09.fb";

extern const wireless_android_camera::common::EmbeddedFile kPortraitModels[];

// Null if the build did not find it.
const wireless_android_camera::common::EmbeddedFile* FindDefaultPortraitModel();

// Tests bring models of their own, which must stay; null brings back the
// build's.
void SetPortraitModels(
    const wireless_android_camera::common::EmbeddedFile* models);

}  // namespace brivane

#endif  // PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_PORTRAIT_MODEL_H_
