/*
 * Gives the generators the shapes around a node and packs their constants for the GPU. The shape
 * functions stop the program if a node has no inputs or outputs, so callers may use the first
 * shape without asking.
 */
#include "research/ombrin/flow/opengl31/node_shader_util.h"

#include <algorithm>
#include <utility>

#include "base/check.h"

namespace research::ombrin::flow::opengl {

std::vector<BHWC> InputShapes(const GenerationContext& context) {
  std::vector<BHWC> shapes;
  for (const Value* input : context.graph->NodeInputs(context.node->id)) {
    shapes.push_back(input->tensor.shape);
  }
  CHECK(!shapes.empty()) << context.node->operation.type;
  return shapes;
}

BHWC OutputShape(const GenerationContext& context) {
  const std::vector<Value*> outputs =
      context.graph->NodeOutputs(context.node->id);
  CHECK(!outputs.empty()) << context.node->operation.type;
  return outputs[0]->tensor.shape;
}

// The dimension is a pointer to a member, such as &BHWC::w. An empty list gives true, as the first
// shape is then never read.
bool HaveEqualSize(const std::vector<BHWC>& shapes, int32_t BHWC::*dimension) {
  return std::all_of(shapes.begin(), shapes.end(), [&](const BHWC& shape) {
    return shape.*dimension == shapes[0].*dimension;
  });
}

void SetElementwiseCode(std::string source, GeneratedCode* code) {
  code->source_code = std::move(source);
  code->input = IOStructure::kAuto;
  code->output = IOStructure::kAuto;
}

Object MakeReadonlyObject(const std::vector<float>& data) {
  return MakeReadonlyObject(static_cast<uint32_t>((data.size() + 3) / 4), data);
}

Object MakeReadonlyObject(const Object::Size& size,
                          const std::vector<float>& data) {
  Object object;
  object.access = AccessType::kRead;
  object.data_type = DataType::kFloat32;
  object.size = size;
  // Rounds up to whole elements of four and starts with zeros: 5 floats take 8 places, or 32
  // bytes, and the last 12 bytes stay zero.
  Object::Data bytes((data.size() + 3) / 4 * 4 * sizeof(float));
  std::copy_n(reinterpret_cast<const uint8_t*>(data.data()),
              data.size() * sizeof(float), bytes.begin());
  object.object = std::move(bytes);
  return object;
}

}  // namespace research::ombrin::flow::opengl
