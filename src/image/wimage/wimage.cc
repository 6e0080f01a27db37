#include "image/wimage/wimage.h"

#include <limits>
#include <new>

#include "base/log.h"

bool WImageDataUtil::InitImageHeader(int width, int height, int nchannels,
                                     int depth, WImageHeader* header) {
  if (width < 0 || height < 0 || nchannels < 0) {
    LOG(ERROR) << "Negative size: width: " << width << ", height: " << height
               << ", channels: " << nchannels;
    return false;
  }
  const int bytes_per_value = (depth >> 3) & 0x0FFFFFFF;
  int bytes_per_pixel, width_step, size;
  if (!SafeMultiply(bytes_per_value, nchannels, &bytes_per_pixel) ||
      !SafeMultiply(bytes_per_pixel, width, &width_step) ||
      !SafeMultiply(width_step, height, &size)) {
    return false;
  }
  *header = {nullptr, width, height, nchannels, width_step, depth};
  return true;
}

bool WImageDataUtil::SafeMultiply(int a, int b, int* result) {
  const int64_t product = int64_t{a} * b;
  if (product <= std::numeric_limits<int32_t>::min() ||
      product >= std::numeric_limits<int32_t>::max()) {
    return false;
  }
  *result = static_cast<int>(product);
  return true;
}

bool WImageDataUtil::TryAllocate(int width, int height, int nchannels,
                                 int depth, WImageHeader** image_ptr) {
  WImageHeader header;
  if (!InitImageHeader(width, height, nchannels, depth, &header)) return false;
  const int size = header.widthStep * height;

  WImageHeader* const old = *image_ptr;
  if (old != nullptr && size <= old->widthStep * old->height) {
    header.imageData = old->imageData;
    *old = header;
    return true;
  }
  // The old pixels go first, so that both need not fit at once.
  ReleaseImage(image_ptr);
  header.imageData = new (std::nothrow) uint8_t[size];
  if (header.imageData == nullptr) return false;
  *image_ptr = new WImageHeader(header);
  return true;
}

void WImageDataUtil::Allocate(int width, int height, int nchannels, int depth,
                              WImageHeader** image_ptr) {
  CHECK(TryAllocate(width, height, nchannels, depth, image_ptr))
      << "width: " << width << ", height: " << height
      << ", channels: " << nchannels;
}

void WImageDataUtil::ReleaseImage(WImageHeader** image_ptr) {
  if (*image_ptr == nullptr) return;
  delete[](*image_ptr)->imageData;
  delete *image_ptr;
  *image_ptr = nullptr;
}
