#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_SIMNORMER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_SIMNORMER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Makes comparable what different relators say, or the same one about different
// faces. Takes the similarities of one face to many others:
//
//   ebs_FloatArr sims;  // 0.2, 0.4, 0.6
//   vfs_AvgSimNormer().normalize(sims);  // 0.4, 0.5, 0.6
class vfs_SimNormer : public ebs_TmplInterface<vfs_SimNormer> {
 public:
  FACE_CLASS_ID(vfs_SimNormer)

  virtual void normalize(ebs_FloatArr& simArrA) const = 0;

 protected:
  vfs_SimNormer() = default;
  vfs_SimNormer(const vfs_SimNormer&) = default;
  vfs_SimNormer& operator=(const vfs_SimNormer&) = default;
};

// Changes nothing.
class vfs_DummySimNormer
    : public ebs_TmplRecord<vfs_DummySimNormer, vfs_SimNormer> {
 public:
  FACE_CLASS_ID(vfs_DummySimNormer)

  void normalize(ebs_FloatArr&) const override {}
};

// Moves the mean to 0.5, and halves how far the others are from it.
class vfs_AvgSimNormer
    : public ebs_TmplRecord<vfs_AvgSimNormer, vfs_SimNormer> {
 public:
  FACE_CLASS_ID(vfs_AvgSimNormer)

  void normalize(ebs_FloatArr& simArrA) const override;
};

// The same with the mean of the best quarter. Leaves fewer than four alone.
class vfs_MaxQSimNormer
    : public ebs_TmplRecord<vfs_MaxQSimNormer, vfs_SimNormer> {
 public:
  FACE_CLASS_ID(vfs_MaxQSimNormer)

  void normalize(ebs_FloatArr& simArrA) const override;
};

// Those that scale all similarities, so that something becomes the factor.
// Where it is 0, nothing changes.
template <typename Self>
class vfs_TmplScaleSimNormer : public ebs_TmplRecord<Self, vfs_SimNormer> {
 public:
  template <typename Normer, typename Visitor>
  static void forFields(Normer& selfA, const Visitor& visitA) {
    visitA("factor = ", selfA.factor);
  }

  float factor = 0.25f;
};

// The mean magnitude.
class vfs_L1SimNormer : public vfs_TmplScaleSimNormer<vfs_L1SimNormer> {
 public:
  FACE_CLASS_ID(vfs_L1SimNormer)

  void normalize(ebs_FloatArr& simArrA) const override;
};

// The root mean square.
class vfs_L2SimNormer : public vfs_TmplScaleSimNormer<vfs_L2SimNormer> {
 public:
  FACE_CLASS_ID(vfs_L2SimNormer)

  void normalize(ebs_FloatArr& simArrA) const override;
};

// The standard deviation. The mean is scaled, too.
class vfs_StdDevSimNormer : public vfs_TmplScaleSimNormer<vfs_StdDevSimNormer> {
 public:
  FACE_CLASS_ID(vfs_StdDevSimNormer)

  vfs_StdDevSimNormer() { factor = 0.1f; }

  void normalize(ebs_FloatArr& simArrA) const override;
};

// One after the other.
class vfs_SimNormerArr
    : public ebs_TmplRecord<vfs_SimNormerArr, vfs_SimNormer> {
 public:
  FACE_CLASS_ID(vfs_SimNormerArr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("arr = ", selfA.arr);
  }

  void normalize(ebs_FloatArr& simArrA) const override;

  ebs_ObjectArr arr;
};

// Has another normer change only the similarities from the least to below the
// most, which it sees as 0 to 1.
class vfs_WindowSimNormer
    : public ebs_TmplRecord<vfs_WindowSimNormer, vfs_SimNormer> {
 public:
  FACE_CLASS_ID(vfs_WindowSimNormer)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("min sim = ", selfA.minSim);
    visitA("max sim = ", selfA.maxSim);
    visitA("sim normer = ", selfA.simNormer);
  }

  void normalize(ebs_FloatArr& simArrA) const override;

  float minSim = 0;
  float maxSim = 1;
  ebs_ObjectRef simNormer;  // Without one, nothing changes.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_SIMNORMER_H_
