#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OutStream.h"

#include <cstdio>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "base/classic_locale.h"

FACE_NAMESPACE_BEGIN

void esm_OutStream::setIOType(esm_IOType ioTypeA) {
  ioTypeE = ioTypeA;
  indentationE = 0;
  atLineStartE = true;
}

bool esm_OutStream::tryPut(uint8 byteA) {
  if (isText() && atLineStartE && byteA != '\n') {
    for (int32 i = 0; i < indentationE; ++i) {
      if (!_put('\t')) return false;
    }
  }
  atLineStartE = byteA == '\n';
  return _put(byteA);
}

void esm_OutStream::put(uint8 byteA) {
  if (!tryPut(byteA)) {
    throw ert_Error(
        "void esm_OutStream::put( uint8 byteA ): could not write byte");
  }
}

void esm_OutStream::endl() {
  put('\n');
  sync();
}

void esm_OutStream::write(const char* stringA) {
  for (const char* c = stringA; *c != '\0'; ++c) {
    if (!tryPut(static_cast<uint8>(*c))) {
      throw ert_Error(
          "void esm_OutStream::write( const char* stringA ): could not write "
          "string '%s'",
          stringA);
    }
  }
}

void esm_OutStream::write(char charA) {
  if (!tryPut(static_cast<uint8>(charA))) {
    throw ert_Error(
        "void esm_OutStream::write( char charA ): could not write character "
        "'%c'",
        charA);
  }
}

template <typename T>
void esm_OutStream::writeNumber(T valueA, const char* formatA,
                                const char* typeA) {
  bool written = true;
  if (isText()) {
    const base::ClassicLocale classic;
    char text[32];
    std::snprintf(text, sizeof(text), formatA, valueA);
    for (const char* c = text; *c != '\0' && written; ++c) {
      written = tryPut(static_cast<uint8>(*c));
    }
  } else {
    written = _write(&valueA, sizeof(valueA)) == sizeof(valueA);
  }
  if (!written) {
    throw ert_Error("void esm_OutStream::write( %s %sA ): could not write %s",
                    typeA, typeA, sizeof(T) == 1 ? typeA : "binary value");
  }
}

void esm_OutStream::write(bool boolA) {
  if (isText()) {
    write(boolA ? "true" : "false");
  } else {
    writeNumber<uint8>(boolA, "", "bool");
  }
}

void esm_OutStream::write(int8 int8A) { writeNumber(int8A, "%i", "int8"); }

void esm_OutStream::write(uint8 uint8A) { writeNumber(uint8A, "%u", "uint8"); }

void esm_OutStream::write(int16 int16A) { writeNumber(int16A, "%i", "int16"); }

void esm_OutStream::write(uint16 uint16A) {
  writeNumber(uint16A, "%u", "uint16");
}

void esm_OutStream::write(int32 int32A) { writeNumber(int32A, "%i", "int32"); }

void esm_OutStream::write(uint32 uint32A) {
  writeNumber(uint32A, "%u", "uint32");
}

void esm_OutStream::write(int64 int64A) {
  writeNumber(int64A, "%lli", "int64");
}

void esm_OutStream::write(float floatA) { writeNumber(floatA, "%g", "float"); }

void esm_OutStream::write(double doubleA) {
  writeNumber(doubleA, "%g", "double");
}

void esm_OutStream::writeHex(uint32 uint32A) {
  writeNumber(uint32A, "0X%X", "uint32");
}

void esm_OutStream::writeBlock(const void* blockA, int64 sizeA) {
  const int64 written = _write(blockA, sizeA);
  if (written != sizeA) {
    throw ert_Error(
        "void esm_OutStream::writeBlock( const void* blockA, int64 sizeA ): "
        "could only write %lli of %lli bytes",
        written, sizeA);
  }
}

int64 esm_OutStream::_write(const void* bufA, int64 sizeA) {
  const uint8* const bytes = static_cast<const uint8*>(bufA);
  int64 written = 0;
  while (written < sizeA && _put(bytes[written])) ++written;
  return written;
}

FACE_NAMESPACE_END
