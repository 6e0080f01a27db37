/*
 * Looks up a texture by buffer address, layout and extra value, and maps the buffer only when that
 * key is absent. Lookup, mapping and insertion share one lock, so two threads cannot map the same
 * key twice. The map owns the textures, so a returned pointer dangles after the next clear.
 */
#include "wireless/android/camera/common/gl/texture_pool.h"

#include <utility>

#include "base/log.h"

namespace wireless_android_camera {
namespace common {
namespace gl {

Texture2D* SharedAionTexturePool::GetOrCreate(void* buffer, int32_t width,
                                              int32_t height, int32_t stride,
                                              int32_t scanline,
                                              int32_t hal_format, size_t size,
                                              int32_t extra) {
  const Key key(buffer, width, height, stride, scanline, hal_format, extra);
  absl::MutexLock lock(&mutex_);
  const auto found = textures_.find(key);
  if (found != textures_.end()) return found->second.get();

  LOG(INFO) << "New AIonTexture for " << buffer << " width = " << width
            << " height = " << height << " stride = " << stride
            << " scanline = " << scanline << " size = " << size;
  auto texture = std::make_unique<Texture2D>();
  // A failure stores nothing, so the next call with this key tries again.
  if (!texture->CreateFromIon(buffer, width, height, stride, scanline,
                              hal_format, size, /*protected_content=*/false)) {
    return nullptr;
  }
  // A rehash moves only the unique_ptr, so pointers handed out earlier stay valid.
  return (textures_[key] = std::move(texture)).get();
}

void SharedAionTexturePool::Clear() {
  absl::MutexLock lock(&mutex_);
  textures_.clear();
}

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
