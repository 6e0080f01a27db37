/*
 * Returns a frame's block to aion::Free, which keeps aion.h out of the header.
 */
#include "wireless/android/camera/common/memory_wrapper.h"

#include "wireless/android/camera/common/lib_aion/aion.h"

namespace wireless_android_camera {
namespace common {

AIonMemoryWrapper::~AIonMemoryWrapper() { aion::Free(block_); }

}  // namespace common
}  // namespace wireless_android_camera
