#ifndef IPU_RUNTIME_DEVICE_INTERFACE_H_
#define IPU_RUNTIME_DEVICE_INTERFACE_H_

#include <HalideRuntime.h>

#include <cstdint>

#include "korvane/host_sw/api/imx.h"

// Halide buffers in memory that the image processor shares with the host.
// Halide's own functions work on them, such as halide_copy_to_device(context,
// buffer, halide_ipu_device_interface()).
//
// A buffer without host memory gets the image processor's: then both see the
// same bytes, and nothing has to be copied.
extern "C" {

const halide_device_interface_t* halide_ipu_device_interface();

// Functions of Halide's runtime that its header leaves out.
int halide_device_and_host_malloc(void* user_context, halide_buffer_t* buffer,
                                  const halide_device_interface_t* interface);
int halide_device_and_host_free(void* user_context, halide_buffer_t* buffer);

// Whether host and image processor see the same bytes.
int halide_ipu_is_zero_copy(void* user_context, const halide_buffer_t* buffer);

// Says that the buffer holds pixels of 10, 12 or 14 bits. Its type remains that
// of its elements.
int halide_ipu_set_packed_type(void* user_context, halide_buffer_t* buffer,
                               int packed_type);
// How many elements a row of such pixels takes. 0 for other numbers of bits.
uint32_t halide_ipu_get_packed_extent(void* user_context, uint32_t width,
                                      uint32_t element_bits,
                                      uint32_t packed_bits);

}  // extern "C"

namespace ipu_runtime {

// What a buffer's `device` points to. Crops share their source's memory.
struct DeviceHandle {
  ImxDeviceBuffer* buffer = nullptr;
  int64_t offset_in_bytes = 0;  // Of the first element.
  int32_t packed_type = 0;
  // Where the host sees all of the memory, once that was needed.
  uint8_t* host_address = nullptr;
};

// Null if the buffer has no memory of the image processor's.
DeviceHandle* FindDeviceHandle(const halide_buffer_t& buffer);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_DEVICE_INTERFACE_H_
