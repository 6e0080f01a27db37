#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GroupCue.h"

#include <algorithm>
#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

float meanOfPositives(const ebs_FloatArr& simsA) {
  ebs_FloatArr positives;
  for (const float sim : simsA) {
    if (sim >= 0) positives.append(sim);
  }
  return positives.size() > 0 ? positives.mean() : -1;
}

// The mean of the powers, from which the root is still to be taken. Not below
// 0.
float meanPower(const ebs_FloatArr& simsA, int32 exponentA) {
  float sum = 0;
  for (const float sim : simsA) {
    sum = static_cast<float>(sum + std::pow(double{sim}, exponentA));
  }
  return sum > 0 ? sum / static_cast<float>(simsA.size()) : 0;
}

}  // namespace

float vfr_GroupCue::sim(const evc_Cue& cueA) const {
  const auto* const group = ebs_cast<vfr_GroupCue>(cueA);
  const int32 count = group != nullptr ? group->size() : size();
  float best = 0;
  for (int32 i = 0; i < count; ++i) {
    best = std::max(best,
                    group != nullptr ? sim(group->cue(i)) : cue(i).sim(cueA));
  }
  return best;
}

esm_InStream& vfr_GroupRelator::read(esm_InStream& inA) {
  evc_Relator::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFields(*this, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    int32 subDim;
    if (reader.version < sinceA) {
      reader("sub dim =", subDim);
    } else {
      reader(labelA, fieldA);
    }
  });
  return inA;
}

float vfr_GroupRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  const auto* const group1 = ebs_cast<vfr_GroupCue>(cue1A);
  const auto* const group2 = ebs_cast<vfr_GroupCue>(cue2A);
  ebs_FloatArr sims;
  if (group1 != nullptr) {
    for (int32 i = 0; i < group1->size(); ++i) {
      sims.append(sim(group1->cue(i), cue2A));
    }
  } else if (group2 != nullptr) {
    for (int32 i = 0; i < group2->size(); ++i) {
      sims.append(sim(cue1A, group2->cue(i)));
    }
  } else {
    return subRelator.ptr ? subRelator.object<evc_Relator>().sim(cue1A, cue2A)
                          : cue1A.sim(cue2A);
  }
  return simOfGroup(sims);
}

float vfr_GroupRelator::simOfGroup(const ebs_FloatArr& simsA) const {
  const auto refuseIgnoring = [this] {
    if (!ignoresNegatives) return;
    throw ert_Error(
        "%s:\n neg sim handling not implemented for %s",
        "float vfr_GroupRelator::sim( const evc_Cue& cue1A, const evc_Cue& "
        "cue2A ) const",
        vfr_name(simType));
  };
  switch (simType) {
    case vfr_GS_AVG:
      return ignoresNegatives ? meanOfPositives(simsA) : meanPower(simsA, 1);
    case vfr_GS_RMS:
      refuseIgnoring();
      return std::sqrt(meanPower(simsA, 2));
    case vfr_GS_RMC:
      refuseIgnoring();
      // Trained thresholds rely on this exponent.
      return static_cast<float>(std::pow(double{meanPower(simsA, 3)}, 0.3333));
    case vfr_GS_MAX:
      return simsA.size() > 0 ? simsA.max() : 0;
    case vfr_GS_MED:
      refuseIgnoring();
      return simsA.percentile(0.5f);
  }
  return 0;  // Of binary data with another number.
}

FACE_NAMESPACE_END
