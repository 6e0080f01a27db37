/*
 * Stores pairs of a string and a key in two maps, one for each direction of lookup. Everything
 * that is read goes through add(), which keeps both sides unique and the maps in step. Writing
 * walks the map sorted by string, so the same pairs give the same output in whatever order they
 * were added.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"

FACE_NAMESPACE_BEGIN

namespace {

// A character, a line feed and the key.
constexpr int64 kMinEntrySize = 2 + sizeof(int32);

}  // namespace

ebs_Object& ebs_IntAssoc::operator=(const ebs_Object& objectA) {
  // The right side is an ebs_IntAssoc, so this picks the implicit copy assignment, which copies
  // both maps, and not this operator again.
  return *this = ebs_convert<ebs_IntAssoc>(objectA);
}

esm_OutStream& ebs_IntAssoc::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  if (outA.isText()) {
    outA << "\n";
    for (const auto& [string, key] : keysE) {
      outA << key << " = " << ebs_String(string) << "\n";
    }
    return outA << "end_of_list\n";
  }
  // In binary the string comes before its key, the reverse of text, and the line feed marks where
  // the string ends.
  outA << size();
  for (const auto& [string, key] : keysE) {
    outA << string.c_str() << "\n" << key;
  }
  return outA;
}

esm_InStream& ebs_IntAssoc::read(esm_InStream& inA) {
  // Old entries go first, or add() would refuse those that occur again. If reading raises, the
  // entries read until then remain.
  free();
  ebs_Object::read(inA);
  int32 key;
  ebs_String string;
  if (!inA.isText()) {
    const int32 size = inA.readCount(kMinEntrySize);
    for (int32 i = 0; i < size; ++i) {
      string.readLine(inA);
      inA >> key;
      add(string, key);
    }
    return inA;
  }

  // Leaves the stream at the first character of the string, so that the look for a quote and
  // readLine() both start there.
  const auto readKey = [&] {
    inA >> key;
    inA.expect("=");
    inA.skipBlanksAndComments();
  };
  // This form gives the count in front, has no end_of_list and takes each string as a whole line.
  if (inA.accept("numberOfAssocs =")) {
    const int32 size = inA.readCount(kMinEntrySize);
    for (int32 i = 0; i < size; ++i) {
      readKey();
      string.readLine(inA);
      add(string, key);
    }
    return inA;
  }
  // Either all strings are in quotes, or all are whole lines.
  bool quoted = false;
  while (!inA.accept("end_of_list")) {
    readKey();
    // Asked for the first entry only. With 1 = a "b" the string starts with a, so its quotes
    // belong to it.
    if (size() == 0) quoted = inA.lookAhead("\"");
    quoted ? string.read(inA) : string.readLine(inA);
    add(string, key);
  }
  return inA;
}

void ebs_IntAssoc::free() {
  keysE.clear();
  stringsE.clear();
}

void ebs_IntAssoc::add(const ebs_String& stringA, int32 keyA) {
  // All checks come before the first change, so a refused pair leaves both maps as they were.
  const char* problem = nullptr;
  if (stringA.length() == 0) {
    problem = "string is empty";
  } else if (keysE.count(stringA) > 0) {
    problem = "stringA already contained";
  } else if (stringsE.count(keyA) > 0) {
    problem = "keyA already contained";
  }
  if (problem != nullptr) {
    throw ert_Error(
        "void ebs_IntAssoc::add( const ebs_String& stringA, int32 keyA ): %s",
        problem);
  }
  keysE[stringA] = keyA;
  stringsE[keyA] = stringA;
}

bool ebs_IntAssoc::find(const ebs_String& stringA, int32& keyA) const {
  const auto found = keysE.find(stringA);
  if (found == keysE.end()) return false;
  keyA = found->second;
  return true;
}

bool ebs_IntAssoc::find(int32 keyA, ebs_String& stringA) const {
  const auto found = stringsE.find(keyA);
  if (found == stringsE.end()) return false;
  stringA = found->second;
  return true;
}

FACE_NAMESPACE_END
