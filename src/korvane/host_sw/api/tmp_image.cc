/*
 * Turns an image into the bytes of a file and writes them in one go. WriteTmpImage first refuses
 * images that it cannot read or that have no type code, then collects the header and the samples
 * in a string, and only then touches the disk. So a refused image leaves neither a folder nor a
 * file behind.
 */
#include "korvane/host_sw/api/tmp_image.h"

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <optional>

#include "base/file_path.h"
#include "base/log.h"
#include "korvane/base/directory.h"
#include "korvane/base/integer_math.h"

namespace imx_internal {
namespace {

using common::software::BufferDescription;

// None if the format does not know such samples.
std::optional<int32_t> GetTypeCode(const BufferDescription& image,
                                   int64_t bytes_per_sample) {
  const bool is_signed =
      image.numeric_type == common::software::BUFFER_NUMERIC_TYPE_SINT ||
      image.numeric_type == common::software::BUFFER_NUMERIC_TYPE_SNORM;
  // Floats have a code only with 4 bytes, so this must come before the switch, which would take 2
  // bytes for integers.
  if (image.numeric_type == common::software::BUFFER_NUMERIC_TYPE_FLOAT) {
    return bytes_per_sample == 4 ? std::optional(0) : std::nullopt;
  }
  switch (bytes_per_sample) {
    case 1:
      return is_signed ? 3 : 2;
    case 2:
      return is_signed ? 5 : 4;
    case 4:
      return is_signed ? 7 : 6;
    default:
      return std::nullopt;
  }
}

void AppendLittleEndian(int64_t value, int64_t size, std::string* bytes) {
  for (int64_t i = 0; i < size; ++i) {
    // Negative values come out in two's complement, cut to the size: -2 in 2 bytes is fe ff.
    bytes->push_back(static_cast<char>(value >> (8 * i) & 0xff));
  }
}

}  // namespace

bool WriteTmpImage(const BufferDescription& image, const std::string& path) {
  // Samples take whole bytes: 10 bits become 2 bytes, and unsigned ones then get code 4.
  const int64_t bytes_per_sample =
      base::CeilOfRatio(image.bits_per_component, 8);
  const std::optional<int32_t> type = GetTypeCode(image, bytes_per_sample);
  // ReadComponent below reads the samples through the image's address, so they must be in the
  // host's memory.
  if (image.memory_space != common::software::BUFFER_MEMORY_SPACE_HOST) {
    LOG(ERROR) << "Not in the host's memory: " << image;
    return false;
  }
  if (!type.has_value()) {
    if (image.numeric_type == common::software::BUFFER_NUMERIC_TYPE_FLOAT) {
      LOG(ERROR) << "Tmp doesn't support fp16 when saving " << image;
    } else {
      LOG(ERROR) << "Unsupport bytes per component " << bytes_per_sample;
    }
    return false;
  }
  std::string bytes;
  // Five numbers of 4 bytes each, so the samples begin at byte 20.
  for (const int64_t number : {image.width, image.height, int64_t{1},
                               image.GetTotalComponents(), int64_t{*type}}) {
    AppendLittleEndian(number, 4, &bytes);
  }
  for (int64_t channel = 0; channel < image.GetTotalComponents(); ++channel) {
    for (int64_t y = 0; y < image.height; ++y) {
      for (int64_t x = 0; x < image.width; ++x) {
        AppendLittleEndian(image.ReadComponent(x, y, channel), bytes_per_sample,
                           &bytes);
      }
    }
  }
  const std::string folder(base::SplitFilePath(path).first);
  // A path without a folder needs none. If the folder is still missing afterwards, opening the
  // file fails and is logged.
  if (!folder.empty()) base::MakeDirectories(folder);
  std::ofstream file(path, std::ios::binary);
  if (!file) {
    LOG(ERROR) << "Failed to open " << path
               << " for writing. err=" << std::strerror(errno);
    return false;
  }
  // Without the flush, a full disk could show only when the destructor closes the file, too late
  // to return false.
  if (file << bytes && file.flush()) return true;
  LOG(ERROR) << "Write to TMP file failed. " << path;
  return false;
}

}  // namespace imx_internal
