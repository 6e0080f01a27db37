/*
 * Makes textures from constant data and binds them as images for compute shaders.
 * CreateConstantTexture first checks type and size without any GL call, then makes a texture,
 * binds it, sets its sampling and uploads the data. The two helpers work on whatever is bound to
 * the target, so they must run between the binding and the unbinding. The internal format goes
 * along into the GlTexture, because BindReadOnlyImage has to name it again.
 */
#include "research/ombrin/flow/opengl31/gl_texture.h"

#include "research/ombrin/flow/opengl31/gl_call.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// How GL calls the pixels of a type.
struct PixelFormat {
  GLenum internal_format;
  GLenum component_type;
  GLint filter;
};

// Plain OpenGL ES 3.1 can filter 16-bit float textures linearly but not 32-bit ones, hence the two
// filters.
constexpr PixelFormat kFloat16 = {GL_RGBA16F, GL_HALF_FLOAT, GL_LINEAR};
constexpr PixelFormat kFloat32 = {GL_RGBA32F, GL_FLOAT, GL_NEAREST};

util::Status SetSampling(GLenum target, GLint filter) {
  RETURN_IF_ERROR(
      GL_CALL(glTexParameteri)(target, GL_TEXTURE_WRAP_S, GL_REPEAT));
  RETURN_IF_ERROR(
      GL_CALL(glTexParameteri)(target, GL_TEXTURE_WRAP_T, GL_REPEAT));
  // Only a 3D texture has a third direction to wrap.
  if (target == GL_TEXTURE_3D) {
    RETURN_IF_ERROR(
        GL_CALL(glTexParameteri)(target, GL_TEXTURE_WRAP_R, GL_REPEAT));
  }
  RETURN_IF_ERROR(
      GL_CALL(glTexParameteri)(target, GL_TEXTURE_MAG_FILTER, filter));
  // There is just one level, so the filter must be one that needs no mipmaps.
  return GL_CALL(glTexParameteri)(target, GL_TEXTURE_MIN_FILTER, filter);
}

// Allocates immutable storage, which OpenGL ES 3.1 demands of a texture that is bound as an image,
// and then fills it. GL copies the data during the call, so the caller may free it afterwards.
util::Status Upload(GLenum target, const uint3& size, const PixelFormat& format,
                    const void* data) {
  if (target == GL_TEXTURE_2D) {
    RETURN_IF_ERROR(GL_CALL(glTexStorage2D)(target, 1, format.internal_format,
                                            size.x, size.y));
    return GL_CALL(glTexSubImage2D)(target, 0, 0, 0, size.x, size.y, GL_RGBA,
                                    format.component_type, data);
  }
  RETURN_IF_ERROR(GL_CALL(glTexStorage3D)(target, 1, format.internal_format,
                                          size.x, size.y, size.z));
  return GL_CALL(glTexSubImage3D)(target, 0, 0, 0, 0, size.x, size.y, size.z,
                                  GL_RGBA, format.component_type, data);
}

}  // namespace

util::Status GlTexture::BindReadOnlyImage(uint32_t binding) const {
  // Layered, so that a shader reaches every slice of a 3D texture and not only the first.
  return GL_CALL(glBindImageTexture)(binding, id(), /*level=*/0,
                                     /*layered=*/GL_TRUE, /*layer=*/0,
                                     GL_READ_ONLY, format_);
}

util::Status CreateConstantTexture(const Object::Size& size, DataType type,
                                   absl::Span<const uint8_t> data,
                                   GlTexture* texture) {
  if (type != DataType::kFloat16 && type != DataType::kFloat32) {
    return util::InvalidArgumentError(
        "Textures support float16 or float32 only.");
  }
  // The comparison below would refuse such data too; this one gives the clearer reason, as for 31
  // bytes of float32.
  if (data.size() % SizeOf(type) != 0) {
    return util::InvalidArgumentError("Texture size is not aligned");
  }
  const uint3 extents = ExtentsOf(size);
  // The first factor is widened so that the product is computed in 64 bits.
  const uint64_t pixel_count = uint64_t{extents.x} * extents.y * extents.z;
  // Each pixel has four components: 2 x 1 pixels of float32 take 2 * 4 * 4 = 32 bytes.
  if (data.size() != pixel_count * 4 * SizeOf(type)) {
    return util::InvalidArgumentError(
        std::holds_alternative<uint3>(size)
            ? "Creating image texture failed. Source data is larger than "
              "dimensions product."
            : "Creating image texture failed. Source data size is not matching "
              "expected dimensions.");
  }

  const PixelFormat& format = type == DataType::kFloat16 ? kFloat16 : kFloat32;
  const GLenum target =
      std::holds_alternative<uint3>(size) ? GL_TEXTURE_3D : GL_TEXTURE_2D;
  GLuint id = 0;
  RETURN_IF_ERROR(GL_CALL(glGenTextures)(1, &id));
  // Deletes the texture on each failure below; `texture` is replaced only once all has succeeded.
  GlTextureName name(id);
  RETURN_IF_ERROR(GL_CALL(glBindTexture)(target, id));
  // A failure is kept rather than returned at once, so that the target is unbound in either case.
  // What the caller had bound there before is not restored.
  util::Status status = SetSampling(target, format.filter);
  if (status.ok()) status = Upload(target, extents, format, data.data());
  glBindTexture(target, 0);
  RETURN_IF_ERROR(status);
  *texture = GlTexture(std::move(name), format.internal_format);
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
