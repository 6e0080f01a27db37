#ifndef KORVANE_HOST_SW_HAL_DRIVER_ANSWER_H_
#define KORVANE_HOST_SW_HAL_DRIVER_ANSWER_H_

#include <cerrno>
#include <cstdint>
#include <string>

#include "absl/strings/str_cat.h"
#include "base/log.h"

// Results of the hardware layer, whose failures are in the log.
namespace imx_hal {

// From what the driver has answered: 0, or a negative errno, which is logged
// after the text.
template <typename... Text>
int32_t Report(int answer, const Text&... text) {
  if (answer >= 0) return 0;
  const int32_t error = -errno;
  LOG(ERROR) << absl::StrCat(text...) << ", error = " << error;
  return error;
}

// -EINVAL and -EOPNOTSUPP, for what the driver is not even asked.
int32_t Refuse(const std::string& reason);
int32_t NotSupported(const char* reason);

}  // namespace imx_hal

#endif  // KORVANE_HOST_SW_HAL_DRIVER_ANSWER_H_
