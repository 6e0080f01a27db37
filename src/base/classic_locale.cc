/*
 * Switches the calling thread to a shared "C" locale and back to the one it had.
 */
#include "base/classic_locale.h"

namespace base {
namespace {

// Made once and never freed, as any thread may be using it.
locale_t Classic() {
  static const locale_t classic =
      newlocale(LC_ALL_MASK, "C", static_cast<locale_t>(nullptr));
  return classic;
}

}  // namespace

ClassicLocale::ClassicLocale() : previous_(uselocale(Classic())) {}
ClassicLocale::~ClassicLocale() { uselocale(previous_); }

}  // namespace base
