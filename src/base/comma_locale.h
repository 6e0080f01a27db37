#ifndef BASE_COMMA_LOCALE_H_
#define BASE_COMMA_LOCALE_H_

#include <locale.h>

#include <locale>

namespace base {

// While it lives, the host's language writes decimal commas: in C for this
// thread, in C++ for all streams that are made. Brings such a language along,
// as few machines have one installed.
class CommaLocale {
 public:
  CommaLocale();
  ~CommaLocale();
  CommaLocale(const CommaLocale&) = delete;
  CommaLocale& operator=(const CommaLocale&) = delete;

 private:
  const locale_t locale_;
  const locale_t previous_;
  const std::locale previous_of_streams_;
};

}  // namespace base

#endif  // BASE_COMMA_LOCALE_H_
