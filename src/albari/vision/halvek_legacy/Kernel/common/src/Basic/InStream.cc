/*
 * Turns the bytes of a stream into tokens, numbers and blocks, in text or binary form. setIOType()
 * settles the form, by detection if asked, and the reads of numbers and booleans then branch on
 * isText(). Text goes byte by byte through get() and putBack(), which keep the count of line feeds
 * that raiseParseError() turns into a line number. Numbers in text share readMinus() and
 * readDigits(). Before setIOType() has run, the form is esm_IO_DETECT, which counts as binary.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/InStream.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kMaxQuotedLength = 63;

struct ImageForm {
  const char* extension;
  esm_IOType ioType;
};

// Extensions stand here in lower case, as detectIOType() compares them with one in lower case. A
// match decides without a look at the content.
constexpr ImageForm kImageForms[] = {
    {"bmp", esm_IO_BMP},   {"gif", esm_IO_GIF},  {"ico", esm_IO_BMP},
    {"jpeg", esm_IO_JPEG}, {"jpg", esm_IO_JPEG}, {"pcx", esm_IO_PCX},
    {"pgm", esm_IO_PGM},   {"png", esm_IO_PNG},  {"pnm", esm_IO_PNM},
    {"ppm", esm_IO_PPM},   {"tga", esm_IO_TGA},  {"tif", esm_IO_TIFF},
    {"tiff", esm_IO_TIFF},
};

// Of the byte in a number of that base; -1 if it ends the number.
int32 digitValue(uint8 byteA, int32 baseA) {
  int32 value = -1;
  if (byteA >= '0' && byteA <= '9') value = byteA - '0';
  if (byteA >= 'a' && byteA <= 'f') value = byteA - 'a' + 10;
  if (byteA >= 'A' && byteA <= 'F') value = byteA - 'A' + 10;
  // This also ends a decimal number at a letter: 'e' has the value 14, which is not below 10, so
  // an exponent is left for read( double& ).
  return value < baseA ? value : -1;
}

}  // namespace

void esm_InStream::setIOType(esm_IOType ioTypeA) {
  // Detection only ever sets this flag, so it has to be cleared first.
  isOldBinaryE = false;
  ioTypeE = ioTypeA == esm_IO_DETECT ? detectIOType() : ioTypeA;
  lineFeedsE = 0;
}

esm_IOType esm_InStream::detectIOType() {
  if (fileName() != nullptr) {
    const std::string extension = esm_lowerCaseExtension(fileName());
    for (const ImageForm& form : kImageForms) {
      if (extension == form.extension) return form.ioType;
    }
  }
  // Only peeks, so that the bytes that tell the form are still there for the first read.
  uint8 start[8] = {};
  const int64 size = _peek(start, sizeof(start));
  const auto startsWith = [&](const char* bytesA, int64 sizeA) {
    return size >= sizeA && std::memcmp(start, bytesA, sizeA) == 0;
  };
  // Has to come before the test for a zero byte, which the cleared buffer of an empty stream would
  // pass.
  if (size == 0) return esm_IO_TEXT;
  if (start[0] == 0) return static_cast<esm_IOType>(start[1]);
  // Old files begin with 1, 2 or 3 for the forms 3, 4 and 5.
  if (start[0] <= 3) {
    isOldBinaryE = true;
    return static_cast<esm_IOType>(start[0] + 2);
  }
  // Text may begin with these letters, too, so the seventh byte must be zero as well.
  if (startsWith("BM", 2) && size > 6 && start[6] == 0) return esm_IO_BMP;
  if (startsWith("II*\0", 4) || startsWith("MM\0*", 4)) return esm_IO_TIFF;
  return esm_IO_TEXT;
}

uint8 esm_InStream::get() {
  const uint8 byte = _get();
  if (byte == '\n') ++lineFeedsE;
  return byte;
}

void esm_InStream::putBack(uint8 byteA) {
  _putBack(byteA);
  if (byteA == '\n') --lineFeedsE;
}

void esm_InStream::skip(const char* blanksA, const char* commentsA) {
  // The test for 0 is needed because strchr() also finds the zero that ends a string. At the end
  // of the data the loop would otherwise take it for a comment and never stop.
  for (uint8 next = _peek(); next != 0; next = _peek()) {
    if (std::strchr(commentsA, next) != nullptr) {
      skipLine();
    } else if (std::strchr(blanksA, next) != nullptr) {
      get();
    } else {
      return;
    }
  }
}

void esm_InStream::skipLine() {
  while (!eof() && _peek() != '\n') get();
}

bool esm_InStream::accept(const char* tokenA) {
  skipBlanksAndComments();
  for (const char* c = tokenA; *c != '\0'; ++c) {
    // On "trap", "true" fails at the third character, and 'r' and 't' go back in this order.
    // Blanks and comments skipped before them stay skipped.
    if (_peek() != static_cast<uint8>(*c)) {
      while (c != tokenA) putBack(static_cast<uint8>(*--c));
      return false;
    }
    get();
  }
  return true;
}

bool esm_InStream::lookAhead(const char* tokenA) {
  if (!accept(tokenA)) return false;
  for (size_t i = std::strlen(tokenA); i > 0; --i) {
    putBack(static_cast<uint8>(tokenA[i - 1]));
  }
  return true;
}

void esm_InStream::expect(const char* tokenA) {
  if (accept(tokenA)) return;
  const std::string found = readSymbol(kMaxQuotedLength, "\r\n");
  raiseParseError("reading  '%s'\nexpected '%s'", found.c_str(), tokenA);
}

std::string esm_InStream::readSymbol(int32 maxLengthA,
                                     const char* delimitersA) {
  std::string symbol;
  while (static_cast<int32>(symbol.size()) < maxLengthA) {
    const uint8 next = _peek();
    // A zero byte within the data belongs to the symbol. It must not reach strchr(), which would
    // find it in any list of delimiters.
    const bool ends =
        next == 0 ? eof() : std::strchr(delimitersA, next) != nullptr;
    if (ends) break;
    symbol += static_cast<char>(get());
  }
  return symbol;
}

std::string esm_InStream::peekSymbol(int32 maxLengthA,
                                     const char* delimitersA) {
  const std::string symbol = readSymbol(maxLengthA, delimitersA);
  for (auto c = symbol.rbegin(); c != symbol.rend(); ++c) {
    putBack(static_cast<uint8>(*c));
  }
  return symbol;
}

void esm_InStream::read(char& charA) { charA = static_cast<char>(get()); }

void esm_InStream::read(bool& boolA) {
  if (!isText()) {
    boolA = get() != 0;
  } else if (accept("true") || accept("TRUE") || accept("1")) {
    boolA = true;
  } else if (accept("false") || accept("FALSE") || accept("0")) {
    boolA = false;
  } else {
    throw esm_Error(
        "bool esm_InStream::readBoolAscii( bool& boolA ): could not read "
        "boolean from stream");
  }
}

template <typename T>
void esm_InStream::readBinary(T& valueA, const char* typeA) {
  if (_read(&valueA, sizeof(T)) != sizeof(T)) {
    // Clears what a partial read may have left in the value before the error is raised.
    valueA = 0;
    raiseParseError(
        "void esm_InStream::read( %s& %sA ): could not read binary value",
        typeA, typeA);
  }
}

// The digits of a number. Beyond what 64 bits hold they are only counted.
struct esm_InStream::Digits {
  uint64 value = 0;
  int32 base = 10;
  // Digits that went into the value, leading zeros included. They tell the place of a fraction:
  // "05" has the value 5 and two digits, so 0.05.
  int32 kept = 0;
  int32 cut = 0;
};

bool esm_InStream::readMinus() {
  skipBlanksAndComments();
  const uint8 sign = _peek();
  if (sign == '-' || sign == '+') get();
  return sign == '-';
}

esm_InStream::Digits esm_InStream::readDigits() {
  Digits digits;
  // A leading zero is taken first to see whether an x follows. "0x1F" then gives 1 * 16 + 15 = 31,
  // and a plain "0" is complete as it is.
  if (_peek() == '0') {
    get();
    ++digits.kept;
    if (_peek() == 'x' || _peek() == 'X') {
      get();
      digits.base = 16;
    }
  }
  for (int32 digit = digitValue(_peek(), digits.base); digit >= 0;
       digit = digitValue(_peek(), digits.base)) {
    get();
    // Below this limit another digit fits even in base 16: (2^60 - 1) * 16 + 15 is 2^64 - 1, the
    // largest value.
    if (digits.value < uint64{1} << 60) {
      digits.value = digits.value * digits.base + digit;
      ++digits.kept;
    } else {
      ++digits.cut;
    }
  }
  return digits;
}

template <typename T>
void esm_InStream::readInteger(T& valueA, const char* typeA) {
  if (!isText()) {
    readBinary(valueA, typeA);
    return;
  }
  const bool minus = readMinus();
  if (minus && std::is_unsigned_v<T>) {
    valueA = 0;
    return;
  }
  const uint64 value = readDigits().value;
  // Negated without a sign, where wrapping around is well defined, so that even the lowest int64
  // can be read.
  valueA = static_cast<T>(minus ? 0 - value : value);
}

void esm_InStream::read(int8& int8A) {
  if (isText()) {
    readInteger(int8A, "int8");
  } else {
    int8A = static_cast<int8>(get());
  }
}

void esm_InStream::read(uint8& uint8A) {
  if (isText()) {
    readInteger(uint8A, "uint8");
  } else {
    uint8A = get();
  }
}

void esm_InStream::read(int16& int16A) { readInteger(int16A, "int16"); }

void esm_InStream::read(uint16& uint16A) { readInteger(uint16A, "uint16"); }

void esm_InStream::read(int32& int32A) { readInteger(int32A, "int32"); }

void esm_InStream::read(uint32& uint32A) { readInteger(uint32A, "uint32"); }

void esm_InStream::read(int64& int64A) { readInteger(int64A, "int64"); }

void esm_InStream::read(float& floatA) {
  if (!isText()) {
    readBinary(floatA, "float");
    return;
  }
  double value;
  read(value);
  floatA = static_cast<float>(value);
}

void esm_InStream::read(double& doubleA) {
  if (!isText()) {
    readBinary(doubleA, "double");
    return;
  }
  const bool minus = readMinus();
  const Digits whole = readDigits();
  double value = static_cast<double>(whole.value);
  if (whole.base == 10) {
    // Puts back the size of the digits that were cut. A 1 with 20 zeros is kept as 10^19 with one
    // digit cut, and 10^19 * 10 gives 10^20.
    value *= std::pow(10.0, whole.cut);
    if (_peek() == '.') {
      get();
      const Digits fraction = readDigits();
      // In "2.05" the fraction has the value 5 and two digits, which adds 5 * 0.01. Digits cut
      // from a fraction are too small to matter.
      value +=
          static_cast<double>(fraction.value) * std::pow(0.1, fraction.kept);
    }
    if (_peek() == 'e' || _peek() == 'E') {
      get();
      int32 exponent;
      read(exponent);
      value *= std::pow(10.0, exponent);
    }
  }
  // The sign comes last so that it covers the fraction, too, as in "-0.5".
  doubleA = minus ? -value : value;
}

void esm_InStream::readBlock(void* blockA, int64 sizeA) {
  const int64 size = _read(blockA, sizeA);
  if (size == sizeA) return;
  // Clears the part that was not filled, so that a caller who catches the error finds no stray
  // bytes.
  std::memset(static_cast<uint8*>(blockA) + size, 0, sizeA - size);
  raiseParseError(
      "void esm_InStream::readBlock( void* blockA, int64 sizeA ): could only "
      "read %lli of %lli bytes",
      size, sizeA);
}

int32 esm_InStream::readCount(int64 elementSizeA) {
  // In text, even the shortest element comes with a separator.
  const int64 elementSize = isText() ? 2 : elementSizeA;
  int32 count;
  read(count);
  // Divides instead of multiplying, which cannot overflow: with 100 bytes left and elements of 4
  // bytes, 25 pass and 26 raise. The element size must therefore not be 0 in binary form.
  if (count < 0 || count > remaining() / elementSize) {
    raiseParseError(
        "int32 esm_InStream::readCount( int64 elementSizeA ): no room for %i "
        "elements in the remaining %lli bytes",
        count, remaining());
  }
  return count;
}

int64 esm_InStream::remaining() const {
  // Never negative, even if the length is less than the position.
  return std::max<int64>(length() - tellg(), 0);
}

void esm_InStream::raiseParseError(const char* formatA, ...) const {
  va_list arguments;
  va_start(arguments, formatA);
  const std::string message = ert_formatText(formatA, arguments);
  va_end(arguments);
  std::string place = "esm_InStream parse error";
  if (fileName() != nullptr)
    place += " in file '" + std::string(fileName()) + "'";
  if (isText()) {
    place += (fileName() != nullptr ? ", line " : " in line ") +
             std::to_string(lineFeedsE + 1);
  }
  // The texts are passed as arguments, since a percent sign in a file name or a quoted token must
  // not act as a format.
  throw ert_Error("%s:\n%s\n", place.c_str(), message.c_str());
}

FACE_NAMESPACE_END
