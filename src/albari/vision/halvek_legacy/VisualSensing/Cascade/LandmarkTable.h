#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_LANDMARKTABLE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_LANDMARKTABLE_H_

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"

FACE_NAMESPACE_BEGIN

// The landmarks that a detector looks for: where each is in the upright face,
// and words. A family of detectors has some of the columns; the others stay
// empty.
struct vbs_LandmarkTable {
  using Column = ebs_StringList vbs_LandmarkTable::*;
  // The words in a family's files, in their order.
  struct Columns {
    std::initializer_list<Column> text;    // In each row, before the place.
    std::initializer_list<Column> binary;  // One behind the other.
  };

  // Text has all of the table, binary data only the words.
  void writeNodes(esm_OutStream& outA, const Columns& columnsA) const;
  void readNodes(esm_InStream& inA, const Columns& columnsA);

  // Of text, for families with other marks around it.
  void writeRows(esm_OutStream& outA, const Columns& columnsA) const;
  void readRows(esm_InStream& inA, const Columns& columnsA,
                const char* endMarkA);
  void readRow(esm_InStream& inA, const Columns& columnsA);
  // Raises unless each landmark has all words.
  void requireWords(const esm_InStream& inA, const Columns& columnsA);

  void clearNodes();
  void appendNodes(const vbs_LandmarkTable& tableA);
  // Leaves out landmarks with the name "-". Returns which ones are left.
  ebs_IntArr dropUnnamedNodes();

  ege_Cluster2D scanNodes;
  ebs_StringList names;
  ebs_StringList tags;
  ebs_StringList notes;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_LANDMARKTABLE_H_
