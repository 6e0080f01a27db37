#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_SHADER_CODE_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_SHADER_CODE_H_

#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "util/task/status.h"

// What the stages of the compiler hand on: a NodeShader writes GeneratedCode
// for one node of the graph, and the compiler completes it to a ShaderCode that
// the runtime can bind and dispatch.
namespace research::ombrin::flow::opengl {

// Vectors as shaders know them.
struct int2 {
  int32_t x = 0, y = 0;
};
struct int4 {
  int32_t x = 0, y = 0, z = 0, w = 0;
};
struct uint2 {
  uint32_t x = 0, y = 0;
};
struct uint3 {
  uint32_t x = 0, y = 0, z = 0;
};
struct uint4 {
  uint32_t x = 0, y = 0, z = 0, w = 0;
};
struct float2 {
  float x = 0, y = 0;
};
struct float4 {
  float x = 0, y = 0, z = 0, w = 0;
};

inline bool operator==(const uint3& a, const uint3& b) {
  return a.x == b.x && a.y == b.y && a.z == b.z;
}
inline bool operator!=(const uint3& a, const uint3& b) { return !(a == b); }

enum class DataType : uint32_t {
  kUnknown = 0,
  kFloat16 = 1,
  kFloat32 = 2,
  kFloat64 = 3,
  kUint8 = 4,
  kInt8 = 5,
  kUint16 = 6,
  kInt16 = 7,
  kUint32 = 8,
  kInt32 = 9,
  kUint64 = 10,
  kInt64 = 11,
};

// In bytes; 0 if unknown.
size_t SizeOf(DataType type);

enum class ObjectType : int32_t { kUnknown = 0, kTexture = 1, kBuffer = 2 };

enum class AccessType : int32_t { kRead = 0, kWrite = 1, kReadWrite = 2 };

struct CompilationOptions {
  // Constants and intermediate tensors are stored as 16-bit floats.
  bool allow_precision_loss = false;
  // Element-wise nodes become part of the shader in front of them.
  bool fuse_operations = false;
  // Parameters are written into the shader instead of set as uniforms.
  bool inline_parameters = false;
  bool reserved = false;  // Callers set it; the compiler does not read it.
  // With kTexture, constants become textures where they fit.
  ObjectType preferred_obj_type = ObjectType::kUnknown;
};

// A uniform parameter. The list is an array of pairs.
struct Variable {
  using Value = std::variant<int32_t, int2, int4, uint32_t, uint4, float,
                             float2, float4, std::vector<int2>>;

  std::string name;
  Value value;
};

// A buffer or texture that a shader binds.
struct Object {
  // Counts elements of four components.
  using Size = std::variant<uint32_t, uint2, uint3>;
  using Data = std::vector<uint8_t>;
  using Reference = uint32_t;  // For tensors of the graph, the ValueId.

  AccessType access = AccessType::kRead;
  DataType data_type = DataType::kUnknown;
  ObjectType object_type = ObjectType::kUnknown;
  uint32_t binding = 0;
  Size size;
  std::variant<Data, Reference> object;
};

// Extents that the size lacks are 1.
uint3 ExtentsOf(const Object::Size& size);

// Who moves a node's tensors between memory and the variables value_0, value_1
// ... of its code.
enum class IOStructure : int32_t {
  kOnlyDefinitions = 0,  // The node's own code.
  kAuto = 1,             // The code that the compiler puts around it.
};

struct GeneratedCode {
  std::vector<Variable> parameters;
  std::vector<std::pair<std::string, Object>> objects;  // By name.
  uint3 workload;   // All zero: as many as the output has pixels and slices.
  uint3 workgroup;  // All zero: a WorkgroupCalculator chooses.
  // GLSL that names parameters and objects between "$" signs.
  std::string source_code;
  IOStructure input = IOStructure::kOnlyDefinitions;
  IOStructure output = IOStructure::kOnlyDefinitions;
};

// Takes the place of a node's attributes while the compiler works on it.
struct CompiledNodeAttributes {
  std::vector<Object> inputs;
  std::vector<Object> outputs;
  GeneratedCode code;
  std::vector<NodeId> node_indices;  // Whose code this is, in order.
};

// A complete shader but for the lines that give its version and workgroup size.
struct ShaderCode {
  std::vector<Variable> parameters;
  std::vector<Object> objects;
  uint3 workload;
  uint3 workgroup;  // The recommended one, or all zero.
  std::string source_code;
  std::vector<NodeId> node_indices;  // At least one.
};

struct GenerationContext {
  const Model* graph;
  const GpuInfo* gpu_info;
  const Node* node;
  CompilationOptions options;
};

// Writes the code of one kind of node. Keeps no state.
class NodeShader {
 public:
  virtual ~NodeShader() = default;

  // Overwrites all of `code`. After a failure its content is undefined.
  virtual util::Status GenerateCode(const GenerationContext& context,
                                    GeneratedCode* code) const = 0;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_SHADER_CODE_H_
