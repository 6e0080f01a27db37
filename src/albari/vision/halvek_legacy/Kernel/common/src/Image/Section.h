#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SECTION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SECTION_H_

#include <algorithm>
#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// Where a section of one image goes to in another one:
//
//   const eim_Section section(xA, yA, sectionA, *this);
//   if (section.isApart()) return;
//   section.copy<eim_ByteImage, eim_FloatImage>(imageA, *this);
//
// Rectangles often come from floats, so that their corners may be as far apart
// as integers can be.
class eim_Section {
 public:
  eim_Section(int32 xA, int32 yA, const ets_IntRect& sectionA,
              const eim_Image& targetA)
      : xE(xA, sectionA.vecMin.x, sectionA.vecMax.x, targetA.width()),
        yE(yA, sectionA.vecMin.y, sectionA.vecMax.y, targetA.height()) {}

  // Whether it lies outside the target. One that only touches it at the right
  // or at the bottom does not count.
  bool isApart() const { return xE.isApart() || yE.isApart(); }

  // Leaves out what lies beyond the borders of the source.
  void cutTo(const eim_Image& sourceA) {
    xE.cutTo(sourceA.width());
    yE.cutTo(sourceA.height());
  }
  bool isEmpty() const { return xE.begin == xE.end || yE.begin == yE.end; }

  // False, and nothing changes, if the image is none of the sources. It must
  // have pixels.
  template <typename... Sources, typename Pixel>
  bool copy(const eim_Image& imageA, eim_PixelImage<Pixel>& targetA) const {
    return eim_visit<Sources...>(imageA, [&](const auto& sourceA) {
      if (isEmpty()) return;
      for (int64 y = yE.begin; y < yE.end; ++y) {
        copyRow(sourceA.row(yE.sourceOf(y, sourceA.height())), sourceA.width(),
                targetA.row(static_cast<int32>(y)));
      }
    });
  }

 private:
  // Along one axis.
  struct Axis {
    Axis(int64 targetA, int64 fromA, int64 toA, int64 sizeA)
        : target(targetA),
          length(toA - fromA),
          size(sizeA),
          shift(fromA - targetA),
          begin(std::max<int64>(targetA, 0)),
          end(std::max(begin, std::min(targetA + length, sizeA))) {}

    bool isApart() const {
      return (target < 0 && target + length <= 0) ||
             (target > size && target + length - 1 > size);
    }
    void cutTo(int64 sourceSizeA) {
      begin = std::max(begin, -shift);
      end = std::max(begin, std::min(end, sourceSizeA - shift));
    }
    int32 sourceOf(int64 indexA, int32 sourceSizeA) const {
      return static_cast<int32>(
          std::clamp<int64>(indexA + shift, 0, sourceSizeA - 1));
    }

    int64 target, length, size;
    int64 shift;       // From target to source.
    int64 begin, end;  // What lies in the target.
  };

  template <typename Source, typename Pixel>
  void copyRow(const Source* sourceA, int64 sourceWidthA, Pixel* rowA) const {
    // Between these the source has pixels of its own.
    const int64 begin = std::clamp(-xE.shift, xE.begin, xE.end);
    const int64 end = std::clamp(sourceWidthA - xE.shift, begin, xE.end);
    const eim_To<Pixel> convert;
    int64 x = xE.begin;
    for (; x < begin; ++x) rowA[x] = convert(sourceA[0]);
    if constexpr (std::is_same_v<Source, Pixel>) {
      std::copy(sourceA + x + xE.shift, sourceA + end + xE.shift, rowA + x);
      x = end;
    } else {
      for (; x < end; ++x) rowA[x] = convert(sourceA[x + xE.shift]);
    }
    for (; x < xE.end; ++x) rowA[x] = convert(sourceA[sourceWidthA - 1]);
  }

  Axis xE, yE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SECTION_H_
