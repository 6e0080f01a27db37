#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GL_OBJECT_TABLE_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GL_OBJECT_TABLE_H_

#include <cstdint>
#include <unordered_map>

#include "research/ombrin/flow/opengl31/gl_buffer.h"
#include "research/ombrin/flow/opengl31/gl_texture.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Owns buffers and textures, which have a number each: for tensors of the
// graph, the ValueId. They stay at their place until the table ends.
class GlObjectTable {
 public:
  // ALREADY_EXISTS if the number is taken; the first object stays.
  util::Status RegisterBuffer(uint32_t id, GlBuffer buffer);
  util::Status RegisterTexture(uint32_t id, GlTexture texture);

  // Null if there is none.
  const GlBuffer* LookupBuffer(uint32_t id) const;
  const GlTexture* LookupTexture(uint32_t id) const;

 private:
  std::unordered_map<uint32_t, GlBuffer> buffers_;
  std::unordered_map<uint32_t, GlTexture> textures_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GL_OBJECT_TABLE_H_
