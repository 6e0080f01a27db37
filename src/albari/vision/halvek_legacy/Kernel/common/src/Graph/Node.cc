/*
 * Copies, compares and stores three kinds of nodes that build on one another: raw nodes have an id
 * and groups, spatial nodes add a position and object nodes an object reference. Each method
 * handles the fields of its own class and leaves the rest to its base class, so read() has to take
 * the fields in the order in which write() puts them, base class first. Between different kinds,
 * assignment and comparison use the fields that both have.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Node.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"

FACE_NAMESPACE_BEGIN

ebs_Object& egp_RawNode::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egp_RawNode>(objectA);
}

bool egp_RawNode::operator==(const ebs_Object& objectA) const {
  const auto* const node = ebs_cast<egp_RawNode>(objectA);
  return node != nullptr && id == node->id && groups == node->groups;
}

esm_OutStream& egp_RawNode::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  if (!outA.isText()) return outA << id << groups.bits;
  return outA << "id = " << id << "\ngroup bit field = " << groups << "\n";
}

esm_InStream& egp_RawNode::read(esm_InStream& inA) {
  ebs_ClassId next;
  next.peek(inA);
  // Only peeked at so far: the class header is read if one of a node comes next, so nodes stored
  // without it can be read as well.
  if (next.isDerivedFrom(egp_RawNode::staticClassId())) ebs_Object::read(inA);
  ebs_readField(inA, "id =", id);
  if (inA.isText()) inA.expect("group bit field =");
  ebs_BitField stored;
  // Text may have the words "no groups" in place of a bit field; stored then keeps its initial
  // value.
  if (!inA.isText() || !inA.accept("no groups")) inA >> stored;
  setGroups(stored);
  return inA;
}

ebs_Object& egp_SpatialNode::operator=(const ebs_Object& objectA) {
  const auto* const node = ebs_cast<egp_SpatialNode>(objectA);
  // A raw node has no position to give, so this one keeps its own and takes only the id and the
  // groups.
  return node != nullptr ? *this = *node : egp_RawNode::operator=(objectA);
}

bool egp_SpatialNode::operator==(const ebs_Object& objectA) const {
  const auto* const node = ebs_cast<egp_SpatialNode>(objectA);
  // Without a position on the other side, id and groups decide alone, so two nodes at different
  // places can both equal the same raw node.
  return egp_RawNode::operator==(objectA) &&
         (node == nullptr || position == node->position);
}

esm_OutStream& egp_SpatialNode::write(esm_OutStream& outA) const {
  egp_RawNode::write(outA);
  // The false is the mark that read() checks to tell this format from the old one.
  if (!outA.isText()) return outA << position << false;
  return outA << "position " << position << "\n";
}

esm_InStream& egp_SpatialNode::read(esm_InStream& inA) {
  egp_RawNode::read(inA);
  if (!inA.isText()) {
    bool isOldFormat;
    inA >> position >> isOldFormat;
    if (isOldFormat) {
      throw ert_Error(
          "egp_SpatialNode::read( esm_InStream&, esm_IOType ): old file "
          "format");
    }
    return inA;
  }
  // Text may give just two coordinates, as in (3, 4). The depth is then 0 and not what the node
  // had before.
  position.z = 0;
  inA.expect("position");
  inA.expect("(");
  inA >> position.x;
  inA.expect(",");
  inA >> position.y;
  if (inA.accept(",")) inA >> position.z;
  inA.expect(")");
  return inA;
}

ebs_Object& egp_ObjNode::operator=(const ebs_Object& objectA) {
  const auto* const node = ebs_cast<egp_ObjNode>(objectA);
  // Given a node of a plainer kind, objectRef stays as it was.
  return node != nullptr ? *this = *node : egp_SpatialNode::operator=(objectA);
}

bool egp_ObjNode::operator==(const ebs_Object& objectA) const {
  const auto* const node = ebs_cast<egp_ObjNode>(objectA);
  return egp_SpatialNode::operator==(objectA) &&
         (node == nullptr || objectRef == node->objectRef);
}

esm_OutStream& egp_ObjNode::write(esm_OutStream& outA) const {
  return egp_SpatialNode::write(outA) << objectRef;
}

esm_InStream& egp_ObjNode::read(esm_InStream& inA) {
  return egp_SpatialNode::read(inA) >> objectRef;
}

FACE_NAMESPACE_END
