/*
 * Keeps buffers and textures in two separate maps, so that a buffer and a texture may have the
 * same number. The public methods only choose the map and the word for the message; the two
 * templates do the work for both kinds.
 */
#include "research/ombrin/flow/opengl31/gl_object_table.h"

#include <utility>

#include "absl/strings/str_cat.h"

namespace research::ombrin::flow::opengl {
namespace {

template <typename T>
util::Status Register(uint32_t id, T object, const char* kind,
                      std::unordered_map<uint32_t, T>* objects) {
  // If the id is taken, try_emplace does not move from `object`, so the refused one ends with this
  // parameter.
  if (objects->try_emplace(id, std::move(object)).second) {
    return util::OkStatus();
  }
  return util::AlreadyExistsError(
      absl::StrCat(kind, " with the same id is already registered: ", id));
}

template <typename T>
const T* Lookup(uint32_t id, const std::unordered_map<uint32_t, T>& objects) {
  const auto found = objects.find(id);
  // An unordered_map does not move its elements when it grows, so the pointer outlasts later
  // registrations.
  return found != objects.end() ? &found->second : nullptr;
}

}  // namespace

util::Status GlObjectTable::RegisterBuffer(uint32_t id, GlBuffer buffer) {
  return Register(id, std::move(buffer), "Buffer", &buffers_);
}

util::Status GlObjectTable::RegisterTexture(uint32_t id, GlTexture texture) {
  return Register(id, std::move(texture), "Texture", &textures_);
}

const GlBuffer* GlObjectTable::LookupBuffer(uint32_t id) const {
  return Lookup(id, buffers_);
}

const GlTexture* GlObjectTable::LookupTexture(uint32_t id) const {
  return Lookup(id, textures_);
}

}  // namespace research::ombrin::flow::opengl
