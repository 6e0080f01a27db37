/*
 * Assembles the GLSL text of a shader from a node's code. BodyOf writes the body of main() with
 * names between "$" signs, the two accessors are told what these names stand for, and
 * RewriteReferences then replaces them. The accessors must therefore be filled before the
 * rewriting. Last, declarations and body are joined, and the accessors hand over the parameters
 * and objects that the runtime has to bind.
 */
#include "research/ombrin/flow/opengl31/shader_codegen.h"

#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "research/ombrin/flow/opengl31/inline_rewrite.h"
#include "research/ombrin/flow/opengl31/object_accessor.h"
#include "research/ombrin/flow/opengl31/parameter_accessor.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// Moves the node's parameters out and adds the workload under three names that BodyOf uses. A node
// must not use these names itself: its own come first, and adding the second one then fails.
util::Status AddParameters(CompiledNodeAttributes* node,
                           ParameterAccessor* parameters) {
  for (Variable& parameter : node->code.parameters) {
    RETURN_IF_ERROR(parameters->AddParameter(std::move(parameter)));
  }
  const uint3& workload = node->code.workload;
  const std::pair<const char*, uint32_t> extents[] = {
      {"workload_x", workload.x},
      {"workload_y", workload.y},
      {"workload_z", workload.z}};
  for (const auto& [name, extent] : extents) {
    // Signed, because the body compares these with the components of an ivec3, and GLSL ES does
    // not convert between int and uint by itself.
    RETURN_IF_ERROR(
        parameters->AddParameter({name, static_cast<int32_t>(extent)}));
  }
  return util::OkStatus();
}

// Numbers the tensors as BodyOf does: with the prefix input_data_ the first becomes input_data_0.
// Code that does its own reading or writing has to use these names too.
util::Status AddTensors(const char* prefix, std::vector<Object>* tensors,
                        ObjectAccessor* objects) {
  for (size_t i = 0; i < tensors->size(); ++i) {
    RETURN_IF_ERROR(
        objects->AddObject(absl::StrCat(prefix, i), std::move((*tensors)[i])));
  }
  return util::OkStatus();
}

util::Status AddObjects(CompiledNodeAttributes* node, ObjectAccessor* objects) {
  for (auto& [name, object] : node->code.objects) {
    RETURN_IF_ERROR(objects->AddObject(name, std::move(object)));
  }
  RETURN_IF_ERROR(AddTensors("input_data_", &node->inputs, objects));
  return AddTensors("output_data_", &node->outputs, objects);
}

// The body of main().
std::string BodyOf(const CompiledNodeAttributes& node) {
  // Whole workgroups are started, so there can be more invocations than work: with a workload of 3
  // and a group of 8 in x, those from 3 to 7 must return before they touch memory. In linear_index
  // x runs fastest: for a workload of {3, 2, 1}, gid (1, 1, 0) gives (0 * 2 + 1) * 3 + 1 = 4.
  std::string body = R"(
  ivec3 gid = ivec3(gl_GlobalInvocationID.xyz);
  if (gid.x >= $workload_x$ || gid.y >= $workload_y$ || gid.z >= $workload_z$) {
    return;
  }
  int linear_index = (gid.z * $workload_y$ + gid.y) * $workload_x$ + gid.x;
)";
  const GeneratedCode& code = node.code;
  if (code.input == IOStructure::kAuto) {
    for (size_t i = 0; i < node.inputs.size(); ++i) {
      absl::StrAppend(&body, "  highp vec4 value_", i, " = $input_data_", i,
                      "[linear_index]$;\n");
    }
  } else if (code.output == IOStructure::kAuto) {
    // Without inputs to fill them the values still need a declaration, as the stores below name
    // them. When inputs are read automatically this branch is skipped, so a node with more outputs
    // than inputs must declare the further values itself.
    for (size_t i = 0; i < node.outputs.size(); ++i) {
      absl::StrAppend(&body, "  highp vec4 value_", i, " = vec4(0);\n");
    }
  }
  body += code.source_code;
  if (code.output == IOStructure::kAuto) {
    for (size_t i = 0; i < node.outputs.size(); ++i) {
      // The whole assignment stands between the signs, so that target and value are rewritten as
      // one piece.
      absl::StrAppend(&body, "  $output_data_", i, "[linear_index] = value_", i,
                      "$;\n");
    }
  }
  return body;
}

}  // namespace

util::Status BuildShaderCode(const CompilationOptions& options,
                             const GpuInfo& gpu_info,
                             CompiledNodeAttributes node, ShaderCode* shader) {
  std::string body = BodyOf(node);
  ParameterAccessor parameters(options.inline_parameters);
  ObjectAccessor objects(gpu_info, options.preferred_obj_type);
  RETURN_IF_ERROR(AddParameters(&node, &parameters));
  RETURN_IF_ERROR(AddObjects(&node, &objects));
  RETURN_IF_ERROR(RewriteReferences(body, {&parameters, &objects}, &body));

  // Nothing from here on returns an error, so a failure above leaves the caller's shader as it
  // was.
  shader->parameters = parameters.GetUniformParameters();
  shader->objects = objects.GetObjects();
  shader->workload = node.code.workload;
  shader->workgroup = node.code.workgroup;
  // Only arithmetic may lose digits: buffers of 32 bits keep theirs.
  const bool is_lossy = options.allow_precision_loss;
  // A precision statement holds until the next one. With precision loss, highp is switched on just
  // for the buffers and uniforms, and mediump comes back before main(). The std430 line must
  // precede the buffer blocks, since it sets the default for those after it. Inlined constants go
  // inside main() and so fall under the arithmetic's precision.
  shader->source_code = absl::StrCat(
      "layout(std430) buffer;\nprecision ", is_lossy ? "mediump" : "highp",
      " float;\n", objects.GetFunctionsDeclarations(), "\n",
      is_lossy ? "precision highp float;\n" : "",
      objects.GetObjectDeclarations(), "\n",
      parameters.GetUniformParameterDeclarations(),
      is_lossy ? "precision mediump float;\n" : "", "\nvoid main() {\n",
      options.inline_parameters ? parameters.GetConstDeclarations() : "", body,
      "\n}");
  shader->node_indices = std::move(node.node_indices);
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
