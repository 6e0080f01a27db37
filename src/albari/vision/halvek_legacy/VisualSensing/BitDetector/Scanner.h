#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_SCANNER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_SCANNER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitWindow.h"

FACE_NAMESPACE_BEGIN

// Moves a window over the bits of an image, which shrinks from scale to scale:
//
//   scanner.assign(image, bitParam);
//   do {
//     if (scanner.positions() == 0) break;
//     do {
//       const float activity = feature.activity(scanner.columnWords());
//     } while (scanner.next());
//   } while (scanner.nextScale());
class vbf_Scanner : public ebs_TmplRecord<vbf_Scanner>, public vbf_BitWindow {
 public:
  FACE_CLASS_ID(vbf_Scanner)
  static constexpr ebs_RecordTraits kRecord{103};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =   ", selfA.patchWidth);
    visitA("patch height =  ", selfA.patchHeight);
    visitA("min scale =     ", selfA.minScale);
    visitA("max scale =     ", selfA.maxScale);
    visitA("scale step =    ", selfA.scaleStep);
    visitA("border width =  ", selfA.borderWidth, 101);
    visitA("border height = ", selfA.borderHeight, 101);
    visitA("pre filter = ", selfA.preFilter, 102);
    visitA("min width =  ", selfA.minWidth, 103);
    visitA("min height = ", selfA.minHeight, 103);
  }

  // Starts at the smallest scale.
  void assign(const eim_ByteImage& imageA, const vbf_BitParam& bitParamA);
  // The first window again, of bits by other radii.
  void bitParam(const vbf_BitParam& bitParamA);

  // Where windows begin and end from now on, until the bits change.
  void region(const ets_IntRect& regionA) { useArea(regionA); }
  void wholeRegion() { region({0, 0, bitsE.width(), bitsE.height()}); }
  // So many windows around one.
  void window(int32 indexA, int32 widthA, int32 heightA);
  // Only without a region. False if there is no such window.
  bool goTo(int32 xA, int32 yA);
  bool goTo(int32 indexA);

  // False if it would be too large.
  bool nextScale();
  bool goToScale(float scaleA);
  float scale() const { return scaleE; }

  using vbf_BitWindow::index;
  // The upper left corner in the image, and the scale.
  ets_Float3DVec position(int32 indexA) const;
  // Of the window there, or -1 if that is outside.
  int32 index(const ets_Float3DVec& positionA) const;

  // Frames come one after the other, so what they need is kept. That of a photo
  // takes a hundred megabytes.
  void freePhoto();

  // The pixels of the scale, with the border: a pixel for each index.
  eim_ByteImage workImage() const;

  // Keeps the strongest of the windows that share more than this part of their
  // area, and puts it first. Returns how many are left.
  int32 removeOverlaps(float overlapA, ebs_IntArr& indexArrA,
                       ebs_FloatArr& actArrA) const;

  float minScale = 1;
  float maxScale = 6;  // Negative for as large as the image allows.
  float scaleStep = 1.1f;
  int32 borderWidth = 0;  // Around the bits of each scale; these are dark.
  int32 borderHeight = 0;
  bool preFilter = false;  // Sharpens the image.
  // The least that the image may shrink to. Negative for the window's size.
  int32 minWidth = -1;
  int32 minHeight = -1;
  const char* family = "vbf";  // Of the detector that scans, for errors.

 private:
  void setScale(float scaleA);
  void createBitImage();

  vbf_BitParam bitParamE;
  eim_ByteImage imageE;  // Halved as often as the scale allows.
  int32 halvingsE = 0;
  float scaleE = 1;
  float scaleLimitE = 0;
  eim_ByteImage scaledE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_SCANNER_H_
