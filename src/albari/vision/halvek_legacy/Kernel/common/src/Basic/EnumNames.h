#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ENUMNAMES_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ENUMNAMES_H_

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// The names of an enum. Text files hold them, without quotes, but they are read
// with them, too; binary files hold the numbers. Where a value has several
// names, the first one is written:
//
//   constexpr ebs_EnumNames<epi_ActionType> kNames = {
//       {{epi_WAIVE, "epi_WAIVE"}, {epi_WAIVE, "Waive"}},
//       "const char* epi_name( epi_ActionType ): unhandled type value '%u'",
//       "epi_ActionType epi_actionType( const char* ): could not parse '%s'"};
template <typename Enum>
struct ebs_EnumNames {
  struct Row {
    Enum value;
    const char* name;
  };

  const char* name(Enum valueA) const {
    for (const Row& row : rows) {
      if (row.value == valueA) return row.name;
    }
    throw ert_Error(unknownValue, static_cast<int32>(valueA));
  }
  Enum value(const ebs_String& nameA) const {
    for (const Row& row : rows) {
      if (nameA == row.name) return row.value;
    }
    throw ert_Error(unknownName, nameA.c_str());
  }

  esm_OutStream& write(esm_OutStream& outA, Enum valueA) const {
    return outA.isText() ? outA << name(valueA)
                         : outA << static_cast<int32>(valueA);
  }
  // Binary files may hold any number: who uses the value checks it.
  esm_InStream& read(esm_InStream& inA, Enum& valueA) const {
    if (!inA.isText()) {
      int32 number = 0;
      inA >> number;
      valueA = static_cast<Enum>(number);
      return inA;
    }
    ebs_String name;
    if (inA.lookAhead("\"")) {
      name.read(inA);
    } else {
      name.readToken(inA);
    }
    valueA = value(name);
    return inA;
  }
  // Raises for numbers without a name, too.
  esm_InStream& readKnown(esm_InStream& inA, Enum& valueA) const {
    Enum value{};
    read(inA, value);
    name(value);
    valueA = value;
    return inA;
  }

  std::initializer_list<Row> rows;
  // What errors say, with the number or the name.
  const char* unknownValue;
  const char* unknownName;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ENUMNAMES_H_
