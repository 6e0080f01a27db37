#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_DESCRIBED_NETWORK_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_DESCRIBED_NETWORK_H_

#include <cstdint>
#include <map>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "json/json.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/gl/gl_buffer.h"
#include "wireless/android/camera/common/gl/gl_program.h"
#include "wireless/android/camera/common/gl/gl_texture.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/lib_face/inference_program.h"

namespace wireless_android_camera {
namespace lib_face {

// A network of hand-written compute programs, wired as a JSON text says:
//
//   {
//     "const_data": [{"orig_shader_id": 7, "binding": 1, "dim": [8, 9],
//                     "filename": "buffer_7_1.f16"}],
//     "textures": [{"texbuf_id": "input", "dimension": [192, 192],
//                   "type": "GL_RGBA8"}],
//     "buffers": [{"texbuf_id": "output", "size": 1088}],
//     "programs": [{
//       "shader_header": "mediump.header.comp", "shader_body": "a.body.comp",
//       "workgroup_size": [8, 4, 1], "global_dim": [96, 96, 1],
//       "parameters": [{"name": "depth", "type": "const", "value": [16]}],
//       "objects_mapping": [
//         {"new_binding": 0, "access": "readonly", "action": "texture",
//          "texbuf_id": "input", "format": "GL_RGBA8"},
//         {"new_binding": 1, "access": "readonly", "action": "const",
//          "orig_shader_id": 7, "orig_binding": 1},
//         {"new_binding": 0, "access": "writeonly", "action": "buffer",
//          "texbuf_id": "output"}]}]
//   }
//
// Constants are half floats in textures of four channels; a third extent lies
// below the second. Without "dim" they are one row of "size" numbers. Several
// files in "filename" are joined. A parameter is written into the program as a
// constant or set as a uniform; it has 1, 2 or 4 numbers. Programs run in
// order.
//
// Lives in the GL context that was current when it was made.
class DescribedNetwork {
 public:
  // The header's file name, the lines in between and the body's file name.
  using ProgramKey = std::tuple<std::string, std::string, std::string>;
  using Binaries = std::map<ProgramKey, std::vector<uint8_t>>;

  // All files that the description names are in this table.
  explicit DescribedNetwork(const common::EmbeddedFile* files)
      : files_(files) {}

  // Entries that make no sense are logged and left out. False, and an error in
  // the log, if the text is no JSON object, a constant or a file is missing or
  // the GPU refuses an object. What GetBinaries gave before saves compiling.
  [[nodiscard]] bool Create(const common::EmbeddedFile& description,
                            const Binaries& binaries);
  Binaries GetBinaries() const;

  void Run();

  // Null if there is none.
  const common::gl::Texture2D* FindTexture(const std::string& name) const;
  const common::gl::ShaderStorageBuffer* FindBuffer(
      const std::string& name) const;

 private:
  using ConstantKey = std::pair<int32_t, int32_t>;  // Shader id and binding.

  bool AddConstant(const Json::Value& entry);
  bool AddBuffer(const Json::Value& entry);
  bool AddTexture(const Json::Value& entry);
  void AddBinaries(const Binaries& binaries);

  bool AddStep(const Json::Value& entry);
  const common::gl::GlProgram* FindOrCompile(const ProgramKey& key);
  void Bind(const Json::Value& mapping, InferenceProgram* step) const;
  void BindConstant(const Json::Value& mapping, InferenceProgram::Image image,
                    InferenceProgram* step) const;
  void BindIntermediate(const Json::Value& mapping,
                        InferenceProgram::Image image,
                        InferenceProgram* step) const;

  const common::EmbeddedFile* const files_;
  std::map<ConstantKey, common::gl::Texture2D> constants_;
  std::map<std::string, common::gl::Texture2D> textures_;
  std::map<std::string, common::gl::ShaderStorageBuffer> buffers_;
  std::map<ProgramKey, common::gl::GlProgram> programs_;
  std::vector<InferenceProgram> steps_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_DESCRIBED_NETWORK_H_
