/*
 * Checks when an object graph keeps, copies, hands out and stores the objects of its nodes. The
 * tests start from one face whose node objects hold their own index, so a value tells which node
 * it came from.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/ObjGraph.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// A face that knows a number for each node.
egp_ObjGraph makeObjFace() {
  egp_ObjGraph face;
  face.copy(static_cast<const ebs_Object&>(egp_ObjGraph()));
  static_cast<ebs_Object&>(face) = makeFace();
  // The face came from a graph without objects, so the references have to be set here.
  for (int32 i = 0; i < face.nodeCount(); ++i) {
    face.node(i).objectRef.set(ebs_makeObj<ebs_IntObj>(i));
  }
  face.objTag = "numbers";
  face.genericObjectRef.set(ebs_makeObj<ebs_IntObj>(-1));
  return face;
}

// Moving the nodes and changing an id leave the topology alone, so node 5 still holds 5. One more
// node changes it, and the objects are gone.
TEST(ObjGraphTest, KeepsObjectsWhileTheTopologyStays) {
  egp_ObjGraph face = makeObjFace();
  ebs_Object& object = face;
  egp_SpatialGraph moved = makeFace();
  moved.translate(ets_Float3DVec(1, 1, 1));
  moved.node(0).id = 99;
  object = moved;
  EXPECT_EQ(face.position(0), moved.position(0));
  EXPECT_EQ(face.node(5).objectRef.object<ebs_IntObj>().value, 5);
  moved.addNode();
  object = moved;
  EXPECT_EQ(face.node(5).objectRef.object(), nullptr);
}

// Changing the 0 of the first node to 7 must not show in either of the other graphs, which proves
// that they hold objects of their own. Unlike assignment, copy() refuses a graph without objects.
TEST(ObjGraphTest, CopiesObjects) {
  egp_ObjGraph face = makeObjFace();
  const egp_ObjGraph assigned = face;
  egp_ObjGraph copied;
  copied.copy(face);
  EXPECT_EQ(assigned, face);
  EXPECT_EQ(copied, face);
  face.node(0).objectRef.object<ebs_IntObj>().value = 7;
  EXPECT_NE(assigned, face);
  EXPECT_NE(copied, face);
  EXPECT_THAT(errorOf([&] { copied.copy(makeFace()); }),
              HasSubstr("egp_ObjGraph::copy( const ebs_Object& objectA ): "
                        "cannot convert class 'egp_SpatialGraph&'"));
}

TEST(ObjGraphTest, GivesNewNodesTheGenericObject) {
  egp_ObjGraph face = makeObjFace();
  EXPECT_EQ(face.addNode().objectRef.object<ebs_IntObj>().value, -1);
}

// The generic and global references are compared by themselves, since operator== of the graph
// passes over them.
TEST(ObjGraphTest, IsStored) {
  egp_ObjGraph face = makeObjFace();
  face.globalObjectRef.set(ebs_makeObj<ebs_IntObj>(3));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<egp_ObjGraph>(written(face, ioType), ioType);
    EXPECT_EQ(read, face);
    EXPECT_EQ(read.genericObjectRef, face.genericObjectRef);
    EXPECT_EQ(read.globalObjectRef, face.globalObjectRef);
  }
  EXPECT_THAT(written(face),
              testing::StartsWith("egp_ObjGraph 1.02 raw tag = \n"
                                  "spatial tag = \nobj tag = numbers\n"
                                  "principal matrix = ets_Float3DMat"));
}

}  // namespace

FACE_NAMESPACE_END
