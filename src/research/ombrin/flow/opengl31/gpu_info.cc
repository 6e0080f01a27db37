/*
 * Gathers what the current GL context tells about the GPU: names, version, extensions and the
 * limits for compute shaders and textures. The vendor is derived from the renderer's name.
 * ReadGpuInfo fills a local result without looking at single failures, then checks for errors and
 * for a missing context, and hands the result over only after both.
 */
#include "research/ombrin/flow/opengl31/gpu_info.h"

#include <GLES3/gl31.h>

#include <utility>

#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "research/ombrin/flow/opengl31/gl_call.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// glGetString gives null on failure, from which no std::string may be made.
std::string ToString(const GLubyte* text) {
  return text != nullptr ? reinterpret_cast<const char*>(text) : "";
}

int32_t GetInteger(GLenum name) {
  // Stays 0 if GL does not answer; the error, if any, is left for the check at the end of
  // ReadGpuInfo.
  GLint value = 0;
  glGetIntegerv(name, &value);
  return value;
}

}  // namespace

GpuVendor VendorOfRenderer(const std::string& renderer_name) {
  // The names must be in lower case, as the search runs on a lowered copy of the renderer's name.
  constexpr struct {
    const char* name;
    GpuVendor vendor;
  } kVendors[] = {{"mali", GpuVendor::kMali},
                  {"adreno", GpuVendor::kAdreno},
                  {"powervr", GpuVendor::kPowerVR},
                  {"intel", GpuVendor::kIntel},
                  {"nvidia", GpuVendor::kNvidia}};
  const std::string renderer = absl::AsciiStrToLower(renderer_name);
  for (const auto& known : kVendors) {
    if (absl::StrContains(renderer, known.name)) return known.vendor;
  }
  return GpuVendor::kUnknown;
}

util::Status ReadGpuInfo(GpuInfo* info) {
  GpuInfo result;
  result.renderer_name = ToString(glGetString(GL_RENDERER));
  result.vendor = VendorOfRenderer(result.renderer_name);
  result.vendor_name = ToString(glGetString(GL_VENDOR));
  result.version = ToString(glGetString(GL_VERSION));
  result.major_version = GetInteger(GL_MAJOR_VERSION);
  result.minor_version = GetInteger(GL_MINOR_VERSION);
  const int32_t extension_count = GetInteger(GL_NUM_EXTENSIONS);
  for (int32_t i = 0; i < extension_count; ++i) {
    result.extensions.push_back(ToString(glGetStringi(GL_EXTENSIONS, i)));
  }
  result.max_ssbo_bindings = GetInteger(GL_MAX_COMPUTE_SHADER_STORAGE_BLOCKS);
  result.max_image_units = GetInteger(GL_MAX_COMPUTE_IMAGE_UNIFORMS);
  // These limits hold for x, y and z each; the invocations below limit their product.
  for (int i = 0; i < 3; ++i) {
    glGetIntegeri_v(GL_MAX_COMPUTE_WORK_GROUP_SIZE, i,
                    &result.max_work_group_size[i]);
  }
  result.max_work_group_invocations =
      GetInteger(GL_MAX_COMPUTE_WORK_GROUP_INVOCATIONS);
  result.max_texture_size = GetInteger(GL_MAX_TEXTURE_SIZE);
  result.max_3d_texture_size = GetInteger(GL_MAX_3D_TEXTURE_SIZE);
  // Collects the errors of all the queries above. An error that was already pending before the
  // call makes it fail as well.
  RETURN_IF_ERROR(GetGlErrors());
  // Without a context, every question has no answer and no error.
  if (result.version.empty()) {
    return util::InternalError("No OpenGL ES context is current");
  }
  *info = std::move(result);
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
