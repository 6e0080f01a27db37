/*
 * Logs the given reason as an error and returns a fixed negative errno.
 */
#include "korvane/host_sw/hal/driver_answer.h"

namespace imx_hal {

int32_t Refuse(const std::string& reason) {
  LOG(ERROR) << reason;
  return -EINVAL;
}

int32_t NotSupported(const char* reason) {
  LOG(ERROR) << reason;
  return -EOPNOTSUPP;
}

}  // namespace imx_hal
