#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_GROUPFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_GROUPFEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Rows.h"

FACE_NAMESPACE_BEGIN

// Which columns a feature looks at together, and how many words it has for
// them. Columns that fill no group are left out.
template <int32 kColumnsA, int32 kStepA, int32 kWordsA>
struct vbf_Groups {
  static constexpr int32 kColumns = kColumnsA;
  static constexpr int32 kStep = kStepA;  // From one group to the next.
  static constexpr int32 kWords = kWordsA;

  static int32 count(int32 widthA) {
    return widthA < kColumns ? 0 : (widthA - kColumns) / kStep + 1;
  }
};

// A feature that sums up what it thinks of groups of columns. Self tells that:
//
//   int32 rate(const uint32* columnsA, const uint32* dataA, int32 groupA)
//   const;
template <typename Self, typename GroupsType>
class vbf_TmplGroupFeature : public vbf_TmplFeature<Self> {
 public:
  using Groups = GroupsType;

  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("data arr =        ", selfA.dataArrE);
    visitA("activity factor = ", selfA.activityFactorE);
  }
  bool isComplete() const {
    return int64{groups()} * Groups::kWords <= dataArrE.size();
  }
  float activity(const uint32* columnWordsA) const override {
    return activityFactorE * static_cast<float>(sum(columnWordsA));
  }

 protected:
  int32 groups() const { return Groups::count(this->patchWidthE); }
  int64 sum(const uint32* columnWordsA) const {
    const uint32* data = vbf_words(dataArrE);
    int64 sum = 0;
    for (int32 i = 0; i < groups(); ++i) {
      sum += static_cast<const Self&>(*this).rate(columnWordsA, data, i);
      columnWordsA += Groups::kStep;
      data += Groups::kWords;
    }
    return sum;
  }

  ebs_IntArr dataArrE;
  float activityFactorE = 0;
};

// What four rows of a group are worth together, by the 16 ways in which they
// can match.
class vbf_MatchTable {
 public:
  static constexpr int32 kSize = 16;  // For four rows.

  static bool fits(const ebs_ShortArr& tableA, int32 groupsA, int32 partsA) {
    return int64{groupsA} * partsA * kSize <= tableA.size();
  }
  static int32 rate(const ebs_ShortArr& tableA, int32 groupA, int32 partsA,
                    uint32 matchesA) {
    const int16* values = tableA.data + size_t(groupA) * partsA * kSize;
    int32 sum = 0;
    for (int32 i = 0; i < partsA; ++i, values += kSize) {
      sum += values[matchesA >> 4 * i & 15];
    }
    return sum;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_GROUPFEATURE_H_
