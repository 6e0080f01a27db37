#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RECORD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RECORD_H_

#include <limits>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// A record is an object that lists its fields once, in the order in which files
// hold them, and is copied, compared, written and read by that list:
//
//   class est_GaussianKernel
//       : public ebs_TmplRecord<est_GaussianKernel, ets_ScalarRelation> {
//    public:
//     FACE_CLASS_ID(est_GaussianKernel)
//     static constexpr ebs_RecordTraits kRecord{100};  // Version 1.00.
//     template <typename Self, typename Visitor>
//     static void forFields(Self& selfA, const Visitor& visitA) {
//       visitA("sigma = ", selfA.sigma);
//     }
//
//     float sigma = 1;
//   };
//
// In text, each field stands on a line of its own after its label. The blanks
// at the end of a label only line up the values; readers do without. A field
// that came with a later version names it, and keeps its value when older data
// is read:
//
//       visitA("offset = ", selfA.offset, 101);

// What differs between the files of records, and how they are equal.
enum ebs_RecordFlag : uint32 {
  // The version in text is "1.00\n" without flags, "1.00 " with a blank,
  // "est_LDA version = 1.00\n" with the name and "est_LDA version = 1.00 \n"
  // with both. Readers take all of them. With a blank, "1.5" is 1.05,
  // else 1.50.
  ebs_REC_NAME = 1,
  ebs_REC_BLANK = 2,
  // Text has the fields in braces. Readers take them in any order and do
  // without any of them; their labels end in "=".
  ebs_REC_BRACES = 4,
  // Equal are objects that the base takes for equal and whose fields are. Else
  // the base decides alone.
  ebs_REC_COMPARE = 8,
};

struct ebs_RecordTraits {
  constexpr bool has(ebs_RecordFlag flagA) const { return flags & flagA; }

  int32 version;
  uint32 flags = 0;
};

void ebs_writeVersion(esm_OutStream& outA, const ebs_ClassId& cidA,
                      const ebs_RecordTraits& traitsA);
// The version of the data. Raises if it is newer than the record's.
int32 ebs_version(esm_InStream& inA, const ebs_ClassId& cidA,
                  const ebs_RecordTraits& traitsA);

// Visitors of fields, also for classes that are no records but store fields in
// the same way.
struct ebs_FieldWriter {
  template <typename T>
  void operator()(const char* labelA, const T& fieldA, int32 = 0) const {
    if (out.isText()) {
      out << labelA << fieldA << "\n";
    } else {
      out << fieldA;
    }
  }

  esm_OutStream& out;
};

struct ebs_FieldReader {
  template <typename T>
  void operator()(const char* labelA, T& fieldA, int32 sinceA = 0) const {
    if (version < sinceA) return;
    expectLabel(labelA);
    in >> fieldA;
  }
  void expectLabel(const char* labelA) const;

  esm_InStream& in;
  int32 version = std::numeric_limits<int32>::max();  // Of the data.
};

// Reads the field whose label comes next, if it is one of those visited.
class ebs_BracedFieldReader {
 public:
  explicit ebs_BracedFieldReader(esm_InStream& inA);

  template <typename T>
  void operator()(const char* labelA, T& fieldA, int32 = 0) const {
    if (acceptLabel(labelA)) inE >> fieldA;
  }
  // Raises if there was none.
  void requireFound() const;

 private:
  bool acceptLabel(const char* labelA) const;

  esm_InStream& inE;
  const std::string keyE;
  mutable bool foundE = false;
};

template <typename Record>
bool ebs_equalFields(const Record& aA, const Record& bA) {
  std::vector<const void*> fieldsOfB;
  Record::forFields(bA, [&](const char*, const auto& fieldA, auto...) {
    fieldsOfB.push_back(&fieldA);
  });
  auto next = fieldsOfB.begin();
  bool equal = true;
  Record::forFields(aA, [&](const char*, const auto& fieldA, auto...) {
    const auto* const other = static_cast<decltype(&fieldA)>(*next++);
    equal = equal && fieldA == *other;
  });
  return equal;
}

// The base may be any class of objects, another record, too, whose version and
// fields then come first.
//
// A record takes any object by copy(). To assign one with "=", it needs
//
//   using ebs_TmplRecord::operator=;
template <typename Self, typename Base = ebs_Object>
class ebs_TmplRecord : public Base {
 public:
  // For records that say nothing else.
  static constexpr ebs_RecordTraits kRecord{100};
  template <typename Record, typename Visitor>
  static void forFields(Record&, const Visitor&) {}

  ebs_Object& operator=(const ebs_Object& objectA) override {
    return self() = ebs_convert<Self>(objectA);
  }
  bool operator==(const ebs_Object& objectA) const override {
    if (!Base::operator==(objectA)) return false;
    if constexpr (Self::kRecord.has(ebs_REC_COMPARE)) {
      const Self* const other = ebs_cast<Self>(objectA);
      return other != nullptr && ebs_equalFields(self(), *other);
    }
    return true;
  }
  esm_OutStream& write(esm_OutStream& outA) const override {
    Base::write(outA);
    writeOwn(outA);
    return outA;
  }
  esm_InStream& read(esm_InStream& inA) override {
    Base::read(inA);
    readOwn(inA);
    return inA;
  }

 protected:
  // Version and fields without those of the base.
  void writeOwn(esm_OutStream& outA) const {
    constexpr bool kBraces = Self::kRecord.has(ebs_REC_BRACES);
    ebs_writeVersion(outA, Self::staticClassId(), Self::kRecord);
    if (kBraces && outA.isText()) {
      outA << "{\n";
      outA.indent();
    }
    Self::forFields(self(), ebs_FieldWriter{outA});
    if (kBraces && outA.isText()) {
      outA.unindent();
      outA << "}\n";
    }
  }
  void readOwn(esm_InStream& inA) {
    const int32 version =
        ebs_version(inA, Self::staticClassId(), Self::kRecord);
    if (!Self::kRecord.has(ebs_REC_BRACES) || !inA.isText()) {
      Self::forFields(self(), ebs_FieldReader{inA, version});
      return;
    }
    inA.expect("{");
    while (!inA.accept("}")) {
      const ebs_BracedFieldReader reader(inA);
      Self::forFields(self(), reader);
      reader.requireFound();
    }
  }

 private:
  Self& self() { return static_cast<Self&>(*this); }
  const Self& self() const { return static_cast<const Self&>(*this); }
};

// Working memory of an object: a copy gets none of it, and what is assigned to
// keeps its own.
template <typename T>
class ebs_Temporary : public T {
 public:
  ebs_Temporary() = default;
  ebs_Temporary(const ebs_Temporary&) : ebs_Temporary() {}
  ebs_Temporary& operator=(const ebs_Temporary&) { return *this; }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RECORD_H_
