#ifndef ALBARI_VISION_FACE_SDK_INTERNAL_KERNEL_FACE_LIBRARY_H_
#define ALBARI_VISION_FACE_SDK_INTERNAL_KERNEL_FACE_LIBRARY_H_

#include "albari/vision/face/sdk/internal/face_library.h"

namespace albari_vision_face_sdk {

// The face library of this project, in its build for recognition. The finished
// library registers it when it is loaded. Other programs call
//
//   RegisterFaceLibrary(GetKernelFaceLibrary());
FaceLibrary* GetKernelFaceLibrary();

}  // namespace albari_vision_face_sdk

#endif  // ALBARI_VISION_FACE_SDK_INTERNAL_KERNEL_FACE_LIBRARY_H_
