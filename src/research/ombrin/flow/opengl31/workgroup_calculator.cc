/*
 * Chooses workgroup sizes with calculators nested in one another behind one interface. The
 * outermost takes the shader's recommendation if it fits; otherwise it asks the inner one and
 * halves the answer until the GPU can take it. The inner one is either a rule for the vendor,
 * which looks only at the depth of the workload, or a map of measured sizes that falls back to
 * that rule. Calculate() changes no members.
 */
#include "research/ombrin/flow/opengl31/workgroup_calculator.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "research/ombrin/flow/opengl31/workgroup_table_generated.h"

namespace research::ombrin::flow::opengl {
namespace {

// 1024 invocations.
class DefaultWorkgroupCalculator : public WorkgroupCalculator {
 public:
  uint3 Calculate(const ShaderCode& shader_code) const override {
    const uint32_t depth = shader_code.workload.z;
    // The first threshold reached wins, so they must go from deep to flat. A depth of 20 gets 16
    // layers, and x and y share the rest: 8 * 8 * 16 = 1024.
    if (depth >= 64) return {4, 4, 64};
    if (depth >= 32) return {8, 4, 32};
    if (depth >= 16) return {8, 8, 16};
    if (depth >= 8) return {16, 8, 8};
    if (depth >= 4) return {16, 16, 4};
    if (depth >= 2) return {32, 16, 2};
    return {32, 32, 1};
  }
};

// 128 invocations.
class WorkgroupCalculatorForMali : public WorkgroupCalculator {
 public:
  uint3 Calculate(const ShaderCode& shader_code) const override {
    const uint32_t depth = shader_code.workload.z;
    // The same scheme with at most 32 layers: a depth of 20 gives 4 * 2 * 16 = 128.
    if (depth >= 32) return {2, 2, 32};
    if (depth >= 16) return {4, 2, 16};
    if (depth >= 8) return {4, 4, 8};
    if (depth >= 4) return {8, 4, 4};
    if (depth >= 2) return {8, 8, 2};
    return {16, 8, 1};
  }
};

// Sizes that were measured, by the first node of a shader.
class HardcodedWorkgroupCalculator : public WorkgroupCalculator {
 public:
  HardcodedWorkgroupCalculator(const MeasuredGpu& gpu,
                               std::unique_ptr<WorkgroupCalculator> fallback)
      : fallback_(std::move(fallback)) {
    // FlatBuffers gives null for a vector that is absent. The map then stays empty and the
    // fallback answers for each shader.
    if (gpu.workgroups() == nullptr) return;
    for (const MeasuredWorkgroup* workgroup : *gpu.workgroups()) {
      AddWorkgroup(workgroup->size(), workgroup->node_ids());
    }
  }

  uint3 Calculate(const ShaderCode& shader_code) const override {
    // The shader must have at least one node; later ones are not looked up.
    const auto found = workgroups_.find(shader_code.node_indices[0]);
    return found != workgroups_.end() ? found->second
                                      : fallback_->Calculate(shader_code);
  }

 private:
  // Leaves out sizes that no shader can have.
  void AddWorkgroup(const WorkgroupSize* size,
                    const flatbuffers::Vector<uint32_t>* node_ids) {
    if (size == nullptr || node_ids == nullptr) return;
    // Has to precede the casts, which would turn a negative number into a huge one. A zero would
    // even pass ValidWorkgroupCalculator, since a product of 0 fits under any limit.
    if (size->x() <= 0 || size->y() <= 0 || size->z() <= 0) return;
    const uint3 workgroup = {static_cast<uint32_t>(size->x()),
                             static_cast<uint32_t>(size->y()),
                             static_cast<uint32_t>(size->z())};
    for (const uint32_t node_id : *node_ids) {
      // Does not replace an entry, so the first size listed for a node stays.
      workgroups_.emplace(node_id, workgroup);
    }
  }

  std::unordered_map<NodeId, uint3> workgroups_;
  const std::unique_ptr<WorkgroupCalculator> fallback_;
};

// Follows the shader's own recommendation if the GPU can, and makes what the
// inner calculator says small enough for it.
class ValidWorkgroupCalculator : public WorkgroupCalculator {
 public:
  ValidWorkgroupCalculator(const GpuInfo& gpu_info,
                           std::unique_ptr<WorkgroupCalculator> inner)
      : max_invocations_(gpu_info.max_work_group_invocations),
        inner_(std::move(inner)) {}

  uint3 Calculate(const ShaderCode& shader_code) const override {
    const uint3& recommended = shader_code.workgroup;
    // All zeros stand for no recommendation and must be ruled out first, because Fits() accepts
    // them. With an unknown limit no other recommendation without a zero fits, so the inner
    // calculator decides.
    if (recommended != uint3{0, 0, 0} && Fits(recommended)) return recommended;
    uint3 workgroup = inner_->Calculate(shader_code);
    // Without the test for 0, an unknown limit would shrink sizes until one side is 0. With a
    // known limit the loop ends at {1, 1, 1} at the latest.
    while (max_invocations_ > 0 && !Fits(workgroup)) {
      // Of equal sides std::max picks the first: for a limit of 512, {32, 32, 1} becomes {16, 32,
      // 1}.
      uint32_t* const longest = std::max(
          {&workgroup.x, &workgroup.y, &workgroup.z},
          [](const uint32_t* a, const uint32_t* b) { return *a < *b; });
      *longest /= 2;
    }
    return workgroup;
  }

 private:
  bool Fits(const uint3& workgroup) const {
    // Three factors can exceed 64 bits: 2^30 in each direction makes 2^90. Two cannot, so the
    // layer is compared first, and z is multiplied in only if the layer fits.
    const uint64_t layer = uint64_t{workgroup.x} * workgroup.y;
    return layer <= max_invocations_ && layer * workgroup.z <= max_invocations_;
  }

  const uint64_t max_invocations_;  // 0 if unknown.
  const std::unique_ptr<WorkgroupCalculator> inner_;
};

std::unique_ptr<WorkgroupCalculator> MakeCalculatorForVendor(
    const GpuInfo& gpu_info) {
  if (gpu_info.vendor == GpuVendor::kMali) {
    return std::make_unique<WorkgroupCalculatorForMali>();
  }
  return std::make_unique<DefaultWorkgroupCalculator>();
}

const MeasuredGpu* FindGpu(const WorkgroupTable& table,
                           const std::string& renderer_name) {
  if (table.gpus() == nullptr) return nullptr;
  // Names must match exactly, and entries without one are passed over. The result points into the
  // table.
  for (const MeasuredGpu* gpu : *table.gpus()) {
    const flatbuffers::String* const name = gpu->renderer_name();
    if (name != nullptr && name->str() == renderer_name) return gpu;
  }
  return nullptr;
}

}  // namespace

std::unique_ptr<WorkgroupCalculator> MakeDefaultWorkgroupCalculator(
    const GpuInfo& gpu_info) {
  return std::make_unique<ValidWorkgroupCalculator>(
      gpu_info, MakeCalculatorForVendor(gpu_info));
}

std::unique_ptr<WorkgroupCalculator> MakeWorkgroupCalculator(
    const WorkgroupTable& table, const GpuInfo& gpu_info) {
  const MeasuredGpu* const gpu = FindGpu(table, gpu_info.renderer_name);
  if (gpu == nullptr) return MakeDefaultWorkgroupCalculator(gpu_info);
  // The limit stays outermost, so that measured sizes are cut down as well.
  return std::make_unique<ValidWorkgroupCalculator>(
      gpu_info, std::make_unique<HardcodedWorkgroupCalculator>(
                    *gpu, MakeCalculatorForVendor(gpu_info)));
}

}  // namespace research::ombrin::flow::opengl
