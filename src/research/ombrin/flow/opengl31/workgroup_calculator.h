#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_WORKGROUP_CALCULATOR_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_WORKGROUP_CALCULATOR_H_

#include <memory>

#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "research/ombrin/flow/opengl31/shader_code.h"

// Chooses how many invocations of a shader form one workgroup:
//
//   const auto calculator = MakeDefaultWorkgroupCalculator(gpu_info);
//   const uint3 workgroup = calculator->Calculate(shader_code);
//
// A size that the shader itself recommends comes first, if the GPU allows it.
// No size has more invocations than the GPU can take.
namespace research::ombrin::flow::opengl {

struct WorkgroupTable;

// Threads may share it.
class WorkgroupCalculator {
 public:
  virtual ~WorkgroupCalculator() = default;
  virtual uint3 Calculate(const ShaderCode& shader_code) const = 0;
};

std::unique_ptr<WorkgroupCalculator> MakeDefaultWorkgroupCalculator(
    const GpuInfo& gpu_info);

// Prefers sizes that were measured for the nodes of one model. The first entry
// for this GPU counts; without one the table has no effect. Keeps nothing of
// the table.
std::unique_ptr<WorkgroupCalculator> MakeWorkgroupCalculator(
    const WorkgroupTable& table, const GpuInfo& gpu_info);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_WORKGROUP_CALCULATOR_H_
