/*
 * Checks by id which classes evc_create() can make, and that it refuses an id without a class.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(VisualCueLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  // The names come in the order of the ids, not in that of the list in evc_create(). The range
  // holds more ids than the 17 classes named, so gaps are passed over.
  EXPECT_EQ(createdClasses(&evc_create, 0x15000, 0x1501C),
            "evc_Relator evc_CueGraph evc_CueArr evc_GraphImageRelator "
            "evc_IdCue evc_CueCollectionRelator evc_DispSimRelator "
            "evc_ScanDispGraphImageRelator evc_FloatCue evc_CompactCue "
            "evc_CompactCueRelator evc_ObjectCue evc_ArrRelator evc_ExtCue "
            "evc_ExtRelator evc_CueInfo evc_CueInfoArr ");
  // 0x15FFF is 90111 in decimal, the form in which the message gives the id.
  EXPECT_THAT(errorOf([] { evc_create(0x15FFF); }),
              HasSubstr("'90111' class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
