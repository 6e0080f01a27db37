/*
 * Reads, writes and edits a table of parallel columns, where word i of a filled column belongs to
 * place i in scanNodes. The caller's lists of member pointers choose the columns that a format has
 * and their order. Text goes row by row, with the words before the place; binary data goes column
 * by column. Both ways of reading end in requireWords, which compares the columns with the places.
 * Appending and filtering go over kColumns instead, whatever the format.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkTable.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr vbs_LandmarkTable::Column kColumns[] = {&vbs_LandmarkTable::names,
                                                  &vbs_LandmarkTable::tags,
                                                  &vbs_LandmarkTable::notes};

}  // namespace

void vbs_LandmarkTable::writeNodes(esm_OutStream& outA,
                                   const Columns& columnsA) const {
  if (outA.isText()) {
    outA << "nodes = " << scanNodes.size() << "\n";
    writeRows(outA, columnsA);
    return;
  }
  for (const Column column : columnsA.binary) (this->*column).writeBlock(outA);
}

void vbs_LandmarkTable::readNodes(esm_InStream& inA, const Columns& columnsA) {
  if (!inA.isText()) {
    // The blocks hold no places, so scanNodes must be filled before; its size is what the words
    // are checked against.
    for (const Column column : columnsA.binary) (this->*column).readBlock(inA);
  } else if (inA.accept("scan nodes:")) {
    readRows(inA, columnsA, "end_of_nodes");
  } else {
    inA.expect("nodes =");
    clearNodes();
    for (int32 i = inA.readCount(4); i > 0; --i) readRow(inA, columnsA);
  }
  requireWords(inA, columnsA);
}

void vbs_LandmarkTable::writeRows(esm_OutStream& outA,
                                  const Columns& columnsA) const {
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    for (const Column column : columnsA.text) {
      outA << (this->*column)[i] << " ";
    }
    outA << scanNodes[i] << "\n";
  }
}

void vbs_LandmarkTable::readRows(esm_InStream& inA, const Columns& columnsA,
                                 const char* endMarkA) {
  clearNodes();
  while (!inA.accept(endMarkA)) readRow(inA, columnsA);
}

void vbs_LandmarkTable::readRow(esm_InStream& inA, const Columns& columnsA) {
  for (const Column column : columnsA.text) inA >> (this->*column).append();
  ets_Float2DVec place;
  inA >> place;
  scanNodes.add(place);
}

// Checks the binary list after text as well: a column that is in it but not in the text list fails
// as soon as there is a node. The table is emptied before the error, so that a caller who catches
// it finds no columns of unequal length.
void vbs_LandmarkTable::requireWords(const esm_InStream& inA,
                                     const Columns& columnsA) {
  const int32 size = scanNodes.size();
  for (const Column column : columnsA.binary) {
    if ((this->*column).size() == size) continue;
    clearNodes();
    inA.raiseParseError("%i nodes, but not as many names", size);
  }
}

void vbs_LandmarkTable::clearNodes() { *this = vbs_LandmarkTable(); }

// Both tables need the same columns filled, or else later words no longer line up with their
// places.
void vbs_LandmarkTable::appendNodes(const vbs_LandmarkTable& tableA) {
  scanNodes.add(tableA.scanNodes);
  for (const Column column : kColumns) {
    (this->*column).append(tableA.*column);
  }
}

// Needs a name for each place. The numbers returned count in the old table, so that the caller can
// filter data of its own: names "a", "-", "b" give 0 and 2. A column without words stays empty.
ebs_IntArr vbs_LandmarkTable::dropUnnamedNodes() {
  ebs_IntArr named;
  vbs_LandmarkTable left;
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    if (names[i] == "-") continue;
    named.append(i);
    left.scanNodes.add(scanNodes[i]);
    for (const Column column : kColumns) {
      const ebs_StringList& words = this->*column;
      if (words.size() > 0) (left.*column).append(words[i]);
    }
  }
  *this = left;
  return named;
}

FACE_NAMESPACE_END
