/*
 * Creates and deletes two-dimensional textures, either with storage allocated by GL or mapped by
 * aion from an existing buffer. Both ways release the old texture first and record the size and
 * format only for a texture that exists. from_ion_ remembers the origin, because Release has to
 * give each kind back differently. Creating a texture leaves nothing bound to GL_TEXTURE_2D on the
 * active unit.
 */
#include "wireless/android/camera/common/gl/gl_texture.h"

#include "base/log.h"
#include "wireless/android/camera/common/lib_aion/aion.h"

namespace wireless_android_camera {
namespace common {
namespace gl {

bool Texture2D::Create(int32_t width, int32_t height, GLenum internal_format,
                       GLint filter) {
  Release();
  glGenTextures(1, &texture_);
  if (texture_ == 0) {
    LOG(ERROR) << "Unable to allocate texture.";
    return false;
  }
  glBindTexture(GL_TEXTURE_2D, texture_);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  // At GL's default of 4, a row of three one-byte pixels would be taken to fill four bytes.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glTexStorage2D(GL_TEXTURE_2D, 1, internal_format, width, height);
  GLint has_storage = GL_FALSE;
  // The flag stays false if glTexStorage2D refused the request, for instance a width of 0.
  glGetTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_IMMUTABLE_FORMAT, &has_storage);
  glBindTexture(GL_TEXTURE_2D, 0);
  if (!has_storage) {
    LOG(ERROR) << "Unable to allocate texture.";
    Release();
    return false;
  }
  width_ = width;
  height_ = height;
  internal_format_ = internal_format;
  return true;
}

bool Texture2D::Create(int32_t width, int32_t height, GLenum internal_format,
                       GLint filter, GLenum pixel_format, GLenum pixel_type,
                       const void* pixels) {
  if (!Create(width, height, internal_format, filter)) return false;
  // The other Create has removed its binding, so the texture must be bound again for the upload.
  glBindTexture(GL_TEXTURE_2D, texture_);
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, pixel_format,
                  pixel_type, pixels);
  glBindTexture(GL_TEXTURE_2D, 0);
  return true;
}

bool Texture2D::CreateFromIon(void* buffer, int32_t width, int32_t height,
                              int32_t stride, int32_t scanline,
                              int32_t hal_format, size_t size,
                              bool protected_content) {
  Release();
  texture_ = aion::MapTexture2D(buffer, width, height, stride, scanline,
                                hal_format, size, protected_content);
  if (texture_ == 0) {
    LOG(ERROR) << "Unable to allocate texture.";
    return false;
  }
  // Set only after the mapping worked; after a failure Release must not try to unmap.
  from_ion_ = true;
  width_ = width;
  height_ = height;
  // Asks GL for the format, since the caller gives only hal_format.
  GLint internal_format = 0;
  glBindTexture(GL_TEXTURE_2D, texture_);
  glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_INTERNAL_FORMAT,
                           &internal_format);
  glBindTexture(GL_TEXTURE_2D, 0);
  internal_format_ = internal_format;
  return true;
}

void Texture2D::Release() {
  if (from_ion_) {
    aion::UnmapTexture2D(texture_);
  } else if (texture_ != 0) {
    glDeleteTextures(1, &texture_);
  }
  texture_ = 0;
  width_ = 0;
  height_ = 0;
  internal_format_ = 0;
  from_ion_ = false;
}

void Texture2D::Bind(int32_t texture_unit) const {
  // The unit stays active afterwards, so later texture calls of the caller act on it.
  glActiveTexture(GL_TEXTURE0 + texture_unit);
  glBindTexture(GL_TEXTURE_2D, texture_);
}

void Texture2D::Unbind(int32_t texture_unit) const {
  glActiveTexture(GL_TEXTURE0 + texture_unit);
  glBindTexture(GL_TEXTURE_2D, 0);
}

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
