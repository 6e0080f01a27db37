#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_READER_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_READER_H_

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "absl/types/span.h"
#include "research/ombrin/flow/opengl31/shader_code.h"

// Reads what CompiledModelWriter writes, for tests.
namespace research::ombrin::flow::opengl {

struct StoredProgram {
  std::vector<Variable> parameters;
  std::vector<Object> objects;
  uint3 workgroup_size;
  uint3 num_workgroups;
  uint32_t shader_index;
};

struct StoredModel {
  std::vector<std::string> shaders;
  std::vector<StoredProgram> programs;
};

// Nothing if the bytes are no compiled model.
std::optional<StoredModel> ReadCompiledModel(absl::Span<const uint8_t> bytes);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_READER_H_
