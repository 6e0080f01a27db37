/*
 * Edits, formats, reads and writes the text that ebs_String keeps in a std::string. Positions are
 * int32 and are checked here where std::string would throw for one past the end. The stored form
 * depends on the stream: quotes in text, a closing zero in binary, and read() relies on exactly
 * what write() puts there.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

#include <cctype>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

ebs_String& ebs_String::format(const char* formatA, ...) {
  va_list arguments;
  va_start(arguments, formatA);
  // The new text is complete before it replaces the old one, so the arguments may point into this
  // string.
  textE = ert_formatText(formatA, arguments);
  va_end(arguments);
  return *this;
}

bool ebs_String::find(const ebs_String& subStringA, int32& positionA,
                      int32 startA) const {
  // positionA is set only on success; a failed search leaves the caller's value.
  const size_t position = textE.find(subStringA.textE, startA);
  if (position == std::string::npos) return false;
  positionA = static_cast<int32>(position);
  return true;
}

ebs_String ebs_String::substring(int32 positionA, int32 countA) const {
  // substr throws for a position past the end, hence the test. The length itself is allowed and
  // gives an empty string.
  return positionA > length() ? "" : textE.substr(positionA, countA);
}

ebs_String& ebs_String::remove(int32 positionA, int32 countA) {
  if (positionA <= length()) textE.erase(positionA, countA);
  return *this;
}

ebs_String& ebs_String::insert(int32 positionA, const ebs_String& subStringA) {
  if (positionA > length()) {
    throw ert_RangeError(
        "ert_TmplString< T >& ert_TmplString< T >::insert( int32 positionA, "
        "const T* subCStringA ): insertion past end of string at position %i;"
        "*this: '%s', subString: '%s', length = %i",
        positionA, c_str(), subStringA.c_str(), length());
  }
  textE.insert(positionA, subStringA.textE);
  return *this;
}

ebs_String& ebs_String::replace(const ebs_String& oldA,
                                const ebs_String& newA) {
  // An empty text would be found at every position, and the loop would not end.
  if (oldA.length() == 0) return *this;
  // The search goes on behind the inserted text. With "ab" replaced by "abab", a match at 0
  // continues at 4, so the new text is not replaced again.
  for (size_t at = textE.find(oldA.textE); at != std::string::npos;
       at = textE.find(oldA.textE, at + newA.length())) {
    textE.replace(at, oldA.length(), newA.textE);
  }
  return *this;
}

ebs_String& ebs_String::toLower() {
  for (char& c : textE) {
    // tolower is undefined for negative values, which a plain char above 127 may have.
    c = static_cast<char>(std::tolower(static_cast<uint8>(c)));
  }
  return *this;
}

esm_OutStream& ebs_String::write(esm_OutStream& outA) const {
  // A quote would end the text for readers.
  if (outA.isText()) {
    // Works on a copy, as the string itself is const. The text a"b is stored as "a'b" and reads
    // back with the single quote.
    return ebs_String(*this).replace("\"", "'").writeRaw(outA << '"') << '"';
  }
  return outA << c_str() << '\0';
}

esm_InStream& ebs_String::read(esm_InStream& inA) {
  if (inA.isText()) inA.expect("\"");
  const uint8 end = inA.isText() ? '"' : '\0';
  clear();
  // The end of the data closes the string as well, without an error, so callers that need the rest
  // must test eof() themselves.
  while (!inA.eof()) {
    const uint8 next = inA.get();
    if (next == end) break;
    textE += static_cast<char>(next);
  }
  return inA;
}

esm_OutStream& ebs_String::writeRaw(esm_OutStream& outA) const {
  return outA << c_str();
}

esm_InStream& ebs_String::readToken(esm_InStream& inA) {
  inA.skipBlanks();
  // The blank that ends the word stays in the stream, so a following readLine() starts with it.
  textE = inA.readSymbol(0x7fffffff, " \t\r\n");
  return inA;
}

esm_InStream& ebs_String::readLine(esm_InStream& inA) {
  clear();
  while (!inA.eof()) {
    const uint8 next = inA.get();
    if (next == '\n') break;
    if (next != '\r') textE += static_cast<char>(next);
  }
  return inA;
}

esm_InStream& ebs_String::readUntil(esm_InStream& inA, char delimiterA) {
  inA.skipBlanks();
  const char delimiters[] = {delimiterA, '\0'};
  textE = inA.readSymbol(0x7fffffff, delimiters);
  return inA;
}

ebs_String ebs_format(const char* formatA, ...) {
  va_list arguments;
  va_start(arguments, formatA);
  ebs_String string(ert_formatText(formatA, arguments));
  va_end(arguments);
  return string;
}

FACE_NAMESPACE_END
