/*
 * Wraps single values so that code which knows only ebs_Object can assign, compare, write and read
 * them. One template does the work; each class passes itself as Self, so that conversions and
 * comparisons aim at that class, and adds its class id.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_VALUEOBJ_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_VALUEOBJ_H_

#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Single values as objects, for collections. They equal only objects of the
// same class with the same value. Text "ebs_IntObj 7 ".

template <typename Self, typename Value>
class ebs_TmplValueObj : public ebs_Object {
 public:
  ebs_Object& operator=(const ebs_Object& objectA) override {
    // An object of a class that does not convert raises here, before the value changes.
    value = ebs_convert<Self>(objectA).value;
    return *this;
  }
  bool operator==(const ebs_Object& objectA) const override {
    const Self* const other = ebs_cast<Self>(objectA);
    // The cast gives null for another class, so the value is looked at only after that test.
    return other != nullptr && ebs_Object::operator==(objectA) &&
           value == other->value;
  }
  esm_OutStream& write(esm_OutStream& outA) const override {
    ebs_Object::write(outA) << value;
    // The blank ends a number in text: without it, 7 and a following 8 would read as 78. It is
    // part of the data format.
    const bool isNumber =
        std::is_arithmetic_v<Value> && !std::is_same_v<Value, bool>;
    return isNumber && outA.isText() ? outA << " " : outA;
  }
  esm_InStream& read(esm_InStream& inA) override {
    return ebs_Object::read(inA) >> value;
  }

  // The braces make new objects start with zero, false or an empty string.
  Value value{};
};

class ebs_BoolObj : public ebs_TmplValueObj<ebs_BoolObj, bool> {
 public:
  FACE_CLASS_ID(ebs_BoolObj)
};

class ebs_IntObj : public ebs_TmplValueObj<ebs_IntObj, int32> {
 public:
  FACE_CLASS_ID(ebs_IntObj)
};

// Takes ebs_IntObj and ebs_FloatObj, too, whose fraction it cuts off.
class ebs_Int64Obj : public ebs_TmplValueObj<ebs_Int64Obj, int64> {
 public:
  FACE_CLASS_ID(ebs_Int64Obj)
  ebs_Object& operator=(const ebs_Object& objectA) override;
};

class ebs_FloatObj : public ebs_TmplValueObj<ebs_FloatObj, float> {
 public:
  FACE_CLASS_ID(ebs_FloatObj)
};

class ebs_DoubleObj : public ebs_TmplValueObj<ebs_DoubleObj, double> {
 public:
  FACE_CLASS_ID(ebs_DoubleObj)
};

class ebs_StringObj : public ebs_TmplValueObj<ebs_StringObj, ebs_String> {
 public:
  FACE_CLASS_ID(ebs_StringObj)
  void free() override { value.clear(); }
};

// A value of one of these classes as an object:
//
//   set.set("threshold", ebs_makeObj<ebs_FloatObj>(0.5f));
template <typename Obj, typename Value>
Obj ebs_makeObj(const Value& valueA) {
  // The value converts to the type that the object holds: ebs_makeObj<ebs_FloatObj>(7) holds 7.0f.
  Obj object;
  object.value = valueA;
  return object;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_VALUEOBJ_H_
