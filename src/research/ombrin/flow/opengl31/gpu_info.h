#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GPU_INFO_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GPU_INFO_H_

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "util/task/status.h"

// What the engine asks about the GPU.
namespace research::ombrin::flow::opengl {

enum class GpuVendor : int32_t {
  kUnknown = 0,
  kMali = 1,
  kAdreno = 2,
  kPowerVR = 3,
  kIntel = 4,
  kNvidia = 5,
};

struct GpuInfo {
  GpuVendor vendor = GpuVendor::kUnknown;
  std::string renderer_name;
  std::string vendor_name;
  std::string version;
  int32_t major_version = 0;
  int32_t minor_version = 0;
  std::vector<std::string> extensions;
  int32_t max_ssbo_bindings = 0;  // Per compute shader.
  int32_t max_image_units = 0;    // Per compute shader.
  std::array<int32_t, 3> max_work_group_size = {};
  int32_t max_work_group_invocations = 0;
  int32_t max_texture_size = 0;
  int32_t max_3d_texture_size = 0;
};

// The first known vendor whose name is part of the renderer's.
GpuVendor VendorOfRenderer(const std::string& renderer_name);

// Asks the current context. After a failure `info` is unchanged.
util::Status ReadGpuInfo(GpuInfo* info);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GPU_INFO_H_
