/*
 * Holds linked programs with the buffers and textures they use, and runs them in the order they
 * were added. AddProgram creates constants at once and binds references to external buffers;
 * references to other ids wait in refs_. Prepare creates the buffers for those, after which
 * Execute can bind and dispatch. So all programs are added first, then Prepare runs once, then
 * Execute as often as needed. Programs hold plain pointers to their buffers and textures, which
 * the runtime or the external table must keep alive.
 */
#include "research/ombrin/flow/opengl31/runtime.h"

#include <utility>
#include <variant>

#include "absl/strings/str_cat.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// An element has four components: extents of 2, 3 and 1 with 4-byte data give 4 * 4 * 6 = 96
// bytes.
size_t SizeInBytes(const Object& object) {
  const uint3 extents = ExtentsOf(object.size);
  return SizeOf(object.data_type) * 4 * extents.x * extents.y * extents.z;
}

// A larger buffer is fine, which lets references of different sizes share one.
util::Status CheckSize(const GlBuffer& buffer, const BufferRef& ref) {
  if (buffer.bytes_size() >= ref.size_in_bytes) return util::OkStatus();
  return util::FailedPreconditionError(
      absl::StrCat("Buffer ", ref.id, " size in bytes ", buffer.bytes_size(),
                   " < requested size_in_bytes ", ref.size_in_bytes));
}

}  // namespace

// Both pointers are kept and used by later calls, so what they point to must outlive the runtime.
Runtime::Runtime(const RuntimeOptions& options, CommandQueue* command_queue,
                 const GlObjectTable* external_objects)
    : options_(options),
      command_queue_(command_queue),
      external_objects_(external_objects) {
  if (options_.pack_read_only_buffers) shared_buffer_.emplace();
}

util::Status Runtime::AddProgram(const GlShader& shader,
                                 const std::vector<Variable>& parameters,
                                 const std::vector<Object>& objects,
                                 const uint3& num_workgroups) {
  RETURN_IF_ERROR(CheckWorkgroups(num_workgroups));
  GlProgram program;
  RETURN_IF_ERROR(GlProgram::Link(shader, &program));
  for (const Variable& parameter : parameters) {
    RETURN_IF_ERROR(program.SetUniform(parameter));
  }
  programs_.push_back({std::move(program), num_workgroups, {}, {}});
  // refs_ runs parallel to programs_: refs_[i] belongs to programs_[i]. Both entries must exist
  // before the loop, as the methods it calls add to the last one.
  refs_.emplace_back();
  for (const Object& object : objects) {
    const auto* const data = std::get_if<Object::Data>(&object.object);
    RETURN_IF_ERROR(
        data != nullptr
            ? AddConstant(object, *data)
            : AddReference(object, std::get<Object::Reference>(object.object)));
  }
  return util::OkStatus();
}

util::Status Runtime::AddConstant(const Object& object,
                                  const Object::Data& data) {
  if (data.empty()) return util::InvalidArgumentError("ObjectData is empty");
  switch (object.object_type) {
    case ObjectType::kBuffer:
      return AddConstantBuffer(object, data);
    case ObjectType::kTexture:
      return AddConstantTexture(object, data);
    default:
      return util::InvalidArgumentError("Unknown object type");
  }
}

util::Status Runtime::AddConstantBuffer(const Object& object,
                                        const Object::Data& data) {
  GlBuffer buffer;
  // With packing, the data joins the shared buffer, and Prepare uploads it later in one go. Only
  // separate buffers have their size checked against the element type.
  if (shared_buffer_.has_value()) {
    buffer = shared_buffer_->Append(data);
  } else {
    const size_t element_size = SizeOf(object.data_type);
    if (element_size == 0 || data.size() % element_size != 0) {
      return util::InvalidArgumentError("Buffer size is not aligned");
    }
    RETURN_IF_ERROR(CreateConstantStorageBuffer(data, &buffer));
  }
  const_buffers_.push_back(std::move(buffer));
  // The program points into const_buffers_, so that container must not move its elements when it
  // grows.
  programs_.back().buffers.push_back({object.binding, &const_buffers_.back()});
  return util::OkStatus();
}

util::Status Runtime::AddConstantTexture(const Object& object,
                                         const Object::Data& data) {
  // Execute binds textures as read-only images, so no other access can be granted.
  if (object.access != AccessType::kRead) {
    return util::InvalidArgumentError("Read-write textures are not supported");
  }
  GlTexture texture;
  RETURN_IF_ERROR(
      CreateConstantTexture(object.size, object.data_type, data, &texture));
  const_textures_.push_back(std::move(texture));
  programs_.back().textures.push_back(
      {object.binding, &const_textures_.back()});
  return util::OkStatus();
}

util::Status Runtime::AddReference(const Object& object, Object::Reference id) {
  if (object.object_type == ObjectType::kTexture) {
    return util::UnimplementedError("Texture references are not supported");
  }
  if (object.object_type != ObjectType::kBuffer) {
    return util::InvalidArgumentError("Unknown object type");
  }
  const BufferRef ref = {object.binding, id, SizeInBytes(object)};
  // The table is asked now and not again, so external buffers must be registered before the
  // program is added. Any other id is taken for an internal buffer.
  const GlBuffer* const buffer = external_objects_->LookupBuffer(id);
  if (buffer == nullptr) {
    refs_.back().push_back(ref);
    return util::OkStatus();
  }
  programs_.back().buffers.push_back({ref.binding, buffer});
  return CheckSize(*buffer, ref);
}

util::Status Runtime::Prepare() {
  if (shared_buffer_.has_value() && !shared_buffer_->IsEmpty()) {
    // The uploaded buffer is stored with the constants, so it lives on when shared_buffer_ is
    // reset below.
    const_buffers_.emplace_back();
    RETURN_IF_ERROR(shared_buffer_->Upload(&const_buffers_.back()));
  }
  shared_buffer_.reset();

  if (options_.reuse_internal_buffers) {
    // Gets refs_ to change: the buffers are registered under their index in sizes, and
    // BindInternalBuffer looks them up by the id in each reference.
    const std::vector<size_t> sizes = ShareBuffers(&refs_);
    for (size_t i = 0; i < sizes.size(); ++i) {
      RETURN_IF_ERROR(AddInternalBuffer(i, sizes[i]));
    }
  }
  for (size_t i = 0; i < programs_.size(); ++i) {
    for (const BufferRef& ref : refs_[i]) {
      RETURN_IF_ERROR(BindInternalBuffer(ref, &programs_[i]));
    }
  }
  // From here on refs_ no longer matches programs_, so neither AddProgram nor Prepare may follow.
  refs_.clear();
  return util::OkStatus();
}

util::Status Runtime::AddInternalBuffer(uint32_t id, size_t size_in_bytes) {
  GlBuffer buffer;
  // The size is passed in floats, so 96 bytes become 24. SizeInBytes gives multiples of four,
  // which divide evenly.
  RETURN_IF_ERROR(CreateStorageBuffer(size_in_bytes / sizeof(float), &buffer));
  return internal_buffers_.RegisterBuffer(id, std::move(buffer));
}

util::Status Runtime::BindInternalBuffer(const BufferRef& ref,
                                         Program* program) {
  // Without sharing, the first reference to an id creates the buffer in the size it needs. A later
  // one that needs more fails in CheckSize.
  if (internal_buffers_.LookupBuffer(ref.id) == nullptr) {
    RETURN_IF_ERROR(AddInternalBuffer(ref.id, ref.size_in_bytes));
  }
  const GlBuffer* const buffer = internal_buffers_.LookupBuffer(ref.id);
  program->buffers.push_back({ref.binding, buffer});
  return CheckSize(*buffer, ref);
}

// Calls progress after each dispatch, with 0.25, 0.5, 0.75 and 1 for four programs. It must hold a
// function, as an empty std::function throws when called.
util::Status Runtime::Execute(const std::function<void(float)>& progress) {
  float finished = 0;
  for (const Program& program : programs_) {
    for (const auto& buffer : program.buffers) {
      RETURN_IF_ERROR(buffer.object->BindRange(buffer.binding));
    }
    for (const auto& texture : program.textures) {
      RETURN_IF_ERROR(texture.object->BindReadOnlyImage(texture.binding));
    }
    RETURN_IF_ERROR(
        command_queue_->Dispatch(program.program, program.num_workgroups));
    progress(++finished / programs_.size());
  }
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
