/*
 * Holds the default behaviour of clusterers, which is to accept settings that ask for nothing
 * special and to raise on the rest. The createClusters() and assignClusters() that take integer
 * arrays are adapters: they pack cues and cluster numbers into an evc_CueInfoArr, call the virtual
 * overload for it and write the new numbers back. A clusterer that overrides the overloads for
 * evc_CueInfoArr therefore gets the integer forms as well. One that overrides neither raises from
 * the defaults at the end.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Clusterer.h"

FACE_NAMESPACE_BEGIN

namespace {

// Being noreturn, it lets the int32 methods below end without a return statement. The message
// names the class that classId() reports.
[[noreturn]] void raiseNotSupported(const char* signatureA,
                                    const evc_Clusterer& clustererA) {
  throw ert_Error(
      "%s:\nThis function is not supported by the current clusterer module "
      "(%s).\nYou might want to check for a newer module version.\n",
      signatureA, clustererA.classId().name);
}

}  // namespace

void evc_Clusterer::setThreads(int32 threadsA) {
  // One thread is what there is, so 1 and anything below pass without effect.
  if (threadsA < 2) return;
  throw ert_Error("%s:\nClusterer %s only supports one thread.\n",
                  "void evc_Clusterer::setThreads( int32 threadsA )",
                  classId().name);
}

void evc_Clusterer::setMemoryLimit(int64 bytesA) {
  // Only -1, no limit, is accepted. 0 is a limit like others and raises.
  if (bytesA == -1) return;
  throw ert_Error("%s:\nSpecifying a memory limit is not supported in %s.\n",
                  "void evc_Clusterer::setMemoryLimit( int64 bytesA )",
                  classId().name);
}

// Raises for any value, even the 0 that minEfficiency() returns.
void evc_Clusterer::setMinEfficiency(float) {
  throw ert_Error("%s:\nFunction is not supported in %s\n",
                  "void evc_Clusterer::setMinEfficiency( float efficiencyA )",
                  classId().name);
}

// Raises for a null pointer, too; hasProcessorSupport() tells beforehand.
void evc_Clusterer::setProcessor(ebs_Processor*) {
  throw ert_Error(
      "%s:\nThe current clusterer module (%s) does not support external "
      "processing.\nYou might want to check for a newer module version.\n",
      "virtual void evc_Clusterer::setProcessor( ebs_Processor* processorPtrA "
      ")",
      classId().name);
}

int32 evc_Clusterer::createClusters(const ebs_ObjectCollection& cueArrA,
                                    const evc_Relator& relatorA,
                                    ebs_IntArr& idArrA, float thrA,
                                    int32 maxClusterSizeA) const {
  // Checked before any work, so a refused call leaves idArrA alone. 0 counts as a maximum, and
  // only negative values mean none.
  if (maxClusterSizeA >= 0) {
    throw ert_Error(
        "%s: maxClusterSizeA >= 0 is not supported in %s\n",
        "int32 evc_Clusterer::createClusters( const ebs_ObjectCollection& "
        "cueArrA, const evc_Relator& relatorA, ebs_IntArr& idArrA, float thrA "
        "= -1, int32 maxClusterSizeA = -1 ) const",
        classId().name);
  }
  evc_CueInfoArr infos(cueArrA, idArrA);
  // Picks the overload by its arguments, and the class by virtual call. If it raises, the numbers
  // are not written back.
  const int32 result = createClusters(relatorA, thrA, infos);
  // Cluster numbers differ between the two forms, so they have to go back through this conversion
  // and not by plain copy.
  infos.convertOutClusterIdTo(idArrA);
  return result;
}

int32 evc_Clusterer::assignClusters(const ebs_ObjectCollection& cueArrA,
                                    const evc_Relator& relatorA,
                                    ebs_IntArr& idArrA, float thrA) const {
  // The same path as in createClusters(), without a maximum to check.
  evc_CueInfoArr infos(cueArrA, idArrA);
  const int32 result = assignClusters(relatorA, thrA, infos);
  infos.convertOutClusterIdTo(idArrA);
  return result;
}

// Reached when a class overrides neither form. A class that overrides only the integer form still
// raises here when called with cue infos.
int32 evc_Clusterer::createClusters(const evc_Relator&, float,
                                    evc_CueInfoArr&) const {
  raiseNotSupported(
      "int32 evc_Clusterer::createClusters( const evc_Relator& relatorA, float "
      "thrA, evc_CueInfoArr& cueInfoArrA ) const",
      *this);
}

int32 evc_Clusterer::assignClusters(const evc_Relator&, float,
                                    evc_CueInfoArr&) const {
  raiseNotSupported(
      "int32 evc_Clusterer::assignClusters( const evc_Relator& relatorA, float "
      "thrA, evc_CueInfoArr& cueInfoArrA ) const",
      *this);
}

// Has no form for integer arrays, so callers need an evc_CueInfoArr.
int32 evc_Clusterer::mergeClusters(const evc_Relator&, float,
                                   evc_CueInfoArr&) const {
  raiseNotSupported(
      "int32 evc_Clusterer::mergeClusters( const evc_Relator& relatorA, float "
      "thrA, evc_CueInfoArr& cueInfoArrA ) const",
      *this);
}

FACE_NAMESPACE_END
