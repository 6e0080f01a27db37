/*
 * Turns shader sources or a driver binary into a linked GL program and can hand that program's
 * binary back or write it to a file. The constructor reads the repository's description, which
 * later decides whether Create loads a ready binary or compiles sources. The public builders
 * release the old program first, then pass through Link or LoadBinary, which set program_ and keep
 * it only if the driver reports a successful link. GetBinary writes the same layout that
 * LoadBinary reads, so a dumped file can serve as an entry of a binary repository.
 */
#include "wireless/android/camera/common/gl/gl_program.h"

#include <fstream>

#include "absl/strings/match.h"
#include "base/file_path.h"
#include "base/log.h"
#include "platform/camera_data_dir.h"
#include "wireless/android/camera/common/json_utils.h"

namespace wireless_android_camera {
namespace common {
namespace gl {
namespace {

// The driver's code for the format of a binary stands in front of it.
constexpr size_t kFormatBytes = 4;
// Larger binaries are unusual for programs like ours.
constexpr GLint kMaxExpectedBinaryLength = 65536;

// Needs four readable bytes, which LoadBinary checks beforehand. The bytes 1, 2, 0, 0 give 1 + 2 *
// 256 = 513. The last byte is cast before its shift because a value of 128 or more, moved up by 24
// bits, does not fit a signed int.
GLenum ReadFormat(const uint8_t* binary) {
  return binary[0] | binary[1] << 8 | binary[2] << 16 |
         static_cast<GLenum>(binary[3]) << 24;
}

void WriteFormat(GLenum format, uint8_t* binary) {
  // Storing into a byte keeps just the low eight bits of the shifted value, so 513 becomes 1, 2,
  // 0, 0.
  for (size_t i = 0; i < kFormatBytes; ++i) binary[i] = format >> (8 * i);
}

// GL_NONE for other names.
GLenum ShaderType(absl::string_view file_name) {
  // The dot belongs to the ending, so a file called plainly "comp" has no type.
  if (absl::EndsWith(file_name, ".comp")) return GL_COMPUTE_SHADER;
  if (absl::EndsWith(file_name, ".vert")) return GL_VERTEX_SHADER;
  if (absl::EndsWith(file_name, ".frag")) return GL_FRAGMENT_SHADER;
  return GL_NONE;
}

void LogLines(const std::vector<absl::string_view>& lines) {
  for (const absl::string_view line : lines) LOG(ERROR) << line;
}

// Logs what the driver has to say about a shader or program, if anything.
void LogDriverInfo(const char* introduction, GLuint object,
                   decltype(glGetProgramiv) get_value,
                   decltype(glGetProgramInfoLog) get_log) {
  GLint length = 0;  // With the final zero.
  // A length of 1 is the final zero alone, that is, an empty log. The driver's count of written
  // characters leaves that zero out, so the resize below cuts it off.
  get_value(object, GL_INFO_LOG_LENGTH, &length);
  if (length <= 1) return;
  std::string text(length, '\0');
  GLsizei written = 0;
  get_log(object, length, &written, &text[0]);
  text.resize(written);
  LOG(ERROR) << introduction << text;
}

// Serves both ways of building, since glLinkProgram and glProgramBinary both record their outcome
// in the link status.
bool IsLinked(GLuint program) {
  GLint linked = GL_FALSE;
  glGetProgramiv(program, GL_LINK_STATUS, &linked);
  return linked;
}

// GL only marks a shader for deletion while it is attached to a program, so this may be called on
// shaders that a program still holds.
void DeleteShaders(const std::vector<GLuint>& shaders) {
  for (const GLuint shader : shaders) glDeleteShader(shader);
}

}  // namespace

GlProgram::GlProgram(const EmbeddedFile* repository) : repository_(repository) {
  if (repository_ != nullptr) ReadRepositoryDescription();
}

void GlProgram::ReadRepositoryDescription() {
  const EmbeddedFile* const file =
      FindEmbeddedFile(repository_, "repository.json");
  // Without a description the defaults stay: a source repository with no name. Create then works,
  // but DumpBinary refuses.
  if (file == nullptr) return;
  const std::string text(file->Text());
  const Json::Value description = ParseJsonObject(text);
  if (description.isNull()) {
    LOG(ERROR) << "repository.json is not a valid json string:" << text;
    return;
  }
  // Looking up a missing key in a const Json::Value gives a null value, so an absent property and
  // one of the wrong type end in the same error. The two properties are checked independently, and
  // a bad one leaves its default in place.
  const Json::Value& name = description["name"];
  if (name.isString()) {
    repository_name_ = name.asString();
  } else {
    LOG(ERROR) << "Program repository property name should be set.";
  }
  const Json::Value& is_binary = description["is_binary_repository"];
  if (is_binary.isBool()) {
    is_binary_repository_ = is_binary.asBool();
  } else {
    LOG(ERROR) << "Program repository property use_binary should be set.";
  }
}

bool GlProgram::Create(const std::string& program_name,
                       const std::vector<std::string>& shader_file_names) {
  // Comes before any check, so that even a call that fails at once leaves no old program behind.
  Release();
  if (repository_ == nullptr) {
    LOG(ERROR) << "Shader resource file not set.";
    return false;
  }
  // The shader file names play no part here; a binary is found by the program's name alone.
  // Returning at this point also means that a loaded binary is not dumped again.
  if (is_binary_repository_) return CreateFromBinaryFile(program_name);
  if (!CreateFromSourceFiles(program_name, shader_file_names)) return false;
  if (dump_binaries_ && !DumpBinary(program_name)) {
    LOG(FATAL) << "Failed to dump binary!!";
  }
  return true;
}

bool GlProgram::CreateFromBinaryFile(const std::string& program_name) {
  const EmbeddedFile* const file =
      FindEmbeddedFile(repository_, program_name, ".bin");
  if (file == nullptr) {
    LOG(ERROR) << "Cannot find shader binary for " << program_name;
    return false;
  }
  return LoadBinary(file->data, file->size, " from " + program_name);
}

bool GlProgram::CreateFromSourceFiles(
    const std::string& program_name,
    const std::vector<std::string>& file_names) {
  std::vector<GLuint> shaders;
  for (const std::string& file_name : file_names) {
    GLuint shader;
    if (!CreateShaderFromFile(file_name, &shader)) {
      // Deletes the shaders compiled so far. The one that failed is not among them: it was either
      // not created or already deleted by CreateShader.
      DeleteShaders(shaders);
      return false;
    }
    shaders.push_back(shader);
  }
  return Link(shaders, "Program linked from source failed: " + program_name);
}

// Writes to *shader only once CreateShader is reached, so after a failure the caller must not use
// the value.
bool GlProgram::CreateShaderFromFile(const std::string& file_name,
                                     GLuint* shader) const {
  const EmbeddedFile* const file = FindEmbeddedFile(repository_, file_name);
  if (file == nullptr) {
    LOG(ERROR) << "Cannot find shader source for " << file_name;
    return false;
  }
  const GLenum type = ShaderType(file_name);
  if (type == GL_NONE) {
    LOG(ERROR) << "Unsupported shader type: " << file_name;
    return false;
  }
  if (!CreateShader(type, {file->Text()}, shader)) {
    LOG(ERROR) << "CreateShader failed: " << file_name;
    return false;
  }
  return true;
}

// The caller owns the shader after success; after a failure it is already deleted and *shader is
// 0. GL joins the pieces and copies them, so they need to live only for the call. As their lengths
// are passed along, they need no final zero.
bool GlProgram::CreateShader(GLenum type,
                             const std::vector<absl::string_view>& pieces,
                             GLuint* shader) {
  std::vector<const GLchar*> texts;
  std::vector<GLint> lengths;
  for (const absl::string_view piece : pieces) {
    texts.push_back(piece.data());
    lengths.push_back(piece.size());
  }
  *shader = glCreateShader(type);
  glShaderSource(*shader, pieces.size(), texts.data(), lengths.data());
  glCompileShader(*shader);
  GLint compiled = GL_FALSE;
  glGetShaderiv(*shader, GL_COMPILE_STATUS, &compiled);
  if (compiled) return true;

  LOG(ERROR) << "Shader cannot compile: \n";
  LogLines(pieces);
  // The log belongs to the shader object and has to be fetched before the deletion.
  LogDriverInfo("Shader compilation error : ", *shader, glGetShaderiv,
                glGetShaderInfoLog);
  glDeleteShader(*shader);
  *shader = 0;
  return false;
}

bool GlProgram::InitFromSource(const std::vector<absl::string_view>& pieces) {
  Release();
  GLuint shader;
  if (!CreateShader(GL_COMPUTE_SHADER, pieces, &shader)) {
    LOG(ERROR) << "CreateShader failed from source:";
    LogLines(pieces);
    return false;
  }
  return Link({shader}, "Program linked from source failed from source.");
}

bool GlProgram::InitFromBinary(const uint8_t* binary, size_t size) {
  Release();
  return LoadBinary(binary, size, "");
}

// Takes over the shaders whether or not linking works, so callers have nothing to clean up. It
// overwrites program_, so the old program must have been released before.
bool GlProgram::Link(const std::vector<GLuint>& shaders,
                     const std::string& failure) {
  program_ = glCreateProgram();
  for (const GLuint shader : shaders) glAttachShader(program_, shader);
  glLinkProgram(program_);
  DeleteShaders(shaders);
  if (IsLinked(program_)) return true;
  LOG(ERROR) << failure;
  // Has to come before Release, which deletes the program that holds the log.
  LogDriverInfo("Shader program link error : ", program_, glGetProgramiv,
                glGetProgramInfoLog);
  Release();
  return false;
}

bool GlProgram::LoadBinary(const uint8_t* binary, size_t size,
                           const std::string& origin) {
  // Keeps the unsigned subtraction below from wrapping around: 3 - 4 would become a huge length.
  // Exactly four bytes pass and reach the driver as an empty binary.
  if (size < kFormatBytes) {
    LOG(ERROR) << "shader_binary is invalid!";
    return false;
  }
  const GLenum format = ReadFormat(binary);
  const size_t length = size - kFormatBytes;
  program_ = glCreateProgram();
  glProgramBinary(program_, format, binary + kFormatBytes, length);
  if (IsLinked(program_)) return true;
  LOG(ERROR) << "Initialize shader binary" << origin
             << " failed. format = " << format << " length = " << length << ".";
  LogDriverInfo("Shader link status error: ", program_, glGetProgramiv,
                glGetProgramInfoLog);
  Release();
  return false;
}

void GlProgram::Release() {
  if (program_ != 0) glDeleteProgram(program_);
  // With the name back at 0, a further Release, such as the destructor's, does nothing.
  program_ = 0;
}

std::vector<uint8_t> GlProgram::GetBinary() const {
  GLint length = 0;
  if (program_ != 0) {
    glGetProgramiv(program_, GL_PROGRAM_BINARY_LENGTH, &length);
  }
  // A length above the limit is only reported, and the binary is still returned. Without a program
  // the length stays 0 and the result is empty.
  if (length < 1 || length > kMaxExpectedBinaryLength) {
    LOG(ERROR) << "Incorrect program binary length:" << length;
  }
  if (length < 1) return {};
  std::vector<uint8_t> binary(kFormatBytes + length);
  GLsizei written = 0;
  GLenum format = 0;
  // The driver writes behind the first four bytes; they are filled in afterwards, because the
  // format is known only once this call returns.
  glGetProgramBinary(program_, length, &written, &format,
                     binary.data() + kFormatBytes);
  if (written != length) {
    LOG(ERROR) << "Shader binary size mismatch (" << written << " vs. "
               << length << ") !!";
    return {};
  }
  WriteFormat(format, binary.data());
  return binary;
}

bool GlProgram::DumpBinary(const std::string& program_name) const {
  if (repository_name_.empty()) {
    LOG(ERROR) << "DumpBinary with no repository name!";
    return false;
  }
  const std::vector<uint8_t> binary = GetBinary();
  if (binary.empty()) return false;
  const std::string path = base::JoinPath(
      base::JoinPath(platform::CameraDataDir(), repository_name_),
      program_name + ".bin");
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(binary.data()), binary.size());
  file.close();
  // Checked after closing, since buffered bytes may reach the disk only then. A folder that does
  // not exist shows up here too, as the stream failed to open and stays in its failed state.
  if (!file) {
    LOG(ERROR) << "Cannot write to " << path << ", please check.";
    return false;
  }
  LOG(INFO) << "Writing shader binary file " << program_name << " ("
            << binary.size() << " bytes) in " << ReadFormat(binary.data());
  return true;
}

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
