/*
 * Stops the build if Message or the form of Buffer with 4-byte addresses loses the sizes and field
 * offsets stated here, and adds nothing to the program.
 */
#include "korvane/system/comm/link_driver_interface.h"

#include <cstddef>

namespace tavik::driver {
namespace {

using Buffer32 = Buffer<uint32_t>;

static_assert(sizeof(Message) == 40);
static_assert(offsetof(Message, size) == 16);
static_assert(offsetof(Message, timeout_ms) == 32);

static_assert(sizeof(Buffer32) == 40);
static_assert(offsetof(Buffer32, ion_fd) == 12);
static_assert(offsetof(Buffer32, timeout_ms) == 24);
static_assert(offsetof(Buffer32, stride) == 36);

}  // namespace
}  // namespace tavik::driver
