/*
 * Builds a neural network's compute steps from a JSON description and embedded files, then runs
 * them on the GPU. Create first makes constants, buffers and textures and stores them under their
 * ids, then takes over precompiled programs, and last turns the program entries into steps that
 * refer to these objects. The maps must therefore be filled before the steps and live as long as
 * they do. Some faulty entries end Create, while others are logged and left out. GetBinaries
 * returns the programs in the form that a later Create accepts.
 */
#include "wireless/android/camera/lib_face/described_network.h"

#include <algorithm>
#include <cstddef>
#include <optional>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "absl/strings/str_join.h"
#include "base/log.h"
#include "wireless/android/camera/common/json_utils.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using common::EmbeddedFile;

constexpr size_t kTexelBytes = 8;  // Four half floats.

// Null if there is none.
const Json::Value& Member(const Json::Value& object, const char* name) {
  // JsonCpp does not allow looking up a name in a value such as a number or an array, hence the
  // check. Since a missing member is null and a null has no elements, callers can loop over a list
  // that may be absent.
  return object.isObject() ? object[name] : Json::Value::nullSingleton();
}

std::string TextOf(const Json::Value& value) {
  return value.isString() ? value.asString() : "";
}

// Also 0 for fractions and for numbers beyond 32 bits, such as 3000000000.
int32_t IntOf(const Json::Value& value) {
  return value.isInt() ? value.asInt() : 0;
}

// An element that is no integer becomes 0, so the count is kept and callers can check it. A bare
// number is no list and gives an empty result.
std::vector<int32_t> IntsOf(const Json::Value& array) {
  std::vector<int32_t> numbers;
  for (const Json::Value& value : array) numbers.push_back(IntOf(value));
  return numbers;
}

// Nothing if textures have another number of dimensions.
std::optional<common::Vector2_32i> ConstantSize(const Json::Value& entry) {
  const Json::Value& dim = Member(entry, "dim");
  if (dim.isNull()) {
    // Here the size counts single numbers, four to a texel: 1024 of them make a row of 256 texels.
    return common::Vector2_32i{IntOf(Member(entry, "size")) / 4, 1};
  }
  // A third dimension is laid out as further rows, so extents of 8, 4 and 3 make a texture of 8 x
  // 12.
  std::vector<int32_t> extents = IntsOf(dim);
  if (extents.size() == 2) extents.push_back(1);
  if (extents.size() != 3) {
    LOG(ERROR) << "Unsupported dimension number: " << extents.size();
    return std::nullopt;
  }
  // Multiplied in 64 bits and capped, since a product that wrapped around could look small enough
  // to pass the check of the data's size in AddConstant.
  const int64_t rows = int64_t{extents[1]} * extents[2];
  return common::Vector2_32i{
      extents[0], static_cast<int32_t>(std::min<int64_t>(rows, INT32_MAX))};
}

// GLSL has no other vectors of numbers here.
bool IsParameterSize(size_t count) {
  // Shared by DeclarationOf and UniformsOf, so that a uniform left undeclared for its size is not
  // set either.
  return count == 1 || count == 2 || count == 4;
}

// Empty if the parameter makes no sense.
std::string DeclarationOf(const Json::Value& parameter) {
  const std::string name = TextOf(Member(parameter, "name"));
  const std::string type = TextOf(Member(parameter, "type"));
  const Json::Value& value = Member(parameter, "value");
  if (name.empty() || type.empty() || value.isNull()) {
    LOG(ERROR) << "parameter name and value should be both be set!";
    return "";
  }
  if (type != "uniform" && type != "const") {
    LOG(ERROR) << "Unsupported type: " << type;
    return "";
  }
  // The value must be a list, even for a single number, because IntsOf finds nothing in a bare
  // one.
  const std::vector<int32_t> numbers = IntsOf(value);
  if (!IsParameterSize(numbers.size())) {
    LOG(ERROR) << "Unsupported value size!";
    return "";
  }
  const std::string glsl_type =
      numbers.size() == 1 ? "int" : absl::StrCat("ivec", numbers.size());
  // A uniform's value stays out of the source, and UniformsOf collects it for the step. Programs
  // that differ in such values alone thus have the same key and are compiled once.
  if (type == "uniform") {
    return absl::StrCat("uniform mediump ", glsl_type, " ", name, ";\n");
  }
  // A constant's value becomes part of the source and so of the program's key. The numbers 1 and 2
  // for a name "pad" give "const ivec2 pad = ivec2(1,2);".
  return absl::StrCat(
      "const ", glsl_type, " ", name, " = ",
      numbers.size() == 1
          ? absl::StrCat(numbers[0])
          : absl::StrCat(glsl_type, "(", absl::StrJoin(numbers, ","), ")"),
      ";\n");
}

// What stands between header and body.
std::string PrologueOf(const Json::Value& program) {
  // Made from the description alone, so the same entry leads to the same text. FindOrCompile
  // relies on this, as the text is part of its key.
  std::string prologue;
  const Json::Value& workgroup = Member(program, "workgroup_size");
  if (!workgroup.isNull()) {
    const std::vector<int32_t> size = IntsOf(workgroup);
    if (size.size() != 3) {
      LOG(ERROR) << "Program workgroup size setting is incorrect!";
      // Drops the parameters' declarations too.
      return "";
    }
    prologue = absl::StrFormat(
        "layout(local_size_x = %d, local_size_y = %d, local_size_z = %d) in;\n",
        size[0], size[1], size[2]);
  }
  // A parameter that makes no sense adds an empty string, and the others are still declared.
  for (const Json::Value& parameter : Member(program, "parameters")) {
    prologue += DeclarationOf(parameter);
  }
  return prologue;
}

std::vector<InferenceProgram::Uniform> UniformsOf(const Json::Value& program) {
  std::vector<InferenceProgram::Uniform> uniforms;
  for (const Json::Value& parameter : Member(program, "parameters")) {
    // Constants already have their values in the source.
    if (TextOf(Member(parameter, "type")) != "uniform") continue;
    InferenceProgram::Uniform uniform;
    uniform.name = TextOf(Member(parameter, "name"));
    for (const int32_t number : IntsOf(Member(parameter, "value"))) {
      uniform.values.push_back(number);
    }
    if (IsParameterSize(uniform.values.size())) {
      uniforms.push_back(std::move(uniform));
    }
  }
  return uniforms;
}

// False if they make no sense. Without sizes the step does nothing.
bool SetSizes(const Json::Value& program, InferenceProgram* step) {
  const Json::Value& workgroup = Member(program, "workgroup_size");
  const Json::Value& global = Member(program, "global_dim");
  // Counts as success, so AddStep keeps the step with the sizes that a new InferenceProgram has.
  if (workgroup.isNull() || global.isNull()) return true;
  const std::vector<int32_t> workgroup_size = IntsOf(workgroup);
  const std::vector<int32_t> global_size = IntsOf(global);
  // The lengths are checked first, so min_element never gets an empty list to read from. GLSL
  // allows no workgroup extent below 1.
  if (workgroup_size.size() != 3 || global_size.size() != 3 ||
      *std::min_element(workgroup_size.begin(), workgroup_size.end()) < 1) {
    LOG(ERROR) << "workgroup_size / global_dim should be in 3-dimension array!";
    return false;
  }
  std::copy_n(workgroup_size.begin(), 3, step->workgroup_size.begin());
  std::copy_n(global_size.begin(), 3, step->global_size.begin());
  return true;
}

// Points into the map, so that looking up a GL object does not copy it.
template <typename Map, typename Key>
const typename Map::mapped_type* FindOrNull(const Map& map, const Key& key) {
  const auto found = map.find(key);
  return found == map.end() ? nullptr : &found->second;
}

}  // namespace

// The order matters: binaries come before the programs, which would otherwise be compiled, and the
// programs come last because they look up the other objects. After a failure, what was made so far
// stays in the maps.
bool DescribedNetwork::Create(const EmbeddedFile& description,
                              const Binaries& binaries) {
  const Json::Value network =
      common::ParseJsonObject(std::string(description.Text()));
  if (network.isNull()) {
    LOG(ERROR) << description.name << " parse failed.";
    return false;
  }
  // Stops at the first entry whose method returns false. A list that the description lacks counts
  // as done.
  const auto add_all = [&](const char* list,
                           bool (DescribedNetwork::*add)(const Json::Value&)) {
    for (const Json::Value& entry : Member(network, list)) {
      if (!(this->*add)(entry)) return false;
    }
    return true;
  };
  if (!add_all("const_data", &DescribedNetwork::AddConstant) ||
      !add_all("buffers", &DescribedNetwork::AddBuffer) ||
      !add_all("textures", &DescribedNetwork::AddTexture)) {
    return false;
  }
  AddBinaries(binaries);
  return add_all("programs", &DescribedNetwork::AddStep);
}

// The data may be split over several files, which are joined in the order of their names. A
// missing file ends Create, since the parts after it would land in the wrong place.
bool DescribedNetwork::AddConstant(const Json::Value& entry) {
  const Json::Value& filename = Member(entry, "filename");
  Json::Value names(Json::arrayValue);
  if (filename.isArray()) {
    names = filename;
  } else {
    // A single name becomes a list of one, so that the loop serves both forms.
    names.append(filename);
  }
  std::string data;
  for (const Json::Value& name : names) {
    const EmbeddedFile* const file =
        common::FindEmbeddedFile(files_, TextOf(name));
    if (file == nullptr) {
      LOG(ERROR) << "Buffer not found:" << TextOf(name);
      return false;
    }
    absl::StrAppend(&data, file->Text());
  }

  const std::optional<common::Vector2_32i> size = ConstantSize(entry);
  if (!size.has_value()) return false;
  // Checked because GL reads as many bytes as the size demands, whatever the string holds. A
  // texture of 16 x 4 needs 64 texels, or 512 bytes. Longer data is accepted and its end ignored.
  // A negative product turns into a huge unsigned number and is refused.
  if (data.size() / kTexelBytes <
      static_cast<uint64_t>(int64_t{size->x()} * size->y())) {
    LOG(ERROR) << "Buffer too small:" << TextOf(names[0]);
    return false;
  }
  // BindConstant builds its key from the same two numbers, so both sides must keep this order.
  const ConstantKey key(IntOf(Member(entry, "orig_shader_id")),
                        IntOf(Member(entry, "binding")));
  return constants_[key].Create(size->x(), size->y(), GL_RGBA16F, GL_NEAREST,
                                GL_RGBA, GL_HALF_FLOAT, data.data());
}

// Starts without data, as its contents come from the steps.
bool DescribedNetwork::AddBuffer(const Json::Value& entry) {
  return buffers_[TextOf(Member(entry, "texbuf_id"))].Create(
      IntOf(Member(entry, "size")), GL_STREAM_COPY, nullptr);
}

// A faulty entry is logged and skipped with true, so that the rest is still loaded; a step that
// names it later goes without that binding. False, which ends Create, comes only from the
// texture's own creation.
bool DescribedNetwork::AddTexture(const Json::Value& entry) {
  if (Member(entry, "type").isNull()) {
    LOG(ERROR) << "texture type is not set!";
    return true;
  }
  if (Member(entry, "dimension").isNull()) {
    LOG(ERROR) << "texture dimension is not set!";
    return true;
  }
  const std::vector<int32_t> size = IntsOf(Member(entry, "dimension"));
  if (size.size() != 2) {
    LOG(ERROR) << "texture dimension is not supported! size = " << size.size();
    return true;
  }
  const std::string type = TextOf(Member(entry, "type"));
  if (type != "GL_RGBA16F" && type != "GL_RGBA8") {
    LOG(ERROR) << "Invalid texture type:" << type;
    return true;
  }
  // One of two formats has been made sure of above, so whatever is not GL_RGBA8 is GL_RGBA16F.
  return textures_[TextOf(Member(entry, "texbuf_id"))].Create(
      size[0], size[1], type == "GL_RGBA8" ? GL_RGBA8 : GL_RGBA16F, GL_NEAREST);
}

// Fills programs_ ahead of AddStep, so that FindOrCompile finds these programs and need not
// compile them.
void DescribedNetwork::AddBinaries(const Binaries& binaries) {
  if (binaries.empty()) return;
  LOG(INFO) << "Using precompiled binaries. Number = " << binaries.size();
  for (const auto& [key, binary] : binaries) {
    // One that the driver refuses is compiled again.
    if (!programs_[key].InitFromBinary(binary.data(), binary.size())) {
      // Indexing has already made an entry. Left there, FindOrCompile would take it for a finished
      // program.
      programs_.erase(key);
    }
  }
}

// Returns false, which ends Create, when its program cannot be had. An entry without sources, or
// with sizes that make no sense, is left out and the others go on.
bool DescribedNetwork::AddStep(const Json::Value& entry) {
  const std::string header = TextOf(Member(entry, "shader_header"));
  const std::string body = TextOf(Member(entry, "shader_body"));
  if (header.empty() || body.empty()) {
    LOG(ERROR) << "Program shader source is not set!";
    return true;
  }
  const common::gl::GlProgram* const program =
      FindOrCompile({header, PrologueOf(entry), body});
  if (program == nullptr) return false;

  InferenceProgram step;
  step.program = program->program();
  step.uniforms = UniformsOf(entry);
  for (const Json::Value& mapping : Member(entry, "objects_mapping")) {
    // A mapping that cannot be bound is logged by Bind and left out, while the step itself stays.
    Bind(mapping, &step);
  }
  if (SetSizes(entry, &step)) steps_.push_back(std::move(step));
  return true;
}

// Steps with the same header, prologue and body share one program. Header and body stand in the
// key by file name, the prologue by its text.
const common::gl::GlProgram* DescribedNetwork::FindOrCompile(
    const ProgramKey& key) {
  const auto found = programs_.find(key);
  if (found != programs_.end()) return &found->second;
  const auto& [header, prologue, body] = key;
  const EmbeddedFile* const header_file =
      common::FindEmbeddedFile(files_, header);
  const EmbeddedFile* const body_file = common::FindEmbeddedFile(files_, body);
  if (header_file == nullptr || body_file == nullptr) {
    LOG(ERROR) << "Shader not found:"
               << (header_file == nullptr ? header : body);
    return nullptr;
  }
  common::gl::GlProgram& program = programs_[key];
  // Compiled in this order, so the body can use the workgroup layout and the parameters that the
  // prologue declares.
  return program.InitFromSource(
             {header_file->Text(), prologue, body_file->Text()})
             ? &program
             : nullptr;
}

// Adds one image or buffer to a step. The checks come before anything is added, so a faulty
// mapping leaves the step unchanged. An action of another kind is passed over without a message.
void DescribedNetwork::Bind(const Json::Value& mapping,
                            InferenceProgram* step) const {
  const std::string action = TextOf(Member(mapping, "action"));
  const std::string access = TextOf(Member(mapping, "access"));
  if (action.empty()) {
    LOG(ERROR) << "No action assigned!";
    return;
  }
  if (access.empty()) {
    LOG(ERROR) << "No access assigned!";
    return;
  }
  if (Member(mapping, "new_binding").isNull()) {
    LOG(ERROR) << "No new_binding assigned!";
    return;
  }
  InferenceProgram::Image image = {};
  image.binding = IntOf(Member(mapping, "new_binding"));
  // Constants are created in this format. BindIntermediate may replace it for a texture.
  image.format = GL_RGBA16F;
  if (access == "readonly") {
    image.access = GL_READ_ONLY;
  } else if (access == "writeonly") {
    image.access = GL_WRITE_ONLY;
  } else if (access == "readwrite") {
    image.access = GL_READ_WRITE;
  } else {
    LOG(ERROR) << "Unknown access type!";
    return;
  }
  if (action == "const") {
    BindConstant(mapping, image, step);
  } else if (action == "texture" || action == "buffer") {
    BindIntermediate(mapping, image, step);
  }
}

// The original ids say which constant is meant, while the new binding, already in the image, says
// where this program expects it.
void DescribedNetwork::BindConstant(const Json::Value& mapping,
                                    InferenceProgram::Image image,
                                    InferenceProgram* step) const {
  const Json::Value& shader_id = Member(mapping, "orig_shader_id");
  const Json::Value& binding = Member(mapping, "orig_binding");
  if (shader_id.isNull() || binding.isNull()) {
    LOG(ERROR) << "const action setting missing!";
    return;
  }
  const ConstantKey key(IntOf(shader_id), IntOf(binding));
  const common::gl::Texture2D* const constant = FindOrNull(constants_, key);
  if (constant == nullptr) {
    LOG(ERROR) << "No map for " << key.first << ":" << key.second;
    return;
  }
  image.texture = constant->texture();
  step->images.push_back(image);
}

// Whether the name means a buffer or a texture is decided by where it is found, not by the action.
// Buffers are searched first, so one wins over a texture of the same name.
void DescribedNetwork::BindIntermediate(const Json::Value& mapping,
                                        InferenceProgram::Image image,
                                        InferenceProgram* step) const {
  const std::string name = TextOf(Member(mapping, "texbuf_id"));
  if (name.empty()) {
    LOG(ERROR) << "action " << TextOf(Member(mapping, "action"))
               << " missing texbuf_id!";
    return;
  }
  if (const common::gl::ShaderStorageBuffer* const buffer = FindBuffer(name)) {
    // Needs the binding alone; access and format matter for images.
    step->buffers.push_back({image.binding, buffer->buffer()});
    return;
  }
  const common::gl::Texture2D* const texture = FindTexture(name);
  if (texture == nullptr) {
    LOG(ERROR) << "cannot find buffer/texture id " << name;
    return;
  }
  // Without a format, the one set by Bind stays.
  const std::string format = TextOf(Member(mapping, "format"));
  if (format == "GL_RGBA8") {
    image.format = GL_RGBA8;
  } else if (!format.empty()) {
    LOG(ERROR) << "Unsupported format:" << format;
  }
  image.texture = texture->texture();
  step->images.push_back(image);
}

// Covers programs that were compiled as well as those loaded from binaries. The keys hold the
// names of header and body but not their texts, so the binaries belong to one state of the
// embedded files.
DescribedNetwork::Binaries DescribedNetwork::GetBinaries() const {
  Binaries binaries;
  for (const auto& [key, program] : programs_) {
    binaries[key] = program.GetBinary();
  }
  return binaries;
}

// Keeps the order of the description, so a step can read what earlier ones wrote.
void DescribedNetwork::Run() {
  for (InferenceProgram& step : steps_) step.Run();
}

// Finds textures from the description's own list, but not constants, which are stored under other
// keys. Null if the name is unknown.
const common::gl::Texture2D* DescribedNetwork::FindTexture(
    const std::string& name) const {
  return FindOrNull(textures_, name);
}

const common::gl::ShaderStorageBuffer* DescribedNetwork::FindBuffer(
    const std::string& name) const {
  return FindOrNull(buffers_, name);
}

}  // namespace lib_face
}  // namespace wireless_android_camera
