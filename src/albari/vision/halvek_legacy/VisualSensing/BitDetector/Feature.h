#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_FEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_FEATURE_H_

#include <array>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"

FACE_NAMESPACE_BEGIN

// Looks at a window of bits for what it was trained to see. Bit y of a word is
// row y of the window's column.
//
// The names of features tell how they weigh (L with so many bits for each
// weight, I by a table, W with 16 bits), which cells they look at (Tld one
// beside the other, Dns at every place, Cpt, Sum, Raa, Rao and Roo shrunk ones)
// and how many columns and rows a cell has.
class vbf_Feature : public ebs_TmplInterface<vbf_Feature> {
 public:
  FACE_CLASS_ID(vbf_Feature)
  static constexpr int32 kMaxHeight = 32;

  virtual int32 patchWidth() const = 0;
  virtual int32 patchHeight() const = 0;
  // How many columns it looks at.
  virtual int32 usedWidth() const { return patchWidth(); }
  // Above 0 if it may be there. The words are those of all columns.
  virtual float activity(const uint32* columnWordsA) const = 0;
  // The same of several windows side by side, of which this is the first. Some
  // features look at all of them at once.
  static constexpr int32 kNeighbours = 4;
  using Neighbours = std::array<float, kNeighbours>;
  virtual Neighbours activities(const uint32* columnWordsA) const {
    Neighbours activities;
    for (float& neighbour : activities) neighbour = activity(columnWordsA++);
    return activities;
  }
};

// A feature with data for windows of a certain size, which were checked when it
// was read. Self tells what it needs:
//
//   bool isComplete() const;
template <typename Self, typename Size = int32>
class vbf_TmplFeature : public ebs_TmplRecord<Self, vbf_Feature> {
 public:
  // Raises if data are missing. Then the window is empty.
  esm_InStream& read(esm_InStream& inA) override {
    try {
      static_cast<Self&>(*this).readContent(inA);
      const bool isSound = patchWidthE >= 0 && patchHeightE >= 0 &&
                           patchHeightE <= vbf_Feature::kMaxHeight &&
                           static_cast<const Self&>(*this).isComplete();
      if (!isSound) {
        throw ert_Error("%s:\ndata do not fit a patch of %i x %i pixels",
                        Self::staticClassId().name, int32{patchWidthE},
                        int32{patchHeightE});
      }
    } catch (...) {
      static_cast<Self&>(*this) = Self();
      throw;
    }
    return inA;
  }
  // Without checks. Features whose older versions differ have their own.
  void readContent(esm_InStream& inA) {
    ebs_TmplRecord<Self, vbf_Feature>::read(inA);
  }
  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }

 protected:
  Size patchWidthE = 0;
  Size patchHeightE = 0;
};

// As stored, the words of features are signed.
inline const uint32* vbf_words(const ebs_IntArr& arrA) {
  return reinterpret_cast<const uint32*>(arrA.data);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_FEATURE_H_
