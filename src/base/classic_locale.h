#ifndef BASE_CLASSIC_LOCALE_H_
#define BASE_CLASSIC_LOCALE_H_

#include <locale.h>

namespace base {

// While it lives, the C library's functions write and read numbers with a
// decimal point in this thread, whatever language the host has chosen:
//
//   const ClassicLocale classic;
//   snprintf(text, sizeof(text), "%g", 0.5);  // "0.5", never "0,5".
class ClassicLocale {
 public:
  ClassicLocale();
  ~ClassicLocale();
  ClassicLocale(const ClassicLocale&) = delete;
  ClassicLocale& operator=(const ClassicLocale&) = delete;

 private:
  const locale_t previous_;
};

}  // namespace base

#endif  // BASE_CLASSIC_LOCALE_H_
