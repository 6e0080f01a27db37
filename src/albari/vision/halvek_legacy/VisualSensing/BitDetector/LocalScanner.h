#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANNER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANNER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitWindow.h"

FACE_NAMESPACE_BEGIN

// Moves a window over a part of an image in one size, which may be halved a few
// times. To see every place all the same, it takes the image in phases, each of
// which begins at another pixel:
//
//   scanner.assign(image, bitParam);
//   do {
//     scanner.region(region);
//     if (scanner.positions() == 0) continue;
//     do {
//       const float activity = feature.activity(scanner.columnWords());
//     } while (scanner.next());
//   } while (scanner.nextPhase());
class vbf_LocalScanner : public ebs_TmplRecord<vbf_LocalScanner>,
                         public vbf_BitWindow {
 public:
  FACE_CLASS_ID(vbf_LocalScanner)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =  ", selfA.patchWidth);
    visitA("patch height = ", selfA.patchHeight);
    visitA("scale exp =    ", selfA.scaleExp);
  }

  // Starts with the whole image in its first phase.
  void assign(const eim_ByteImage& imageA, const vbf_BitParam& bitParamA);
  // The first window again, of bits by other radii.
  void bitParam(const vbf_BitParam& bitParamA);
  // Where windows begin and end, in pixels of the image.
  void region(const ets_IntRect& regionA);
  // False after the last one.
  bool nextPhase();

  // Raise if the window would leave the region.
  void goTo(int32 xA, int32 yA);
  void goTo(int32 indexA) {
    goTo(indexA % bitsE.width(), indexA / bitsE.width());
  }
  // To a window that was there since the region was set.
  void returnTo(int32 indexA) {
    moveTo(indexA % bitsE.width(), indexA / bitsE.width());
  }
  // The upper left corner in the image.
  ets_Float2DVec position(int32 indexA) const;

  int32 scaleExp = 0;  // How often the image is halved.

 private:
  void createBitImage();

  vbf_BitParam bitParamE;
  eim_ByteImage imageE;
  eim_ByteImage halvedE;  // What the phase shows of it.
  ets_IntRect regionE;
  ets_Int2DVec phaseE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANNER_H_
