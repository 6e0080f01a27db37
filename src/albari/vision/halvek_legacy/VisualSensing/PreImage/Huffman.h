#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_HUFFMAN_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_HUFFMAN_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"

FACE_NAMESPACE_BEGIN

// Packs bytes of which some are more frequent than others. The packed form
// holds its code, and a sum by which damage is noticed.
void vpi_huffmanEncode(const ebs_ByteArr& inA, ebs_ByteArr& outA);

// Takes data from anywhere: raises if it is damaged, and does not let it ask
// for more memory than it can fill. Copies of a single byte, which take no
// space at all, may be 16 MB.
void vpi_huffmanDecode(const ebs_ByteArr& inA, ebs_ByteArr& outA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_HUFFMAN_H_
