#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GL_CALL_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GL_CALL_H_

#include <GLES3/gl31.h>

#include "util/task/status.h"

// Calls a function of OpenGL ES and turns the errors that it raises into a
// status. What the function returns goes to a pointer in front of its
// arguments:
//
//   RETURN_IF_ERROR(GL_CALL(glBindBuffer)(GL_SHADER_STORAGE_BUFFER, id));
//   GLuint shader;
//   RETURN_IF_ERROR(GL_CALL(glCreateShader)(&shader, GL_COMPUTE_SHADER));
//
// The status names the function and the place of the call.
#define GL_CALL(function)                       \
  ::research::ombrin::flow::opengl::MakeGlCall( \
      function, {#function, __FILE__, __LINE__})

namespace research::ombrin::flow::opengl {

struct GlCallSite {
  const char* function;
  const char* file;
  int line;
};

// Reads all errors that the current context has noted: OK, or INTERNAL with the
// text of each. Tests bring an error source of their own.
util::Status GetGlErrors(GLenum (*next_error)() = nullptr);

// The same, and adds where they come from.
util::Status GetGlErrors(const GlCallSite& site,
                         GLenum (*next_error)() = nullptr);

template <typename Result, typename... Args>
class GlCall {
 public:
  GlCall(Result(GL_APIENTRY* function)(Args...), const GlCallSite& site)
      : function_(function), site_(site) {}

  util::Status operator()(Result* result, Args... args) const {
    *result = function_(args...);
    return GetGlErrors(site_);
  }

 private:
  Result(GL_APIENTRY* const function_)(Args...);
  const GlCallSite site_;
};

template <typename... Args>
class GlCall<void, Args...> {
 public:
  GlCall(void(GL_APIENTRY* function)(Args...), const GlCallSite& site)
      : function_(function), site_(site) {}

  util::Status operator()(Args... args) const {
    function_(args...);
    return GetGlErrors(site_);
  }

 private:
  void(GL_APIENTRY* const function_)(Args...);
  const GlCallSite site_;
};

template <typename Result, typename... Args>
GlCall<Result, Args...> MakeGlCall(Result(GL_APIENTRY* function)(Args...),
                                   const GlCallSite& site) {
  return {function, site};
}

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GL_CALL_H_
