#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GL_NAME_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GL_NAME_H_

#include <GLES3/gl31.h>

#include <utility>

namespace research::ombrin::flow::opengl {

// Owns a GL object by its name and deletes it at the end. The context in which
// the object was made must be current then.
template <void (*Delete)(GLuint name)>
class GlName {
 public:
  GlName() = default;
  explicit GlName(GLuint name) : name_(name) {}
  GlName(GlName&& other) noexcept : name_(std::exchange(other.name_, 0)) {}
  GlName& operator=(GlName&& other) noexcept {
    const GlName old(std::exchange(name_, std::exchange(other.name_, 0)));
    return *this;
  }
  ~GlName() {
    if (name_ != 0) Delete(name_);
  }

  GLuint get() const { return name_; }  // 0 if there is none.

 private:
  GLuint name_ = 0;
};

inline void DeleteBuffer(GLuint name) { glDeleteBuffers(1, &name); }
inline void DeleteFramebuffer(GLuint name) { glDeleteFramebuffers(1, &name); }
inline void DeleteProgram(GLuint name) { glDeleteProgram(name); }
inline void DeleteShader(GLuint name) { glDeleteShader(name); }
inline void DeleteTexture(GLuint name) { glDeleteTextures(1, &name); }

using GlBufferName = GlName<&DeleteBuffer>;
using GlFramebufferName = GlName<&DeleteFramebuffer>;
using GlProgramName = GlName<&DeleteProgram>;
using GlShaderName = GlName<&DeleteShader>;
using GlTextureName = GlName<&DeleteTexture>;

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GL_NAME_H_
