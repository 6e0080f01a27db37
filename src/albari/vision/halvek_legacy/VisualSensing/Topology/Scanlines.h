#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_SCANLINES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_SCANLINES_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Triangle3D.h"

FACE_NAMESPACE_BEGIN

// The pixels of an image that a triangle covers, seen along z: those whose
// middle lies in it, with ties to even.
//
//   vtp_Scanlines(triangle, image.rect())
//       .forRows([&](int32 y, int32 left, int32 right) {
//         std::fill(image.row(y) + left, image.row(y) + right, grey);
//       });
class vtp_Scanlines {
 public:
  vtp_Scanlines(const ets_Triangle3D& triangleA, const ets_IntRect& imageA);

  // From top to bottom, without empty rows. The right end lies outside.
  template <typename Function>
  void forRows(const Function& functionA) const {
    for (int32 y = topE; y < bottomE; ++y) {
      const Span span = spanAt(y);
      if (span.left < span.right) functionA(y, span.left, span.right);
    }
  }

 private:
  struct Span {
    int32 left;
    int32 right;
  };
  // Two edges that start from one corner: how far x moves with each row.
  struct Wedge {
    ets_Float2DVec corner;
    double leftSlope = 0;
    double rightSlope = 0;
  };
  static Wedge wedge(const ets_Float2DVec& cornerA, const ets_Float2DVec& leftA,
                     const ets_Float2DVec& rightA);
  Span spanAt(int32 yA) const;

  int32 widthE;
  int32 topE = 0;
  int32 bottomE = 0;
  float middleE = 0;  // The height of the corner between the other two.
  Wedge upperE;
  Wedge lowerE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_SCANLINES_H_
