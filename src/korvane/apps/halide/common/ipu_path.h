#ifndef KORVANE_APPS_HALIDE_COMMON_IPU_PATH_H_
#define KORVANE_APPS_HALIDE_COMMON_IPU_PATH_H_

// Whether pipelines may run on the image processor, for applications that can
// do the same work without it. Any thread may call.
namespace korvane::halide {

// Whether the machine has a companion chip, by its device nodes. They are
// looked for once per process.
bool IsOnIpuHardware();

// False on a machine with a companion chip, unless the flag force_ipu_path is
// set. The first call decides for the whole process; `refresh` reads the flag
// again.
bool IpuPathAllowed(bool refresh);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_COMMON_IPU_PATH_H_
