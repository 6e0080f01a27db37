/*
 * Builds a small glibc locale with decimal commas, installs it for the calling thread, and gives
 * C++ streams a matching facet. The destructor undoes both.
 */
#include "base/comma_locale.h"

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "base/check.h"
#include "gtest/gtest.h"

namespace base {
namespace {

// What glibc keeps of a language's numbers: six values, and where each begins.
constexpr std::string_view kNumbers(
    "\x14\x11\x03\x20\x06\0\0\0\x20\0\0\0\x22\0\0\0\x24\0\0\0\x28\0\0\0"
    "\x2c\0\0\0\x30\0\0\0"
    ",\0.\0\3\3\0\0,\0\0\0.\0\0\0UTF-8\0",
    54);

struct Punctuation : std::numpunct<char> {
  char do_decimal_point() const override { return ','; }
  char do_thousands_sep() const override { return '.'; }
  std::string do_grouping() const override { return "\3"; }
};

locale_t LoadLocale() {
  const std::filesystem::path folder =
      testing::TempDir() + "locales" + std::to_string(getpid());
  std::filesystem::create_directories(folder / "comma");
  // The temporary stream closes at the end of this statement, so the file is complete before
  // newlocale reads it.
  std::ofstream(folder / "comma" / "LC_NUMERIC", std::ios::binary) << kNumbers;
  // glibc searches this folder for "comma" instead of the system's own.
  setenv("LOCPATH", folder.c_str(), 1);
  const locale_t locale =
      newlocale(LC_NUMERIC_MASK, "comma", static_cast<locale_t>(nullptr));
  unsetenv("LOCPATH");
  std::filesystem::remove_all(folder);
  CHECK(locale != nullptr);
  return locale;
}

}  // namespace

// Members initialize in declaration order, so locale_ is loaded before uselocale takes it. The
// std::locale owns the new facet.
CommaLocale::CommaLocale()
    : locale_(LoadLocale()),
      previous_(uselocale(locale_)),
      previous_of_streams_(std::locale::global(
          std::locale(std::locale::classic(), new Punctuation))) {}

CommaLocale::~CommaLocale() {
  std::locale::global(previous_of_streams_);
  uselocale(previous_);
  // Comes after uselocale, since a locale must not be freed while the thread uses it.
  freelocale(locale_);
}

}  // namespace base
