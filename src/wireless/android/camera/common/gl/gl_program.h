#ifndef WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_PROGRAM_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_PROGRAM_H_

#include <GLES3/gl31.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "absl/strings/string_view.h"
#include "wireless/android/camera/common/embedded_file.h"

namespace wireless_android_camera {
namespace common {
namespace gl {

// A program for the GPU, built from the files of a shader repository:
//
//   GlProgram program(kLibFaceShaders);
//   if (!program.Create("blur", {"basic.vert", "blur.frag"})) return false;
//   glUseProgram(program.program());
//
// The repository's "repository.json" gives its "name" and says whether it "is a
// binary repository": one with ready "blur.bin" files in place of sources. To
// make these on a device, dump the programs of a source repository.
//
// A binary is the driver's format code in four bytes, lowest first, then what
// the driver wrote.
//
// A program lives in the context that was current when it was built, which must
// be current for every call and at the end. Building anew replaces it. Every
// failure is logged and leaves no program. The one of the inference engine, in
// research/ombrin/flow/opengl31/, links a compute shader that it wrote itself.
class GlProgram {
 public:
  // Without a repository, only the Init functions work.
  explicit GlProgram(const EmbeddedFile* repository = nullptr);
  ~GlProgram() { Release(); }
  GlProgram(const GlProgram&) = delete;
  GlProgram& operator=(const GlProgram&) = delete;

  // The shaders' kinds follow from their names: ".comp", ".vert" or ".frag".
  [[nodiscard]] bool Create(const std::string& program_name,
                            const std::vector<std::string>& shader_file_names);
  // From one compute shader, whose source comes in pieces.
  [[nodiscard]] bool InitFromSource(
      const std::vector<absl::string_view>& pieces);
  [[nodiscard]] bool InitFromBinary(const uint8_t* binary, size_t size);
  void Release();

  // Empty if there is none or the driver does not hand it out whole.
  std::vector<uint8_t> GetBinary() const;
  // Writes the binary to "<camera data folder>/<repository>/<program
  // name>.bin". The folder must exist.
  bool DumpBinary(const std::string& program_name) const;
  // From now on Create dumps every program that it builds from source. A dump
  // that fails ends the process.
  void set_dump_binaries(bool dump) { dump_binaries_ = dump; }

  GLuint program() const { return program_; }  // 0 when there is none.
  const std::string& repository_name() const { return repository_name_; }

  [[nodiscard]] static bool CreateShader(
      GLenum type, const std::vector<absl::string_view>& pieces,
      GLuint* shader);

 private:
  void ReadRepositoryDescription();
  bool CreateFromBinaryFile(const std::string& program_name);
  bool CreateFromSourceFiles(const std::string& program_name,
                             const std::vector<std::string>& file_names);
  bool CreateShaderFromFile(const std::string& file_name, GLuint* shader) const;
  // Deletes the shaders.
  bool Link(const std::vector<GLuint>& shaders, const std::string& failure);
  // `origin` completes the error text.
  bool LoadBinary(const uint8_t* binary, size_t size,
                  const std::string& origin);

  const EmbeddedFile* const repository_;
  std::string repository_name_;
  bool is_binary_repository_ = false;
  bool dump_binaries_ = false;
  GLuint program_ = 0;
};

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_PROGRAM_H_
