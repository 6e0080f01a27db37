#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// Where a patch was found, and how many of its pixels differ there.
struct vfh_BitMatch {
  uint32 error = 0xFFFFFFFF;  // Of a search that had no place to look at.
  ets_Int2DVec position;
};

// Which one of equally good places counts: the first, row by row or column by
// column.
enum vfh_SearchOrder { vfh_ROWS_FIRST, vfh_COLUMNS_FIRST };

// A face as a picture of bright and dark pixels. It is compared by searching
// for its square patches in another one:
//
//   uint32 patch[32];
//   cue1.getPatch32(x, y, patch);
//   const uint32 error = cue2.search32(x - 8, y - 8, 16, 16, patch, toX, toY);
//
// Places mean the upper left corner of a patch. Patches may reach into the dark
// pixels that fill the last word of each row, but not beyond; that raises.
class vfh_BitImgCue : public ebs_TmplRecord<vfh_BitImgCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vfh_BitImgCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width = ", selfA.widthE);
    visitA("image = ", selfA.imageE);
    visitA("ref graph = ", selfA.refGraph);
  }
  esm_InStream& read(esm_InStream& inA) override;

  // Takes pixels for bright that are brighter than the mean of the box around
  // them. What lies beside the image is black, so its border turns out bright.
  void binarize(const eim_ByteImage& imageA, int32 radiusA);

  int32 width() const { return widthE; }
  int32 height() const { return imageE.height(); }
  int32 wordsPerRow() const { return imageE.width(); }

  // A row in each of 32 words, the left pixel in the lowest bit.
  void getPatch32(int32 xA, int32 yA, uint32* arrA) const;
  // How many pixels differ from a patch.
  uint32 err32(int32 xA, int32 yA, const uint32* patchA) const;
  // The smallest error at the places of a window, and where that is; that stays
  // as it is if there are none. The last row and the last column of places are
  // left out. A window that begins before the image is moved into it.
  uint32 search32(int32 xA, int32 yA, int32 wA, int32 hA, const uint32* patchA,
                  int32& bestXA, int32& bestYA) const;
  // The same for any places.
  vfh_BitMatch match32(const ets_IntRect& placesA, const uint32* patchA,
                       vfh_SearchOrder orderA) const;

  // The same for small patches, which have two rows in each of 8 words, the
  // upper one in the low half.
  void getPatch16(int32 xA, int32 yA, uint32* arrA) const;
  uint32 err16(int32 xA, int32 yA, const uint32* patchA) const;
  uint32 search16(int32 xA, int32 yA, int32 wA, int32 hA, const uint32* patchA,
                  int32& bestXA, int32& bestYA) const;

  ebs_ObjectRef refGraph;  // The egp_SpatialGraph of the face in this picture.

 private:
  int32 widthE = 0;
  eim_IntImage imageE;  // 32 pixels in each of its own.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGCUE_H_
