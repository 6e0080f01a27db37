#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STRING_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STRING_H_

#include <cstring>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

// A std::string that pointers can share and that reads and writes itself.
// Converts from and to std::string; a null pointer gives the empty string.
// Comparisons go by unsigned bytes, as those of std::string do.
class ebs_String : public ert_RefCounter {
 public:
  ebs_String() = default;
  ebs_String(const char* textA) : textE(textA == nullptr ? "" : textA) {}
  ebs_String(std::string textA) : textE(std::move(textA)) {}

  FACE_STATIC_CLASS_ID(ebs_String)
  const ebs_ClassId& classId() const { return staticClassId(); }

  operator const std::string&() const { return textE; }
  const std::string& str() const { return textE; }
  const char* c_str() const { return textE.c_str(); }
  int32 length() const { return static_cast<int32>(textE.size()); }

  void clear() { textE.clear(); }
  [[gnu::format(printf, 2, 3)]] ebs_String& format(const char* formatA, ...);

  ebs_String& operator+=(const ebs_String& stringA) {
    textE += stringA.textE;
    return *this;
  }
  ebs_String& operator+=(char charA) {
    textE += charA;
    return *this;
  }

  // Where the text first occurs from startA on.
  bool find(const ebs_String& subStringA, int32& positionA, int32 startA) const;
  bool contains(const ebs_String& subStringA) const {
    return textE.find(subStringA.textE) != std::string::npos;
  }
  // These take at most what there is, and nothing beyond the end.
  ebs_String substring(int32 positionA, int32 countA = 0x7fffffff) const;
  ebs_String& remove(int32 positionA, int32 countA);
  // Raises beyond the end.
  ebs_String& insert(int32 positionA, const ebs_String& subStringA);
  // Every occurrence; an empty text has none.
  ebs_String& replace(const ebs_String& oldA, const ebs_String& newA);
  ebs_String& toLower();

  // In quotes, which the text itself then cannot hold, or with a zero at the
  // end in binary forms.
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);
  // The characters alone.
  esm_OutStream& writeRaw(esm_OutStream& outA) const;
  // The next word.
  esm_InStream& readToken(esm_InStream& inA);
  // The rest of the line, without carriage returns.
  esm_InStream& readLine(esm_InStream& inA);
  // From the next character that is not blank up to the delimiter, which stays.
  esm_InStream& readUntil(esm_InStream& inA, char delimiterA);

 private:
  std::string textE;
};

using ert_String = ebs_String;
using ebs_StringPtr = ert_TmplPtr<ebs_String>;

inline bool operator==(const ebs_String& aA, const ebs_String& bA) {
  return aA.str() == bA.str();
}
inline bool operator!=(const ebs_String& aA, const ebs_String& bA) {
  return aA.str() != bA.str();
}
inline bool operator<(const ebs_String& aA, const ebs_String& bA) {
  return aA.str() < bA.str();
}
inline bool operator>(const ebs_String& aA, const ebs_String& bA) {
  return aA.str() > bA.str();
}
inline ebs_String operator+(ebs_String aA, const ebs_String& bA) {
  return aA += bA;
}

inline bool ert_strEqual(const char* aA, const char* bA) {
  return std::strcmp(aA, bA) == 0;
}

[[gnu::format(printf, 1, 2)]] ebs_String ebs_format(const char* formatA, ...);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STRING_H_
