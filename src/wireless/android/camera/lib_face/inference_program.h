#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_INFERENCE_PROGRAM_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_INFERENCE_PROGRAM_H_

#include <GLES3/gl31.h>

#include <array>
#include <string>
#include <vector>

namespace wireless_android_camera {
namespace lib_face {

// One step of a network on the GPU: a compute program with all that it reads
// and writes. The objects are somebody else's and live in the GL context that
// is current when the step runs.
struct InferenceProgram {
  struct Image {
    GLuint binding;
    GLuint texture;
    GLenum access;  // GL_READ_ONLY, GL_WRITE_ONLY or GL_READ_WRITE.
    GLenum format;
  };
  struct Buffer {
    GLuint binding;
    GLuint buffer;
  };
  struct Uniform {
    std::string name;
    std::vector<GLint> values;  // 1, 2 or 4.
    GLint location = -1;        // Looked up by the first run.
  };

  // What later steps read is ready for them.
  void Run();

  GLuint program = 0;
  std::array<GLint, 3> workgroup_size = {1, 1, 1};
  std::array<GLint, 3> global_size = {0, 0, 0};  // In invocations.
  std::vector<Image> images;
  std::vector<Buffer> buffers;
  std::vector<Uniform> uniforms;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_INFERENCE_PROGRAM_H_
