#ifndef KORVANE_HOST_SW_API_TMP_IMAGE_H_
#define KORVANE_HOST_SW_API_TMP_IMAGE_H_

#include <string>

#include "korvane/interfaces/software/buffer_description.h"

namespace imx_internal {

// Writes an image that is in host memory to a ".tmp" file, for developers: five
// numbers of 32 bits, which are width, height, 1, channels and a code for the
// type, and then the samples, channel after channel, row by row. Makes the
// folder if there is none. False if it cannot be written, or if there is no
// code for such samples; the log says why.
bool WriteTmpImage(const common::software::BufferDescription& image,
                   const std::string& path);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_TMP_IMAGE_H_
