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

  vbf_Feature::Neighbours scaled(const vbf_Lanes& sumsA) const {
    vbf_Feature::Neighbours activities;
    for (int32 k = 0; k < vbf_Feature::kNeighbours; ++k) {
      activities[k] = activityFactorE * static_cast<float>(sumsA[k]);
    }
    return activities;
  }

  ebs_IntArr dataArrE;
  float activityFactorE = 0;
};

// Such a feature whose table tells what four rows of a group are worth
// together, by the 16 ways in which they can match. Self tells how many fours
// there are, and has a bit for each row:
//
//   int32 parts() const;
//   uint32 matches(const uint32* columnsA, const uint32* dataA) const;
template <typename Self, typename GroupsType>
class vbf_TmplTableFeature : public vbf_TmplGroupFeature<Self, GroupsType> {
  using Feature = vbf_TmplGroupFeature<Self, GroupsType>;

 public:
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("data arr =        ", selfA.dataArrE);
    visitA("table =           ", selfA.tableE);
    visitA("activity factor = ", selfA.activityFactorE);
  }
  bool isComplete() const {
    return Feature::isComplete() &&
           int64{this->groups()} * self().parts() * kWays <= tableE.size();
  }
  int32 rate(const uint32* columnsA, const uint32* dataA, int32 groupA) const {
    const int32 parts = self().parts();
    const uint32 matches = self().matches(columnsA, dataA);
    const int16* values = tableE.data + size_t(groupA) * parts * kWays;
    int32 sum = 0;
    for (int32 i = 0; i < parts; ++i, values += kWays) {
      sum += values[matches >> 4 * i & 15];
    }
    return sum;
  }

 protected:
  ebs_ShortArr tableE;

 private:
  static constexpr int32 kWays = 16;

  const Self& self() const { return static_cast<const Self&>(*this); }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_GROUPFEATURE_H_
