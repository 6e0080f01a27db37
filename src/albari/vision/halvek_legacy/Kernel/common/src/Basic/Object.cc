/*
 * Provides what objects of every class share: cloning, the class header of the stored form,
 * conversion to and from text, and the error for refused assignments. The work is passed on
 * through virtual calls: clone() fills the new object with the class's own operator=, and
 * toString(), fromString() and readFile() run its write() and read() on a stream. The write() and
 * read() here handle the header alone, so a class such as ebs_ObjectArr calls them first and then
 * handles its content.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

FACE_NAMESPACE_BEGIN

namespace {

// Errors of conversion quote the operator as these classes declare it, without
// a blank behind the parenthesis. All others have one. Who searches logs needs
// the exact text.
constexpr std::string_view kWithoutBlank[] = {
    "ebs_BoolObj",       "ebs_CodeVersion",       "ebs_DoubleObj",
    "ebs_FloatObj",      "ebs_Int64Obj",          "ebs_IntAssoc",
    "ebs_IntObj",        "ebs_ObjectArr",         "ebs_ObjectFList",
    "ebs_ObjectList",    "ebs_ObjectSet",         "egc_SpcTrafo",
    "ege_BallCluster2D", "ege_Cluster2D",         "ege_Cluster2DArr",
    "ege_Cluster3D",     "ege_Cluster3DArr",      "ege_Object2D",
    "ege_Object3D",      "ege_RBFMap2D",          "ege_RBFMap3D",
    "egp_Graph",         "eim_BoundaryExtractor", "eim_Image",
    "eim_ImageInfo",     "enn_FastMlpNet",        "enn_Layer",
    "enn_LearnParam",    "enn_MlpLayer",          "enn_MlpLearnParam",
    "enn_MlpNet",        "enn_MlpNode",           "enn_Net",
    "enn_Node",          "enn_TrainParam",        "epi_AltCnv",
    "epi_Module",        "epi_ModuleList",        "est_KalmanReg",
    "est_KalmanSeq",     "est_LinearEstimator",   "ets_DoubleVecArr",
    "ets_Float2DAlt",    "ets_Float2DVecArr",     "ets_Float3DAlt",
    "ets_Float3DMatArr", "ets_Float3DVecArr",     "ets_FloatVecArr",
    "ets_Int2DVecArr",   "ets_Int3DVecArr",       "ets_VectorMap2D",
    "ets_VectorMap3D"};

std::string signatureOfAssignment(const char* classNameA) {
  // The table holds string views, so this compares the text of the names, not their addresses.
  const bool hasBlank =
      std::find(std::begin(kWithoutBlank), std::end(kWithoutBlank),
                classNameA) == std::end(kWithoutBlank);
  return "ebs_Object& " + std::string(classNameA) +
         "::operator=( const ebs_Object& objectA )" + (hasBlank ? " " : "");
}

}  // namespace

ebs_ObjectPtr ebs_Object::clone() const {
  ebs_ObjectPtr clone;
  // classId() is virtual, so this creates an object of the actual class even through a base
  // reference. The assignment below is virtual, too; a class that does not override it gets a
  // clone without content.
  clone.adopt(classId().create());
  *clone = *this;
  return clone;
}

esm_OutStream& ebs_Object::write(esm_OutStream& outA) const {
  return classId().write(outA);
}

esm_InStream& ebs_Object::read(esm_InStream& inA) {
  ebs_ClassId stored;
  try {
    stored.read(inA);
  } catch (const ert_Error& error) {
    inA.raiseParseError(
        "esm_InStream& ebs_Object(%s)::read( esm_InStream& inA ): Error "
        "reading class id from file. Original error message:\n%s",
        classId().name, error.text());
  }
  // Checks only that the header names some object class, not that it is this one. The stored id is
  // then dropped, so whether the content fits is up to the derived read().
  if (!stored.isDerivedFrom(ebs_Object::staticClassId())) {
    inA.raiseParseError(
        "esm_InStream& ebs_Object(%s)::read( esm_InStream& inA ): reading file "
        "of class '%s' which is not an object",
        classId().name, stored.name);
  }
  return inA;
}

std::string ebs_Object::toString() const {
  esm_OutMemStream out(esm_IO_TEXT);
  write(out);
  return std::string(static_cast<const char*>(out.data()), out.length());
}

void ebs_Object::fromString(const std::string& stringA) {
  esm_InMemStream in(stringA.c_str(), static_cast<int64>(stringA.size()),
                     esm_IO_TEXT);
  read(in);
}

void ebs_Object::readFile(const std::string& fileNameA) {
  esm_InFStream in(fileNameA, esm_IO_DETECT);
  read(in);
}

void ebs_raiseNotConverted(const ebs_Object& objectA,
                           const ebs_ClassId& targetA, const char* signatureA) {
  // For ebs_IntObj the message has "objectA ): cannot convert", for a class not in the table
  // "objectA ) : cannot convert".
  const std::string signature =
      signatureA != nullptr ? signatureA : signatureOfAssignment(targetA.name);
  throw ert_Error("%s: cannot convert class '%s&' into '%s&'",
                  signature.c_str(), objectA.classId().name, targetA.name);
}

ebs_ObjectPtr& ebs_ObjectPtr::create(const ebs_ClassId& classIdA) {
  // Checked before adopt(), so that after a refusal the pointer still holds what it held.
  if (!classIdA.isDerivedFrom(ebs_Object::staticClassId())) {
    throw ert_Error(
        "ebs_ObjectPtr& ebs_ObjectPtr::create( const ebs_ClassId& classIdA ): "
        "'%s' is not derived from ebs_Object",
        classIdA.name);
  }
  adopt(classIdA.create());
  return *this;
}

FACE_NAMESPACE_END
