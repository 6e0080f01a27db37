#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_OBJECT_ACCESSOR_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_OBJECT_ACCESSOR_H_

#include <cstdint>
#include <string>
#include <vector>

#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "research/ombrin/flow/opengl31/inline_rewrite.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Turns references to elements of buffers and textures into GLSL, whatever the
// type of the object:
//
//   $weights[i, j, gid.z]$                  reads
//   $output_data_0[linear_index] = value$   writes
//
// An element has as many indices as its object has extents. Those of a buffer
// can also be counted through, with one index.
class ObjectAccessor : public InlineRewrite {
 public:
  // Constants of unknown type become textures if these are preferred and the
  // GPU allows their size. All else becomes buffers.
  ObjectAccessor(const GpuInfo& gpu_info, ObjectType preferred_type);

  // Gives the object the next binding point.
  util::Status AddObject(const std::string& name, Object object);

  RewriteStatus Rewrite(const std::string& reference,
                        std::string* output) const override;

  // What the program must bind, and how the shader declares it.
  std::vector<Object> GetObjects() const;
  std::string GetObjectDeclarations() const;
  // Conversions that the references use.
  std::string GetFunctionsDeclarations() const;

 private:
  struct NamedObject {
    std::string name;
    Object object;
  };

  ObjectType TypeFor(const Object& object) const;
  const NamedObject* Find(const std::string& name) const;

  const bool has_mali_compiler_;
  const uint32_t max_texture_size_;
  const uint32_t max_3d_texture_size_;
  const ObjectType preferred_type_;
  std::vector<NamedObject> objects_;  // By binding point.
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_OBJECT_ACCESSOR_H_
