#ifndef BASE_COMMA_LOCALE_H_
#define BASE_COMMA_LOCALE_H_

#include <locale.h>

namespace base {

// While it lives, this thread belongs to a host whose language writes decimal
// commas. Brings such a language along, as few machines have one installed.
class CommaLocale {
 public:
  CommaLocale();
  ~CommaLocale();
  CommaLocale(const CommaLocale&) = delete;
  CommaLocale& operator=(const CommaLocale&) = delete;

 private:
  const locale_t locale_;
  const locale_t previous_;
};

}  // namespace base

#endif  // BASE_COMMA_LOCALE_H_
