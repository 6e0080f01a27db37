#ifndef KORVANE_HOST_SW_LIB_ION_ION_H_
#define KORVANE_HOST_SW_LIB_ION_ION_H_

#include <cstddef>
#include <cstdint>

// The kernel's allocator for memory that image processors and the host share,
// behind "/dev/ion". Kernels have one of two interfaces: older ones name
// buffers by handles, newer ones by descriptors only.
//
//   const int ion = ion_open();
//   int buffer;
//   if (ion >= 0 && ion_alloc_fd(ion, size, 0, heap_mask, flags, &buffer) >= 0)
//   ...
//
// Every function answers with 0 or more, or with a negated errno, which it has
// logged. What only the other interface has answers -EINVAL. Any thread may
// call.
namespace korvane {

// Names a buffer within one descriptor of "/dev/ion".
using ion_user_handle_t = int32_t;

struct ion_heap_data {
  char name[32];
  uint32_t type;
  uint32_t heap_id;
  uint32_t reserved[3];
};
static_assert(sizeof(ion_heap_data) == 52);

int ion_open();
int ion_close(int fd);
bool ion_is_legacy(int fd);

// --- On both interfaces

// A descriptor of new memory, which can be mapped and handed to other drivers.
int ion_alloc_fd(int fd, size_t length, size_t alignment, uint32_t heap_mask,
                 uint32_t flags, int* buffer_fd);
int ion_free(int fd, ion_user_handle_t handle);

// --- Older kernels

int ion_alloc(int fd, size_t length, size_t alignment, uint32_t heap_mask,
              uint32_t flags, ion_user_handle_t* handle);
int ion_share(int fd, ion_user_handle_t handle, int* buffer_fd);
int ion_import(int fd, int buffer_fd, ion_user_handle_t* handle);
int ion_custom(int fd, uint32_t command, uintptr_t argument);
// Writes back what the host's caches hold of a buffer, and forgets it.
int ion_flush_invalidate(int fd, ion_user_handle_t handle);

// --- Newer kernels

int ion_query_heap_cnt(int fd, int* count);
int ion_query_get_heaps(int fd, int count, ion_heap_data* heaps);

}  // namespace korvane

#endif  // KORVANE_HOST_SW_LIB_ION_ION_H_
