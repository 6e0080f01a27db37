#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_RECORD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_RECORD_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

// A record lists its fields once, in the order in which files hold them:
//
//   class est_GaussianKernel
//       : public est_TmplRecord<est_GaussianKernel, ets_ScalarRelation> {
//    public:
//     FACE_CLASS_ID(est_GaussianKernel)
//     template <typename Self, typename Visitor>
//     static void forFields(Self& selfA, const Visitor& visitA) {
//       visitA("sigma = ", selfA.sigma);
//     }
//
//     float sigma = 1;
//   };
//
// In text form, each field stands on a line of its own after the label. The
// blanks at the end of a label only line up the values; readers do without.

constexpr int32 est_version = 100;

struct est_FieldWriter {
  template <typename T>
  void operator()(const std::string& labelA, const T& fieldA) const {
    if (out.isText()) out << labelA.c_str();
    out << fieldA;
    if (out.isText()) out << "\n";
  }

  esm_OutStream& out;
};

struct est_FieldReader {
  template <typename T>
  void operator()(const std::string& labelA, T& fieldA) const {
    const std::string label =
        labelA.substr(0, labelA.find_last_not_of(' ') + 1);
    ebs_readField(in, label.c_str(), fieldA);
  }

  esm_InStream& in;
};

// What most records have in common as objects.
template <typename Self, typename Base = ebs_Object>
class est_TmplRecord : public Base {
 public:
  ebs_Object& operator=(const ebs_Object& objectA) override {
    return static_cast<Self&>(*this) = ebs_convert<Self>(objectA);
  }
  esm_OutStream& write(esm_OutStream& outA) const override {
    ebs_Object::write(outA);
    ebs_writeVersion(outA, Self::staticClassId(), est_version, true);
    Self::forFields(static_cast<const Self&>(*this), est_FieldWriter{outA});
    return outA;
  }
  esm_InStream& read(esm_InStream& inA) override {
    ebs_Object::read(inA);
    ebs_version(inA, Self::staticClassId(), est_version, true);
    Self::forFields(static_cast<Self&>(*this), est_FieldReader{inA});
    return inA;
  }
};

// Working memory of an object: a copy gets none of it, and what is assigned to
// keeps its own.
template <typename T>
class est_Temporary : public T {
 public:
  est_Temporary() = default;
  est_Temporary(const est_Temporary&) : T() {}
  est_Temporary& operator=(const est_Temporary&) { return *this; }
};

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_RECORD_H_
