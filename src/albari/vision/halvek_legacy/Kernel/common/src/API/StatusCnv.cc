/*
 * Writes the two masks to text together with the formula that uses them; binary output is left to
 * the base class.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/StatusCnv.h"

FACE_NAMESPACE_BEGIN

esm_OutStream& epi_StatusCnv::write(esm_OutStream& outA) const {
  if (!outA.isText()) return epi_TmplConverter::write(outA);
  epi_Module::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  // Status 0x5A with the masks 0xF0 and 0x30 becomes 0x50, then 0x60.
  return outA << "#new status = ( (old status) & (status and) ) ^ (status "
                 "xor)\nstatus AND = "
              << andMask << "\nstatus XOR = " << xorMask
              << "\n#### END OF epi_StatusCnv ####\n";
}

FACE_NAMESPACE_END
