/*
 * Turns the bytes of a serialized model back into the structs of shader_code.h. ReadCompiledModel
 * first verifies the buffer, then copies out the shaders and, through the Read overloads, each
 * program with its parameters and objects. The result holds copies, so the bytes may go
 * afterwards.
 */
#include "research/ombrin/flow/opengl31/compiled_model_reader.h"

#include "research/ombrin/flow/opengl31/compiled_model_cache_generated.h"

namespace research::ombrin::flow::opengl {
namespace {

uint3 Read(const cache::Uint3Record& record) {
  return {record.x(), record.y(), record.z()};
}

// The record has no field for the exact C++ type: the kind of list and the number of its values
// tell it. Two floats make a float2, one makes a float. Each data_as call gives null if the union
// holds something else, so the kinds are tried in turn.
Variable::Value ReadValue(const cache::ParameterRecord& record) {
  if (const auto* const floats = record.data_as_FloatValues()) {
    const auto& v = *floats->data();
    if (v.size() == 1) return v[0];
    if (v.size() == 2) return float2{v[0], v[1]};
    // The writer stores one, two or four floats, so here it is four.
    return float4{v[0], v[1], v[2], v[3]};
  }
  if (const auto* const uints = record.data_as_Uint32Values()) {
    const auto& v = *uints->data();
    if (v.size() == 1) return v[0];
    return uint4{v[0], v[1], v[2], v[3]};
  }
  const auto& v = *record.data_as_Int32Values()->data();
  // Needs the type, as the count can't tell: {1, 2} may be an int2 or a list of one pair. The
  // values 1, 2, 3, 4 become {1, 2} and {3, 4}.
  if (record.type() == cache::ParameterType::INT32_2) {
    std::vector<int2> pairs;
    for (uint32_t i = 0; i + 1 < v.size(); i += 2) {
      pairs.push_back({v[i], v[i + 1]});
    }
    return pairs;
  }
  if (v.size() == 1) return v[0];
  if (v.size() == 2) return int2{v[0], v[1]};
  return int4{v[0], v[1], v[2], v[3]};
}

Object::Size ReadSize(const cache::ObjectRecord& record) {
  if (const auto* const x = record.size_as_Uint1Record()) return x->x();
  if (const auto* const xy = record.size_as_Uint2Record()) {
    return uint2{xy->x(), xy->y()};
  }
  return Read(*record.size_as_Uint3Record());
}

Object Read(const cache::ObjectRecord& record) {
  // The format's codes index both tables, so their order must follow the enums of the schema.
  constexpr DataType kDataTypes[] = {DataType::kUnknown, DataType::kFloat32,
                                     DataType::kFloat16};
  constexpr ObjectType kObjectTypes[] = {
      ObjectType::kUnknown, ObjectType::kBuffer, ObjectType::kTexture};
  Object object;
  // Cast without a table, just as the writer stores it.
  object.access = static_cast<AccessType>(record.access());
  object.data_type = kDataTypes[static_cast<int>(record.data_type())];
  object.object_type = kObjectTypes[static_cast<int>(record.type())];
  object.binding = record.binding();
  object.size = ReadSize(record);
  // An object either refers to a buffer or texture by id or carries its bytes itself.
  if (const auto* const reference = record.object_as_ObjectRefRecord()) {
    object.object = reference->id();
  } else {
    const auto& data = *record.object_as_ObjectDataRecord()->data();
    object.object = Object::Data(data.begin(), data.end());
  }
  return object;
}

StoredProgram Read(const cache::ProgramRecord& record) {
  StoredProgram program;
  for (const cache::ParameterRecord* parameter : *record.parameters()) {
    program.parameters.push_back(
        {parameter->name()->str(), ReadValue(*parameter)});
  }
  for (const cache::ObjectRecord* object : *record.objects()) {
    program.objects.push_back(Read(*object));
  }
  program.workgroup_size = Read(*record.workgroup_size());
  program.num_workgroups = Read(*record.num_workgroups());
  program.shader_index = record.shader_index();
  return program;
}

}  // namespace

std::optional<StoredModel> ReadCompiledModel(absl::Span<const uint8_t> bytes) {
  // Must precede the first access: the getters follow offsets in the buffer without checking them.
  flatbuffers::Verifier verifier(bytes.data(), bytes.size());
  if (!cache::VerifyCompiledModelRecordBuffer(verifier)) return std::nullopt;
  const auto* const record = cache::GetCompiledModelRecord(bytes.data());
  StoredModel model;
  for (const flatbuffers::String* shader : *record->shaders()) {
    model.shaders.push_back(shader->str());
  }
  for (const cache::ProgramRecord* program : *record->programs()) {
    model.programs.push_back(Read(*program));
  }
  return model;
}

}  // namespace research::ombrin::flow::opengl
