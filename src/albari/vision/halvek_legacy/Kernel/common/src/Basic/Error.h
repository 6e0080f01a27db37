#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ERROR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ERROR_H_

#include <cstdarg>
#include <exception>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Every failure of the library is thrown as one of these, by value. The text
// begins with the error's class, then the signature of the function that
// failed:
//
//   throw ert_RangeError("float eim_Image::pixel( int32 xA ): no %i", xA);
class ert_Error : public std::exception {
 public:
  ert_Error() = default;
  [[gnu::format(printf, 2, 3)]] explicit ert_Error(const char* formatA, ...);

  virtual const char* className() const { return "ert_Error"; }
  const char* text() const { return textE.c_str(); }
  const char* what() const noexcept override { return textE.c_str(); }

 protected:
  void setMessage(const char* formatA, va_list argumentsA);

 private:
  std::string textE;
};

#define FACE_ERROR_KIND(Kind, Base)                                         \
  class Kind : public Base {                                                \
   public:                                                                  \
    Kind() = default;                                                       \
    [[gnu::format(printf, 2, 3)]] explicit Kind(const char* formatA, ...) { \
      va_list arguments;                                                    \
      va_start(arguments, formatA);                                         \
      setMessage(formatA, arguments);                                       \
      va_end(arguments);                                                    \
    }                                                                       \
    const char* className() const override { return #Kind; }                \
  }

FACE_ERROR_KIND(ert_RangeError, ert_Error);
FACE_ERROR_KIND(ert_NotImplementedError, ert_Error);

// Of streams and files.
FACE_ERROR_KIND(esm_Error, ert_Error);
FACE_ERROR_KIND(esm_AccessError, esm_Error);
FACE_ERROR_KIND(esm_HandleError, esm_Error);
FACE_ERROR_KIND(esm_NotFoundError, esm_Error);
FACE_ERROR_KIND(esm_BoundsError, esm_Error);

#undef FACE_ERROR_KIND

// Checks what a function needs, and names it where that is missing:
//
//   constexpr ert_Require require{"void vlf_Specs::init() const"};
//   require(width > 0, "patch size is empty");
struct ert_Require {
  void operator()(bool isFineA, const char* faultA) const {
    if (!isFineA) throw ert_Error("%s:\n%s", signature, faultA);
  }
  const char* signature;
};

// Reports what the library can live with, and goes on: it never throws.
[[gnu::format(printf, 1, 2)]] void ert_warn(const char* formatA, ...);

// Who gets the warnings of this build: by default the log, null for nobody. Set
// it before the library is used.
using ert_WarningHandler = void (*)(const char* textA);
void ert_setWarningHandler(ert_WarningHandler handlerA);

// printf into a string of any length.
std::string ert_formatText(const char* formatA, va_list argumentsA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ERROR_H_
