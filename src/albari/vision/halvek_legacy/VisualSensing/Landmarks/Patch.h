#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Element.h"

FACE_NAMESPACE_BEGIN

// The sums of all pixels, and of their squares, above and to the left of each
// corner of a pixel: one more of them than pixels in each row and column. They
// wrap around, which differences do not notice.
struct vlf_IntegralImages {
  void build(const eim_ByteImage& imageA);

  ert_TmplArr<uint32> sums;
  ert_TmplArr<uint32> sqSums;
};
// Goes on below a row of such sums, into memory of the caller.
void vlf_addIntegralRows(const uint8* pixelsA, int32 widthA, int32 heightA,
                         uint32* sumsA, uint32* sqSumsA);

// A window of an image that features look at. It moves, but keeps its size:
//
//   vlf_Patch patch(24, 24);
//   if (!patch.setImage(image, integralImages)) return;
//   do {
//     if (feature.test(patch) >= 0) found(patch.x, patch.y);
//   } while (patch.stepRight());
//
// Image and sums have to outlive it. A stored patch has lost them.
class vlf_Patch : public ebs_TmplRecord<vlf_Patch> {
 public:
  FACE_CLASS_ID(vlf_Patch)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =     ", selfA.width);
    visitA("height =    ", selfA.height);
    visitA("img width = ", selfA.imgWidth);
    visitA("img height = ", selfA.imgHeight);
    visitA("int width = ", selfA.intWidth);
    visitA("x =         ", selfA.x);
    visitA("y =         ", selfA.y);
    visitA("stride =    ", selfA.stride);
  }

  vlf_Patch() = default;
  vlf_Patch(int32 widthA, int32 heightA) : width(widthA), height(heightA) {}

  esm_InStream& read(esm_InStream& inA) override;

  // Places it at the upper left corner. False if the image is smaller; then the
  // window has none.
  [[nodiscard]] bool setImage(const eim_ByteImage& imageA,
                              const vlf_IntegralImages& sumsA);
  // Becomes as large as the image, whose sums it has built.
  void cover(const eim_ByteImage& imageA, vlf_IntegralImages& sumsA);

  // These stay where they are, and return false, if the window would leave the
  // image.
  bool move(int32 dxA, int32 dyA);
  bool moveTo(int32 xA, int32 yA) { return move(xA - x, yA - y); }
  bool stepRight() { return move(1, 0); }

  vbs_Window window() const { return {sums, sqSums, 1, intWidth}; }

  int32 width = 0;
  int32 height = 0;
  int32 imgWidth = 0;  // Of the image.
  int32 imgHeight = 0;
  int32 intWidth = 0;  // From one row of the sums to the next.
  int32 x = 0;
  int32 y = 0;
  int32 stride = 1;  // Only stored.
  // What belongs to the upper left corner. Null without an image.
  const uint8* pixels = nullptr;
  const uint32* sums = nullptr;
  const uint32* sqSums = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCH_H_
