#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GL_TEXTURE_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GL_TEXTURE_H_

#include <GLES3/gl31.h>

#include <cstdint>
#include <utility>

#include "absl/types/span.h"
#include "research/ombrin/flow/opengl31/gl_name.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// A constant that compute shaders read as an image of four-component pixels.
// The context that was current at its creation must be current for every call
// and at the end.
class GlTexture {
 public:
  GlTexture() = default;
  GlTexture(GlTextureName texture, GLenum format)
      : texture_(std::move(texture)), format_(format) {}

  // Connects it with the image unit of that number.
  util::Status BindReadOnlyImage(uint32_t binding) const;

  GLuint id() const { return texture_.get(); }  // 0 if there is none.

 private:
  GlTextureName texture_;
  GLenum format_ = GL_INVALID_ENUM;
};

// Holds 16-bit or 32-bit floats that fill it exactly. Three extents make a 3D
// texture.
util::Status CreateConstantTexture(const Object::Size& size, DataType type,
                                   absl::Span<const uint8_t> data,
                                   GlTexture* texture);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GL_TEXTURE_H_
