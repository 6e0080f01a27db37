/*
 * Turns the nodes of a graph into shaders and, with a GPU, into the programs of a model.
 * ShaderGenerator works on its own copy of the graph: it replaces the attributes of each node by
 * generated code, fuses nodes if asked to, and then gives the code that is left its input and
 * output objects. Each finished shader goes to a callback, which in Compile picks a workgroup size
 * and adds a program. The first error, from a node or from the callback, ends the run and is
 * returned.
 */
#include "research/ombrin/flow/opengl31/compiler.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <utility>
#include <variant>
#include <vector>

#include "base/half_float.h"
#include "research/ombrin/flow/graph_transformer.h"
#include "research/ombrin/flow/opengl31/fuse_auto_output_with_inline.h"
#include "research/ombrin/flow/opengl31/shader_codegen.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// Expects a multiple of 4 bytes and returns half as many: 12 bytes hold three floats and become 6.
// The values are copied with memcpy since the data are plain bytes, which cannot be read as floats
// directly.
Object::Data ConvertToFloat16(const Object::Data& floats) {
  Object::Data halves(floats.size() / 2);
  for (size_t i = 0; i < floats.size() / sizeof(float); ++i) {
    float value;
    std::memcpy(&value, &floats[i * sizeof(value)], sizeof(value));
    const uint16_t half = FloatToHalf(value);
    std::memcpy(&halves[i * sizeof(half)], &half, sizeof(half));
  }
  return halves;
}

// Leaves alone what does not hold 32-bit floats.
void MaybeConvertToFloat16(Object* object) {
  if (object->data_type != DataType::kFloat32) return;
  if (auto* const data = std::get_if<Object::Data>(&object->object)) {
    // Returns before the type is changed too, so that type and bytes still belong together.
    if (data->size() % sizeof(float) != 0) return;
    *data = ConvertToFloat16(*data);
  }
  // A reference has no bytes to convert. For it, only the declared type changes.
  object->data_type = DataType::kFloat16;
}

// One invocation for each pixel of each slice of four channels. A shape of height 3, width 5 and 6
// channels gives {5, 3, 2}.
uint3 WorkloadFor(const BHWC& shape) {
  return {static_cast<uint32_t>(shape.w), static_cast<uint32_t>(shape.h),
          static_cast<uint32_t>(SliceCount(shape.c))};
}

// How many buffers and textures a shader can have; no limit if unknown.
size_t MaxObjects(const GpuInfo& gpu_info, ObjectType preferred_type) {
  // A shader that prefers textures may still bind buffers, so the smaller limit counts.
  const int32_t limit =
      preferred_type == ObjectType::kTexture
          ? std::min(gpu_info.max_ssbo_bindings, gpu_info.max_image_units)
          : gpu_info.max_ssbo_bindings;
  return limit > 0 ? limit : SIZE_MAX;
}

// Good for one call of Generate, which rewrites the graph and moves the code out of it. GpuInfo
// and NodeShader are held by reference and must outlive the generator.
class ShaderGenerator {
 public:
  ShaderGenerator(const CompilationOptions& options, const GpuInfo& gpu_info,
                  const NodeShader& node_shader, const Model& graph)
      : options_(options), gpu_info_(gpu_info), node_shader_(node_shader) {
    // The caller's graph is const, while the steps below replace attributes and may remove nodes.
    graph.CopyTo(&graph_);
  }

  util::Status Generate(
      const std::function<util::Status(ShaderCode)>& callback) {
    // Has to come first: GenerateCode overwrites the pooling attributes that this reads.
    FindPlaces();
    for (Node* node : graph_.Nodes()) RETURN_IF_ERROR(GenerateCode(node));
    if (options_.fuse_operations) RETURN_IF_ERROR(FuseNodes());
    for (Node* node : graph_.Nodes()) {
      auto& attr = node->operation.As<CompiledNodeAttributes>();
      // A node shader may succeed without writing any code. Such a node gets no shader, so the
      // callback may run less often than there are nodes.
      if (attr.code.source_code.empty()) continue;
      // Done after fusion, so that a tensor that was only passed between two fused nodes gets no
      // object.
      attr.inputs = ObjectsFor(graph_.NodeInputs(node->id), AccessType::kRead);
      attr.outputs =
          ObjectsFor(graph_.NodeOutputs(node->id), AccessType::kWrite);
      ShaderCode shader;
      RETURN_IF_ERROR(
          BuildShaderCode(options_, gpu_info_, std::move(attr), &shader));
      RETURN_IF_ERROR(callback(std::move(shader)));
    }
    return util::OkStatus();
  }

 private:
  // Half floats cannot tell the places in large windows apart: from 2048 on,
  // not every integer is one of them.
  void FindPlaces() {
    for (const Node* node : graph_.Nodes()) {
      if (node->operation.type != ToString(OperationType::kMaxPoolingIndices)) {
        continue;
      }
      const HW& window = node->operation.As<Pooling2DAttributes>().kernel;
      // A window of 32 x 64 has the places 0 to 2047, which half floats hold exactly, so 2048 is
      // still allowed. The product is taken in 64 bits so that large sides do not overflow.
      if (int64_t{window.h} * window.w <= 2048) continue;
      for (const Value* places : graph_.NodeOutputs(node->id)) {
        places_.insert(places->id);
      }
    }
  }

  // Puts it in the place of the node's attributes.
  util::Status GenerateCode(Node* node) {
    CompiledNodeAttributes attr;
    // Starts with the node itself. After fusion a shader can list several nodes, as in {0, 1}.
    attr.node_indices = {node->id};
    GeneratedCode& code = attr.code;
    RETURN_IF_ERROR(node_shader_.GenerateCode(
        {&graph_, &gpu_info_, node, options_}, &code));
    if (options_.allow_precision_loss) {
      // These are objects that the node shader made, such as weights. Inputs and outputs are
      // converted in ObjectsFor, where it is known which of them callers see.
      for (auto& object : code.objects) MaybeConvertToFloat16(&object.second);
    }
    // An empty workload means that the node shader left the choice to the compiler. The output's
    // shape decides, which works only if there is exactly one output.
    if (code.workload == uint3()) {
      const std::vector<Value*> outputs = graph_.NodeOutputs(node->id);
      if (outputs.size() != 1) {
        return util::FailedPreconditionError("Number of outputs != 1");
      }
      code.workload = WorkloadFor(outputs[0]->tensor.shape);
    }
    // From here on the operation holds CompiledNodeAttributes, which fusion and Generate rely on.
    // Its type stays as it was.
    node->operation.attributes = std::move(attr);
    return util::OkStatus();
  }

  // Changes graph_ in place. The limit keeps a fused shader from needing more objects than the GPU
  // can bind.
  util::Status FuseNodes() {
    FuseAutoOutputWithInline fuse(
        MaxObjects(gpu_info_, options_.preferred_obj_type));
    GraphTransformer transformer(&graph_, nullptr);
    return transformer.Apply("fuse_auto_with_inline", &fuse)
               ? util::OkStatus()
               : util::InternalError("Fusion has failed");
  }

  std::vector<Object> ObjectsFor(const std::vector<Value*>& values,
                                 AccessType access) const {
    std::vector<Object> objects;
    for (const Value* value : values) {
      Object object;
      object.access = access;
      object.data_type = DataType::kFloat32;
      // Counted in vectors of four: a shape of 1 x 3 x 5 x 6 takes two slices of 15 pixels, so 120
      // numbers or 30 vectors.
      object.size =
          static_cast<uint32_t>(Phwc4ElementCount(value->tensor.shape) / 4);
      object.object = value->id;
      // Callers give and take 32 bits.
      const bool is_internal =
          !graph_.IsInputValue(value->id) && !graph_.IsOutputValue(value->id);
      // Both the shader that writes a tensor and those that read it come through here. The choice
      // rests on the tensor alone, so they agree on its type.
      if (options_.allow_precision_loss && is_internal &&
          places_.count(value->id) == 0) {
        MaybeConvertToFloat16(&object);
      }
      objects.push_back(std::move(object));
    }
    return objects;
  }

  const CompilationOptions options_;
  const GpuInfo& gpu_info_;
  const NodeShader& node_shader_;
  Model graph_;
  std::set<ValueId> places_;  // Tensors of places in large pooling windows.
};

}  // namespace

util::Status Compile(const CompilationOptions& options, const Model& graph,
                     const NodeShader& node_shader,
                     const WorkgroupCalculator& workgroup_calculator,
                     const std::function<void(float)>& progress,
                     std::unique_ptr<CompiledModel>* compiled_model) {
  GpuInfo gpu_info;
  RETURN_IF_ERROR(ReadGpuInfo(&gpu_info));
  // Built apart from the caller's model and handed over only after the last shader, so an error on
  // the way leaves the old model in place.
  auto model = std::make_unique<CompiledModel>();
  const float node_count = graph.Nodes().size();
  float compiled = 0;
  RETURN_IF_ERROR(GenerateShaders(
      options, gpu_info, graph, node_shader, [&](ShaderCode code) {
        // The count is of nodes before fusion. Five nodes that end up as four shaders report 0.2,
        // 0.4, 0.6 and 0.8.
        progress(++compiled / node_count);
        const uint3 workgroup_size = workgroup_calculator.Calculate(code);
        return model->AddProgram(std::move(code), workgroup_size);
      }));
  *compiled_model = std::move(model);
  return util::OkStatus();
}

util::Status GenerateShaders(
    const CompilationOptions& options, const GpuInfo& gpu_info,
    const Model& graph, const NodeShader& node_shader,
    const std::function<util::Status(ShaderCode)>& callback) {
  return ShaderGenerator(options, gpu_info, node_shader, graph)
      .Generate(callback);
}

}  // namespace research::ombrin::flow::opengl
