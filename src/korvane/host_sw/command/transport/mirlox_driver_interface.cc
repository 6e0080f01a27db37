/*
 * Checks at compile time that the records have the sizes and offsets of a 32-bit process, with
 * Copy32 taking four-byte addresses.
 */
#include "korvane/host_sw/command/transport/mirlox_driver_interface.h"

#include <cstddef>

namespace ipu::mirlox {
namespace {

using Copy32 = Copy<uint32_t>;

static_assert(sizeof(Cores) == 32);
static_assert(sizeof(BufferRegistration) == 12);
static_assert(sizeof(Copy32) == 32);
static_assert(offsetof(Copy32, chip_fd) == 16);
static_assert(offsetof(Copy32, direction_again) == 28);

}  // namespace
}  // namespace ipu::mirlox
