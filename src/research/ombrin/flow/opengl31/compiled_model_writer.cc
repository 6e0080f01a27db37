/*
 * Writes a compiled model as a FlatBuffer. AddShader and AddProgram put their contents into
 * builder_ at once and keep only offsets; Finalize ties these together in the root record.
 * Parameters, object sizes and object contents are variants, each written by a visitor with one
 * overload per alternative. FlatBuffers can't build one table inside another, so the parts of a
 * record are finished before the record itself.
 */
#include "research/ombrin/flow/opengl31/compiled_model_writer.h"

#include <variant>

#include "research/ombrin/flow/opengl31/compiled_model_cache_generated.h"

namespace research::ombrin::flow::opengl {
namespace {

using flatbuffers::FlatBufferBuilder;
using flatbuffers::Offset;

// The format's codes are not those of the compiler.
cache::DataType ToRecord(DataType type) {
  switch (type) {
    case DataType::kFloat32:
      return cache::DataType::FLOAT32;
    case DataType::kFloat16:
      return cache::DataType::FLOAT16;
    // Other types don't fail but are stored as UNKNOWN, so the reader can't tell them apart.
    default:
      return cache::DataType::UNKNOWN;
  }
}

cache::ObjectType ToRecord(ObjectType type) {
  switch (type) {
    case ObjectType::kBuffer:
      return cache::ObjectType::BUFFER;
    case ObjectType::kTexture:
      return cache::ObjectType::TEXTURE;
    default:
      return cache::ObjectType::UNKNOWN;
  }
}

Offset<cache::Uint3Record> Write(const uint3& value,
                                 FlatBufferBuilder* builder) {
  return cache::CreateUint3Record(*builder, value.x, value.y, value.z);
}

// Writes the value of a Variable. Each overload spreads its components into a flat list, whose
// length later tells the reader the type: an int4 becomes four values, an int32_t one.
struct ParameterWriter {
  using Record = Offset<cache::ParameterRecord>;

  Record operator()(int32_t value) const {
    return WriteInts(cache::ParameterType::INT32, {value});
  }
  Record operator()(const int2& value) const {
    return WriteInts(cache::ParameterType::INT32, {value.x, value.y});
  }
  Record operator()(const int4& value) const {
    return WriteInts(cache::ParameterType::INT32,
                     {value.x, value.y, value.z, value.w});
  }
  Record operator()(uint32_t value) const { return WriteUints({value}); }
  Record operator()(const uint4& value) const {
    return WriteUints({value.x, value.y, value.z, value.w});
  }
  Record operator()(float value) const { return WriteFloats({value}); }
  Record operator()(const float2& value) const {
    return WriteFloats({value.x, value.y});
  }
  Record operator()(const float4& value) const {
    return WriteFloats({value.x, value.y, value.z, value.w});
  }
  // The pairs {1, 2} and {3, 4} become 1, 2, 3, 4. INT32_2 marks the list, since a single pair
  // would otherwise look like an int2.
  Record operator()(const std::vector<int2>& pairs) const {
    std::vector<int32_t> values;
    for (const int2& pair : pairs) {
      values.insert(values.end(), {pair.x, pair.y});
    }
    return WriteInts(cache::ParameterType::INT32_2, values);
  }

  Record WriteInts(cache::ParameterType type,
                   const std::vector<int32_t>& values) const {
    // The values are an argument and so are complete before the parameter's table begins. The
    // Direct functions copy the name and the list into the builder, which lets the caller's
    // temporaries go.
    return cache::CreateParameterRecordDirect(
        *builder, name.c_str(), type, cache::ParameterData::Int32Values,
        cache::CreateInt32ValuesDirect(*builder, &values).Union());
  }
  Record WriteUints(const std::vector<uint32_t>& values) const {
    return cache::CreateParameterRecordDirect(
        *builder, name.c_str(), cache::ParameterType::UINT32,
        cache::ParameterData::Uint32Values,
        cache::CreateUint32ValuesDirect(*builder, &values).Union());
  }
  Record WriteFloats(const std::vector<float>& values) const {
    return cache::CreateParameterRecordDirect(
        *builder, name.c_str(), cache::ParameterType::FLOAT32,
        cache::ParameterData::FloatValues,
        cache::CreateFloatValuesDirect(*builder, &values).Union());
  }

  // Only a reference: the writer must not outlive the Variable it was made for.
  const std::string& name;
  FlatBufferBuilder* const builder;
};

// A member of a union: what it is, and where.
template <typename Type>
struct UnionMember {
  Type type;
  Offset<void> offset;
};

// Keeps the number of dimensions: a size of one, two or three numbers gets a record type of its
// own.
struct SizeWriter {
  using Member = UnionMember<cache::ObjectSize>;

  Member operator()(uint32_t size) const {
    return {cache::ObjectSize::Uint1Record,
            cache::CreateUint1Record(*builder, size).Union()};
  }
  Member operator()(const uint2& size) const {
    return {cache::ObjectSize::Uint2Record,
            cache::CreateUint2Record(*builder, size.x, size.y).Union()};
  }
  Member operator()(const uint3& size) const {
    return {cache::ObjectSize::Uint3Record, Write(size, builder).Union()};
  }

  FlatBufferBuilder* const builder;
};

// Tells contents from references by the variant's alternative: data is copied into the file, while
// a reference leaves only its id.
struct ContentsWriter {
  using Member = UnionMember<cache::ObjectContents>;

  Member operator()(const Object::Data& data) const {
    return {cache::ObjectContents::ObjectDataRecord,
            cache::CreateObjectDataRecordDirect(*builder, &data).Union()};
  }
  Member operator()(Object::Reference id) const {
    return {cache::ObjectContents::ObjectRefRecord,
            cache::CreateObjectRefRecord(*builder, id).Union()};
  }

  FlatBufferBuilder* const builder;
};

Offset<cache::ObjectRecord> Write(const Object& object,
                                  FlatBufferBuilder* builder) {
  // Both are written before the object's record begins, as they are tables of their own.
  const auto size = std::visit(SizeWriter{builder}, object.size);
  const auto contents = std::visit(ContentsWriter{builder}, object.object);
  // The access is cast, unlike the two types behind it, so its numbers must be the same in both
  // enums.
  return cache::CreateObjectRecord(
      *builder, static_cast<cache::Access>(object.access), object.binding,
      ToRecord(object.data_type), ToRecord(object.object_type), size.type,
      size.offset, contents.type, contents.offset);
}

}  // namespace

// The calls number the shaders from 0. AddProgram expects that number as shader_index and doesn't
// check it.
void CompiledModelWriter::AddShader(const std::string& source) {
  shaders_.push_back(builder_.CreateString(source));
}

void CompiledModelWriter::AddProgram(const std::vector<Variable>& parameters,
                                     const std::vector<Object>& objects,
                                     const uint3& workgroup_size,
                                     const uint3& num_workgroups,
                                     uint32_t shader_index) {
  // Offsets are gathered first, because a FlatBuffers vector is written in one go when its
  // elements are complete.
  std::vector<Offset<cache::ParameterRecord>> parameter_records;
  for (const Variable& parameter : parameters) {
    parameter_records.push_back(std::visit(
        ParameterWriter{parameter.name, &builder_}, parameter.value));
  }
  std::vector<Offset<cache::ObjectRecord>> object_records;
  for (const Object& object : objects) {
    object_records.push_back(Write(object, &builder_));
  }
  // Mind the order of the arguments: objects come before parameters and num_workgroups before
  // workgroup_size. The last two have the same type, so the compiler wouldn't notice if they were
  // swapped.
  programs_.push_back(cache::CreateProgramRecordDirect(
      builder_, &object_records, &parameter_records,
      Write(num_workgroups, &builder_), Write(workgroup_size, &builder_),
      shader_index));
}

// To be called last and once, as it closes the buffer. The span points into builder_ and is valid
// only as long as this writer lives.
absl::Span<const uint8_t> CompiledModelWriter::Finalize() {
  cache::FinishCompiledModelRecordBuffer(
      builder_,
      cache::CreateCompiledModelRecordDirect(builder_, &shaders_, &programs_));
  return absl::MakeConstSpan(builder_.GetBufferPointer(), builder_.GetSize());
}

}  // namespace research::ombrin::flow::opengl
