#include "ipu_runtime/device_interface.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/synchronization/mutex.h"
#include "base/check.h"
#include "ipu_runtime/ipu_hardware.h"
#include "ipu_runtime/packed_type.h"
#include "ipu_runtime/report.h"

// What Halide calls. Its headers only name the type; this is the order of its
// functions.
struct halide_device_interface_impl_t {
  void (*use_module)();
  void (*release_module)();
  int (*device_malloc)(void*, halide_buffer_t*);
  int (*device_free)(void*, halide_buffer_t*);
  int (*device_sync)(void*, halide_buffer_t*);
  int (*device_release)(void*);
  int (*copy_to_host)(void*, halide_buffer_t*);
  int (*copy_to_device)(void*, halide_buffer_t*);
  int (*device_and_host_malloc)(void*, halide_buffer_t*);
  int (*device_and_host_free)(void*, halide_buffer_t*);
  int (*buffer_copy)(void*, halide_buffer_t*, const halide_device_interface_t*,
                     halide_buffer_t*);
  int (*device_crop)(void*, const halide_buffer_t*, halide_buffer_t*);
  int (*device_slice)(void*, const halide_buffer_t*, int, int,
                      halide_buffer_t*);
  int (*device_release_crop)(void*, halide_buffer_t*);
  int (*wrap_native)(void*, halide_buffer_t*, uint64_t);
  int (*detach_native)(void*, halide_buffer_t*);
};

namespace ipu_runtime {
namespace {

constexpr int32_t kPackedRows = 4;  // The packed type whose rows can be copied.

extern const halide_device_interface_t ipu_device_interface;

int64_t BytesPerElement(const halide_buffer_t& buffer) {
  return (buffer.type.bits + 7) / 8;
}

// --- Memory

ImxDeviceBuffer* CreateDeviceBuffer(uint64_t size) {
  IpuHardware& hardware = IpuHardware::GetInstance();
  // A buffer without a session would keep later ones from opening.
  if (hardware.OpenSession() != 0) return nullptr;
  ImxDeviceBuffer* buffer = nullptr;
  ImxError error = ImxCreateDeviceBuffer(size, 0, &buffer);
  if (error == IMX_OUT_OF_MEMORY) {
    // Buffers that were deleted meanwhile go when the jobs have finished.
    hardware.WaitForJobs();
    error = ImxCreateDeviceBuffer(size, 0, &buffer);
  }
  if (error == IMX_SUCCESS) return buffer;
  halide_print(nullptr,
               absl::StrCat("Error: Could not create ImxDeviceBuffer; error "
                            "code= ",
                            static_cast<int32_t>(error), "\n")
                   .c_str());
  return nullptr;
}

int DeleteDeviceBuffer(ImxDeviceBuffer* buffer) {
  return Succeeds(IpuHardware::GetInstance().DeleteBuffer(buffer),
                  "ImxDeleteDeviceBuffer(imx_handle)")
             ? 0
             : kFailure;
}

// Where the host sees the first element. Null if it cannot.
uint8_t* GetHostAddress(DeviceHandle* handle) {
  if (handle->host_address == nullptr) {
    void* address = nullptr;
    if (!Succeeds(ImxLockDeviceBuffer(handle->buffer, &address),
                  "ImxLockDeviceBuffer(imx_handle, &vaddr)")) {
      return nullptr;
    }
    // It stays there.
    Succeeds(ImxUnlockDeviceBuffer(handle->buffer),
             "ImxUnlockDeviceBuffer(imx_handle)");
    handle->host_address = static_cast<uint8_t*>(address);
  }
  return handle->host_address + handle->offset_in_bytes;
}

bool IsZeroCopy(const halide_buffer_t& buffer) {
  DeviceHandle* const handle = FindDeviceHandle(buffer);
  return handle != nullptr && buffer.host != nullptr &&
         buffer.host == GetHostAddress(handle);
}

// --- Handles

void SetHandle(const DeviceHandle& handle, halide_buffer_t* buffer) {
  buffer->device = reinterpret_cast<uintptr_t>(new DeviceHandle(handle));
  buffer->device_interface = &ipu_device_interface;
}

int WrapNative(void*, halide_buffer_t* buffer, uint64_t native) {
  if (buffer->device != 0) return ReportUnmet("buf->device == 0");
  SetHandle(
      {reinterpret_cast<ImxDeviceBuffer*>(static_cast<uintptr_t>(native))},
      buffer);
  return 0;
}

int DetachNative(void*, halide_buffer_t* buffer) {
  if (buffer->device == 0) return 0;
  if (buffer->device_interface != &ipu_device_interface) {
    return ReportUnmet("buf->device_interface == &ipu_device_interface");
  }
  delete FindDeviceHandle(*buffer);
  buffer->device = 0;
  buffer->device_interface = nullptr;
  return 0;
}

int CropHandle(const halide_buffer_t& source, int64_t offset_in_bytes,
               halide_buffer_t* part) {
  const DeviceHandle* const handle = FindDeviceHandle(source);
  if (handle == nullptr || handle->buffer == nullptr) {
    return ReportUnmet("src_handle != NULL");
  }
  DeviceHandle part_handle = *handle;
  part_handle.offset_in_bytes += offset_in_bytes;
  SetHandle(part_handle, part);
  return 0;
}

// --- Operations

// From the first element to behind the last one.
int64_t GetSize(const halide_buffer_t& buffer) {
  int64_t elements = 1;
  for (int i = 0; i < buffer.dimensions; ++i) {
    elements += (int64_t{buffer.dim[i].extent} - 1) * buffer.dim[i].stride;
  }
  return elements * BytesPerElement(buffer);
}

int Malloc(void*, halide_buffer_t* buffer) {
  if (buffer->device != 0) return 0;
  for (int i = 0; i < buffer->dimensions; ++i) {
    if (buffer->dim[i].stride < 0) {
      return ReportUnmet("buf->dim[i].stride >= 0");
    }
  }
  const int64_t size = GetSize(*buffer);
  if (size <= 0) return ReportUnmet("size > 0");
  ImxDeviceBuffer* const memory =
      CreateDeviceBuffer(static_cast<uint64_t>(size));
  if (memory == nullptr) return kFailure;
  DeviceHandle handle = {memory};
  if (buffer->host == nullptr) {
    buffer->host = GetHostAddress(&handle);
    if (buffer->host == nullptr) {
      DeleteDeviceBuffer(memory);
      return kFailure;
    }
  }
  SetHandle(handle, buffer);
  return 0;
}

int Free(void* user_context, halide_buffer_t* buffer) {
  if (buffer->device_interface != &ipu_device_interface) {
    return ReportUnmet("buf->device_interface == &ipu_device_interface");
  }
  ImxDeviceBuffer* const memory = FindDeviceHandle(*buffer)->buffer;
  if (memory == nullptr) return ReportUnmet("imx_handle != NULL");
  if (IsZeroCopy(*buffer)) buffer->host = nullptr;
  const int error = DetachNative(user_context, buffer);
  if (error == 0) DeleteDeviceBuffer(memory);
  return error;
}

int Sync(void*, halide_buffer_t* buffer) {
  const DeviceHandle* const handle = FindDeviceHandle(*buffer);
  return IpuHardware::GetInstance().WaitForJobs(
      handle != nullptr ? handle->buffer : nullptr);
}

int Release(void* user_context) {
  Report("halide_ipu_device_release not implemented!\n", user_context);
  return 1;
}

// Copies a chunk for each position that the dimensions have, outermost first.
// Both places have the same strides.
void CopyChunks(const halide_dimension_t* dimension,
                const halide_dimension_t* end, size_t chunk_size,
                int64_t element_size, const uint8_t* from, uint8_t* to) {
  if (dimension == end) {
    std::memcpy(to, from, chunk_size);
    return;
  }
  for (int64_t i = 0; i < dimension->extent; ++i) {
    const int64_t offset = i * dimension->stride * element_size;
    CopyChunks(dimension + 1, end, chunk_size, element_size, from + offset,
               to + offset);
  }
}

void CopyElements(const halide_buffer_t& buffer, const uint8_t* from,
                  uint8_t* to) {
  std::vector<halide_dimension_t> dimensions(buffer.dim,
                                             buffer.dim + buffer.dimensions);
  // Elements side by side are copied at once, be they pixels or components.
  std::sort(dimensions.begin(), dimensions.end(),
            [](const auto& a, const auto& b) { return a.stride > b.stride; });
  int64_t chunk = 1;
  while (!dimensions.empty() && dimensions.back().stride == chunk &&
         dimensions.back().extent > 0) {
    chunk *= dimensions.back().extent;
    dimensions.pop_back();
  }
  const int64_t element_size = BytesPerElement(buffer);
  CopyChunks(dimensions.data(), dimensions.data() + dimensions.size(),
             static_cast<size_t>(chunk * element_size), element_size, from, to);
}

// Whole rows, as their pixels share bytes. The first dimension counts pixels,
// which are narrower than elements; behind the last one, nothing is touched.
int CopyPackedRows(const halide_buffer_t& buffer, const PackedType& type,
                   uint8_t* to) {
  if (buffer.dimensions != 2) return ReportUnmet("buf->dimensions == 2");
  const halide_dimension_t &x = buffer.dim[0], &y = buffer.dim[1];
  if (x.stride != 1) return ReportUnmet("buf->dim[0].stride == 1");
  if (x.extent <= 0 || y.extent <= 0) return 0;
  const int64_t row =
      GetPackedExtent(static_cast<uint32_t>(x.extent), buffer.type.bits, type);
  if (y.extent > 1 && y.stride < row) {
    return Report(absl::StrCat(
        "Packed buffer y stride is not big enough: ", y.stride, "\n"));
  }
  const int64_t elements = (int64_t{y.extent} - 1) * y.stride + row;
  std::memcpy(to, buffer.host,
              static_cast<size_t>(elements * BytesPerElement(buffer)));
  return 0;
}

// To the memory that it shares with the image processor.
int FillSharedMemory(void* user_context, const halide_buffer_t& buffer) {
  DeviceHandle* const handle = FindDeviceHandle(buffer);
  uint8_t* const shared = GetHostAddress(handle);
  if (shared == nullptr) return kFailure;
  if (shared == buffer.host) return 0;
  if (handle->packed_type == kPackedRows) {
    return CopyPackedRows(buffer, *FindPackedType(kPackedRows), shared);
  }
  if (handle->packed_type != 0) {
    return Report(
        "Copying to device a packed type buffer is not implemented.\n",
        user_context);
  }
  CopyElements(buffer, buffer.host, shared);
  return 0;
}

bool GetCopyInfo(ImxCopyDeviceBufferInfo* info) {
  return Succeeds(ImxDefaultCopyDeviceBufferInfo(info),
                  "ImxDefaultCopyDeviceBufferInfo(&device_copy_info)");
}

int CopyToDevice(void* user_context, halide_buffer_t* buffer) {
  int error = Malloc(user_context, buffer);
  if (error != 0) return error;
  if (buffer->host == nullptr) return ReportUnmet("buf->host && buf->device");
  ImxDeviceBuffer* const memory = FindDeviceHandle(*buffer)->buffer;
  IpuHardware& hardware = IpuHardware::GetInstance();
  absl::MutexLock lock(&hardware.pipeline_mutex());
  hardware.FinishJobsWith(memory);
  ImxDevice* const device = hardware.GetOrAcquireDevice();
  if (device == nullptr) return kFailure;
  error = FillSharedMemory(user_context, *buffer);
  if (error != 0) return error;
  ImxCopyDeviceBufferInfo info;
  if (!GetCopyInfo(&info)) return kFailure;
  hardware.MarkWritten(memory);
  if (Succeeds(ImxCopyDeviceBufferFromHostVaddrDeferred(device, &info, nullptr,
                                                        memory),
               "ImxCopyDeviceBufferFromHostVaddrDeferred( "
               "get_or_acquire_ipu_hardware_handle(), &device_copy_info, "
               "host_vaddr_to_transfer, imx_buffer)")) {
    return 0;
  }
  hardware.GiveUpDevice(/*can_copy=*/false);
  return kFailure;
}

// Into the memory that both see.
int FetchSharedMemory(ImxDeviceBuffer* memory) {
  IpuHardware& hardware = IpuHardware::GetInstance();
  if (hardware.WaitForJobs(memory) != 0) return kFailure;
  absl::MutexLock lock(&hardware.pipeline_mutex());
  ImxDevice* device = hardware.device();
  if (device == nullptr) device = hardware.GetOrAcquireDevice();
  ImxCopyDeviceBufferInfo info;
  if (device == nullptr || !GetCopyInfo(&info)) return kFailure;
  if (Succeeds(ImxCopyDeviceBufferToHostVaddr(device, &info, memory, nullptr),
               "ImxCopyDeviceBufferToHostVaddr( "
               "get_or_acquire_ipu_hardware_handle(), &device_copy_info, "
               "imx_buffer, host_vaddr_to_transfer)")) {
    return 0;
  }
  hardware.GiveUpDevice(/*can_copy=*/false);
  return kFailure;
}

int CopyToHost(void* user_context, halide_buffer_t* buffer) {
  DeviceHandle* const handle = FindDeviceHandle(*buffer);
  if (buffer->host == nullptr || handle == nullptr) {
    return ReportUnmet("buf->host && buf->device");
  }
  const int error = FetchSharedMemory(handle->buffer);
  if (error != 0) return error;
  const uint8_t* const shared = GetHostAddress(handle);
  if (shared == nullptr) return kFailure;
  if (shared == buffer->host) return 0;
  if (handle->packed_type != 0) {
    return Report("Copying to host a packed type buffer is not implemented.\n",
                  user_context);
  }
  CopyElements(*buffer, shared, buffer->host);
  return 0;
}

int MallocWithHost(void* user_context, halide_buffer_t* buffer) {
  if (buffer->host != nullptr) return ReportUnmet("buf->host == NULL");
  const int error = Malloc(user_context, buffer);
  if (error != 0) return error;
  // Unless it had device memory before, which the host doesn't see.
  return IsZeroCopy(*buffer)
             ? 0
             : ReportUnmet("is_zero_copy_buffer(user_context, buf)");
}

int FreeWithHost(void* user_context, halide_buffer_t* buffer) {
  const bool is_zero_copy = IsZeroCopy(*buffer);
  // In any case: Halide ends the process if it remains.
  const int error = Free(user_context, buffer);
  return is_zero_copy ? error
                      : ReportUnmet("is_zero_copy_buffer(user_context, buf)");
}

int RefuseBufferCopy(void*, halide_buffer_t*, const halide_device_interface_t*,
                     halide_buffer_t*) {
  return halide_error_code_device_buffer_copy_failed;
}

// How many bytes a step of so many elements skips along the first dimension,
// where packed pixels are narrower than elements. Nothing, after a report, if
// it ends within a group of them.
bool GetPackedOffset(int32_t packed_type, int64_t pixels, int64_t* bytes) {
  const PackedType* const type = FindPackedType(packed_type);
  if (type == nullptr) {
    Report("Invalid packed type!\n");
    return false;
  }
  if (pixels % type->group_size != 0 || pixels * type->bits % 8 != 0) {
    ReportUnmet(absl::StrCat("offset_x % ", type->group_size, " == 0"));
    return false;
  }
  *bytes = pixels * type->bits / 8;
  return true;
}

// From the first element of a buffer to another one.
bool GetOffset(const halide_buffer_t& buffer, int dimension, int64_t steps,
               int64_t* bytes) {
  const int64_t elements = steps * buffer.dim[dimension].stride;
  const DeviceHandle* const handle = FindDeviceHandle(buffer);
  if (dimension == 0 && handle != nullptr && handle->packed_type != 0) {
    return GetPackedOffset(handle->packed_type, elements, bytes);
  }
  *bytes = elements * BytesPerElement(buffer);
  return true;
}

int Crop(void*, const halide_buffer_t* source, halide_buffer_t* part) {
  int64_t offset = 0;
  for (int i = 0; i < source->dimensions; ++i) {
    const int64_t steps = int64_t{part->dim[i].min} - source->dim[i].min;
    int64_t bytes = 0;
    if (!GetOffset(*source, i, steps, &bytes)) return kFailure;
    offset += bytes;
  }
  return CropHandle(*source, offset, part);
}

int Slice(void*, const halide_buffer_t* source, int dimension, int position,
          halide_buffer_t* part) {
  const int64_t steps = int64_t{position} - source->dim[dimension].min;
  int64_t offset = 0;
  if (!GetOffset(*source, dimension, steps, &offset)) return kFailure;
  return CropHandle(*source, offset, part);
}

// Halide clears the buffer's fields.
int ReleaseCrop(void*, halide_buffer_t* part) {
  delete FindDeviceHandle(*part);
  return 0;
}

constexpr halide_device_interface_impl_t kImplementation = {
    [] {},           [] {},         &Malloc,           &Free,
    &Sync,           &Release,      &CopyToHost,       &CopyToDevice,
    &MallocWithHost, &FreeWithHost, &RefuseBufferCopy, &Crop,
    &Slice,          &ReleaseCrop,  &WrapNative,       &DetachNative};

const halide_device_interface_t ipu_device_interface = {
    halide_device_malloc,
    halide_device_free,
    halide_device_sync,
    halide_device_release,
    halide_copy_to_host,
    halide_copy_to_device,
    halide_device_and_host_malloc,
    halide_device_and_host_free,
    halide_buffer_copy,
    halide_device_crop,
    halide_device_slice,
    halide_device_release_crop,
    halide_device_wrap_native,
    halide_device_detach_native,
    /*compute_capability=*/nullptr,
    &kImplementation};

}  // namespace

DeviceHandle* FindDeviceHandle(const halide_buffer_t& buffer) {
  if (buffer.device == 0) return nullptr;
  CHECK(buffer.device_interface == &ipu_device_interface);
  return reinterpret_cast<DeviceHandle*>(static_cast<uintptr_t>(buffer.device));
}

}  // namespace ipu_runtime

const halide_device_interface_t* halide_ipu_device_interface() {
  return &ipu_runtime::ipu_device_interface;
}

int halide_ipu_is_zero_copy(void*, const halide_buffer_t* buffer) {
  return ipu_runtime::IsZeroCopy(*buffer) ? 1 : 0;
}

int halide_ipu_set_packed_type(void*, halide_buffer_t* buffer,
                               int packed_type) {
  ipu_runtime::DeviceHandle* const handle =
      ipu_runtime::FindDeviceHandle(*buffer);
  if (handle == nullptr) return ipu_runtime::ReportUnmet("handle != NULL");
  handle->packed_type = packed_type;
  return 0;
}

uint32_t halide_ipu_get_packed_extent(void* user_context, uint32_t width,
                                      uint32_t element_bits,
                                      uint32_t packed_bits) {
  for (const int32_t type : {1, 2, 3}) {
    const ipu_runtime::PackedType& packed = *ipu_runtime::FindPackedType(type);
    if (static_cast<uint32_t>(packed.bits) == packed_bits) {
      return ipu_runtime::GetPackedExtent(width, element_bits, packed);
    }
  }
  ipu_runtime::Report("Invalid packed bits.\n", user_context);
  return 0;
}
