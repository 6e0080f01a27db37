#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_EMBEDDED_FILES_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_EMBEDDED_FILES_H_

#include "wireless/android/camera/common/embedded_file.h"

// The files of this folder's shaders/, and the models that the build found in
// its data folder. Each table may lack all models.
namespace wireless_android_camera {
namespace lib_face {

// The shader repository "lib_face". From the data folder's "lib_face": the
// landmark network as hand-written programs, with its description
// "contours.tfl.json" and its weights.
extern const common::EmbeddedFile kShaderRepository[];

// From "contour_model": the same network as "contours.tfl", for TensorFlow
// Lite.
extern const common::EmbeddedFile kContourModel[];

// From "face_sdk": "models/LMspeed_600.emd", which finds landmarks, and
// "models/MFTspeed_205.emd", which finds faces.
extern const common::EmbeddedFile kFaceSdkModels[];

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_EMBEDDED_FILES_H_
