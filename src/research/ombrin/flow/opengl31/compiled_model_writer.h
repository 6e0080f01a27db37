#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_WRITER_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_WRITER_H_

#include <cstdint>
#include <string>
#include <vector>

#include "absl/types/span.h"
#include "flatbuffers/flatbuffers.h"
#include "research/ombrin/flow/opengl31/shader_code.h"

namespace research::ombrin::flow::opengl {

namespace cache {
struct ProgramRecord;
}

// Writes a compiled model into one buffer, from which a later run can rebuild
// it without the compiler:
//
//   CompiledModelWriter writer;
//   writer.AddShader(source);  // Number 0.
//   writer.AddProgram(parameters, objects, workgroup_size, num_workgroups, 0);
//   const absl::Span<const uint8_t> bytes = writer.Finalize();
//
// See compiled_model_cache.fbs for the format.
class CompiledModelWriter {
 public:
  // Without the lines that give version and workgroup size. Shaders are
  // numbered from 0.
  void AddShader(const std::string& source);

  // In the order in which the programs run.
  void AddProgram(const std::vector<Variable>& parameters,
                  const std::vector<Object>& objects,
                  const uint3& workgroup_size, const uint3& num_workgroups,
                  uint32_t shader_index);

  // Once, at the end. The bytes belong to the writer.
  absl::Span<const uint8_t> Finalize();

 private:
  flatbuffers::FlatBufferBuilder builder_;
  std::vector<flatbuffers::Offset<flatbuffers::String>> shaders_;
  std::vector<flatbuffers::Offset<cache::ProgramRecord>> programs_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_WRITER_H_
