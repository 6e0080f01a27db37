/*
 * Keeps one atomic, constant-initialised pointer, so that a library can register during static
 * initialisation and other threads can fetch it.
 */
#include "albari/vision/face/sdk/internal/face_library.h"

#include <atomic>

namespace albari_vision_face_sdk {
namespace {

std::atomic<FaceLibrary*> registered_library = nullptr;

}  // namespace

void RegisterFaceLibrary(FaceLibrary* library) { registered_library = library; }

FaceLibrary* GetFaceLibrary() { return registered_library; }

}  // namespace albari_vision_face_sdk
