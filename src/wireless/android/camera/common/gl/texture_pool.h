#ifndef WIRELESS_ANDROID_CAMERA_COMMON_GL_TEXTURE_POOL_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_GL_TEXTURE_POOL_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <tuple>

#include "absl/base/thread_annotations.h"
#include "absl/container/flat_hash_map.h"
#include "absl/synchronization/mutex.h"
#include "wireless/android/camera/common/gl/gl_texture.h"

namespace wireless_android_camera {
namespace common {
namespace gl {

// The textures of frame buffers while they are in use. Mapping one takes long,
// so each is mapped once per layout and stays so until the pool is cleared.
// That must happen before the buffers are freed: a pool knows them by their
// address, and would show the old picture for a new one. Several threads may
// share a pool. Every call, and the end, happens with the same EGL context
// current.
class SharedAionTexturePool {
 public:
  // The pool's texture, or null if the buffer cannot be mapped. `extra` tells
  // textures of one layout apart; the size does not.
  Texture2D* GetOrCreate(void* buffer, int32_t width, int32_t height,
                         int32_t stride, int32_t scanline, int32_t hal_format,
                         size_t size, int32_t extra);
  void Clear();

 private:
  // Buffer, width, height, stride, scanline, HAL format and extra value.
  using Key =
      std::tuple<void*, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t>;

  absl::Mutex mutex_;
  absl::flat_hash_map<Key, std::unique_ptr<Texture2D>> textures_
      ABSL_GUARDED_BY(mutex_);
};

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_GL_TEXTURE_POOL_H_
