#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_TABLES_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_TABLES_H_

// Every mnemonic with the InstructionAttributes of its opcode and the base of
// its class. The order fixes the opcodes' numbers, which begin with 4.
#define KORVANE_OPCODES(X)                             \
  X(add, 0x103, ArithmeticInstruction)                 \
  X(addw, 0x20003, WideArithmeticInstruction)          \
  X(sub, 0x200100, ArithmeticInstruction)              \
  X(subw, 0x220000, WideArithmeticInstruction)         \
  X(max, 0x103, ArithmeticInstruction)                 \
  X(maxw, 0x20003, WideArithmeticInstruction)          \
  X(satu, 0x100, ArithmeticInstruction)                \
  X(satuw, 0x20000, WideArithmeticInstruction)         \
  X(min, 0x103, ArithmeticInstruction)                 \
  X(minw, 0x20003, WideArithmeticInstruction)          \
  X(abs, 0x100, ArithmeticInstruction)                 \
  X(absw, 0x20000, WideArithmeticInstruction)          \
  X(absadd, 0x100, ArithmeticInstruction)              \
  X(absaddw, 0x20000, WideArithmeticInstruction)       \
  X(sel, 0x100, ArithmeticInstruction)                 \
  X(clz, 0x100, ArithmeticInstruction)                 \
  X(clzw, 0x20000, WideArithmeticInstruction)          \
  X(popc, 0x100, ArithmeticInstruction)                \
  X(seq, 0x10101, ArithmeticInstruction)               \
  X(seqw, 0x30001, WideArithmeticInstruction)          \
  X(sne, 0x10101, ArithmeticInstruction)               \
  X(snew, 0x30001, WideArithmeticInstruction)          \
  X(slt, 0x10100, ArithmeticInstruction)               \
  X(sltw, 0x30000, WideArithmeticInstruction)          \
  X(sle, 0x10100, ArithmeticInstruction)               \
  X(slew, 0x30000, WideArithmeticInstruction)          \
  X(pand, 0x10100, ArithmeticInstruction)              \
  X(por, 0x10100, ArithmeticInstruction)               \
  X(pnot, 0x10100, ArithmeticInstruction)              \
  X(shr, 0x100, ArithmeticInstruction)                 \
  X(avg, 0x101, ArithmeticInstruction)                 \
  X(avgw, 0x20001, WideArithmeticInstruction)          \
  X(shl, 0x100, ArithmeticInstruction)                 \
  X(and, 0x101, ArithmeticInstruction)                 \
  X(or, 0x101, ArithmeticInstruction)                  \
  X(xor, 0x101, ArithmeticInstruction)                 \
  X(not, 0x100, ArithmeticInstruction)                 \
  X(divit, 0x20000, WideArithmeticInstruction)         \
  X(mov, 0x100, ArithmeticInstruction)                 \
  X(nop, 0x100, ArithmeticInstruction)                 \
  X(branch, 0x4004, Instruction)                       \
  X(stall, 0x4044, Instruction)                        \
  X(ldu, 0x44008, Instruction)                         \
  X(stu, 0x8400C, StoreInstruction)                    \
  X(ldw, 0x44008, Instruction)                         \
  X(stw, 0x8400C, StoreInstruction)                    \
  X(startio, 0xC5004, Instruction)                     \
  X(rdstat, 0x18, Instruction)                         \
  X(interrupt, 0x4004, Instruction)                    \
  X(stalli, 0x4044, Instruction)                       \
  X(startioi, 0xC5004, Instruction)                    \
  X(madnn, 0x8000, ArithmeticInstruction)              \
  X(msubnn, 0x8000, ArithmeticInstruction)             \
  X(madnw, 0x28000, WideArithmeticInstruction)         \
  X(msubnw, 0x28000, WideArithmeticInstruction)        \
  X(madww, 0x28000, WideArithmeticInstruction)         \
  X(msubww, 0x28000, WideArithmeticInstruction)        \
  X(ldp, 0x40018, LoadInstruction)                     \
  X(ldpm, 0x40058, LoadInstruction)                    \
  X(ldd, 0x40018, LoadInstruction)                     \
  X(lddm, 0x40058, LoadInstruction)                    \
  X(stp, 0x8001C, StoreInstruction)                    \
  X(stpm, 0x8001C, StoreInstruction)                   \
  X(stdm, 0x8001C, StoreInstruction)                   \
  X(stia, 0x8001C, StoreInstruction)                   \
  X(mmov, 0x18, ArithmeticInstruction)                 \
  X(rdnx, 0x18, Instruction)                           \
  X(rdny, 0x18, Instruction)                           \
  X(rdnxyi, 0x18, Instruction)                         \
  X(voteand, 0x4008, Instruction)                      \
  X(quadrant, 0x18, Instruction)                       \
  X(mul, 0x1, ArithmeticInstruction)                   \
  X(mad, 0, ArithmeticInstruction)                     \
  X(msub, 0, ArithmeticInstruction)                    \
  X(div, 0, ArithmeticInstruction)                     \
  X(rem, 0, ArithmeticInstruction)                     \
  X(rsqrt, 0, ArithmeticInstruction)                   \
  X(pcomb, 0, ArithmeticInstruction)                   \
  X(absd, 0x1, ArithmeticInstruction)                  \
  X(dabs, 0, VectorArithmeticInstruction)              \
  X(dadd, 0x3, VectorArithmeticInstruction)            \
  X(dsub, 0, VectorArithmeticInstruction)              \
  X(dmax, 0x3, VectorArithmeticInstruction)            \
  X(dmin, 0x3, VectorArithmeticInstruction)            \
  X(davg, 0x1, VectorArithmeticInstruction)            \
  X(dshr, 0, VectorArithmeticInstruction)              \
  X(dshl, 0, VectorArithmeticInstruction)              \
  X(dseq, 0x1, VectorArithmeticInstruction)            \
  X(dsne, 0x1, VectorArithmeticInstruction)            \
  X(dslt, 0, VectorArithmeticInstruction)              \
  X(dsle, 0, VectorArithmeticInstruction)              \
  X(dsel, 0, Instruction)                              \
  X(movw, 0x20010, WideArithmeticInstruction)          \
  X(divw, 0x20000, WideArithmeticInstruction)          \
  X(shrw, 0x20000, WideArithmeticInstruction)          \
  X(shlw, 0x20000, WideArithmeticInstruction)          \
  X(mulhi, 0x1, ArithmeticInstruction)                 \
  X(dmadnn, 0x8000, VectorArithmeticInstruction)       \
  X(dmsubnn, 0x8000, VectorArithmeticInstruction)      \
  X(dmadnw, 0x28000, WideVectorArithmeticInstruction)  \
  X(dmsubnw, 0x28000, WideVectorArithmeticInstruction) \
  X(dmadww, 0x28000, WideVectorArithmeticInstruction)  \
  X(dmsubww, 0x28000, WideVectorArithmeticInstruction) \
  X(absfp, 0x20, ArithmeticInstruction)                \
  X(addfp, 0x21, ArithmeticInstruction)                \
  X(mulfp, 0x21, ArithmeticInstruction)                \
  X(madfp, 0x20, ArithmeticInstruction)                \
  X(subfp, 0x20, ArithmeticInstruction)                \
  X(divfp, 0x20, ArithmeticInstruction)                \
  X(maxfp, 0x20, ArithmeticInstruction)                \
  X(minfp, 0x20, ArithmeticInstruction)                \
  X(roundfp, 0x20, ArithmeticInstruction)              \
  X(rcpfp, 0x20, ArithmeticInstruction)                \
  X(rsqrtfp, 0x20, ArithmeticInstruction)              \
  X(seqfp, 0x21, ArithmeticInstruction)                \
  X(snefp, 0x21, ArithmeticInstruction)                \
  X(sltfp, 0x20, ArithmeticInstruction)                \
  X(slefp, 0x20, ArithmeticInstruction)                \
  X(i2f, 0x20, Instruction)                            \
  X(f2i, 0, Instruction)                               \
  X(load, 0x140008, LoadInstruction)                   \
  X(store, 0x18000C, StoreInstruction)                 \
  X(ldc, 0x140008, LoadInstruction)                    \
  X(lut, 0x140008, LoadInstruction)                    \
  X(daadd, 0x1C008C, StoreInstruction)                 \
  X(daaddfp, 0x1C00AC, StoreInstruction)               \
  X(vlddm, 0x100058, LoadInstruction)                  \
  X(vldpm, 0x58, LoadInstruction)                      \
  X(vstpm, 0x18, Instruction)                          \
  X(vldu, 0x44000, Instruction)                        \
  X(aadd, 0x1C008C, StoreInstruction)                  \
  X(aaddfp, 0x1C00AC, StoreInstruction)                \
  X(terminate, 0x104004, Instruction)                  \
  X(assert, 0x10000C, Instruction)                     \
  X(voteor, 0x4008, Instruction)                       \
  X(snop, 0x4000, Instruction)                         \
  X(membar, 0x4804, Instruction)                       \
  X(membarall, 0x4804, Instruction)                    \
  X(memdep, 0x4800, Instruction)                       \
  X(def, 0x814, ArithmeticInstruction)                 \
  X(undef, 0x810, ArithmeticInstruction)               \
  X(declvec, 0x800, ArithmeticInstruction)             \
  X(set, 0x10, ArithmeticInstruction)                  \
  X(copy, 0x50, ArithmeticInstruction)                 \
  X(pack, 0x10, Instruction)                           \
  X(unpack, 0x20010, Instruction)                      \
  X(input, 0x140018, LoadInstruction)                  \
  X(output, 0x18001C, StoreInstruction)                \
  X(vbranch, 0x104000, Instruction)                    \
  X(block_start, 0x4200, Instruction)                  \
  X(block_end, 0x4400, Instruction)                    \
  X(loop, 0x104204, Instruction)                       \
  X(endloop, 0x104404, Instruction)                    \
  X(is_first_xy, 0x104004, Instruction)                \
  X(if, 0x104204, Instruction)                         \
  X(endif, 0x104404, Instruction)                      \
  X(srdstat, 0x4004, Instruction)                      \
  X(ldvec, 0x145004, Instruction)                      \
  X(stvec, 0x185004, Instruction)                      \
  X(ldsheet, 0x145000, Instruction)                    \
  X(stsheet, 0x185004, Instruction)                    \
  X(consume, 0x145004, Instruction)                    \
  X(commit, 0x185004, Instruction)                     \
  X(dump, 0x10400C, Instruction)                       \
  X(dumpc, 0x10400C, Instruction)                      \
  X(dump32, 0x10400C, Instruction)                     \
  X(dumpswfp, 0x10400C, Instruction)                   \
  X(shift, 0x100018, Instruction)                      \
  X(share_group, 0x100018, Instruction)                \
  X(broadcast, 0x100010, Instruction)                  \
  X(butterfly, 0x100010, Instruction)                  \
  X(compact, 0x100010, Instruction)                    \
  X(expand, 0x100010, Instruction)                     \
  X(assemble, 0x102018, Instruction)                   \
  X(makehalo, 0x2810, Instruction)

// The suffixes of a mnemonic, as in "add.s.b16", in the order of their bits.
#define KORVANE_INSTRUCTION_MODIFIERS(X) \
  X(sat)                                 \
  X(s)                                   \
  X(pk)                                  \
  X(ci)                                  \
  X(co)                                  \
  X(ov)                                  \
  X(b8)                                  \
  X(b16)                                 \
  X(b32)                                 \
  X(b64)                                 \
  X(f0)                                  \
  X(f1)                                  \
  X(f2)                                  \
  X(f4)                                  \
  X(f8)                                  \
  X(f12)                                 \
  X(f16)                                 \
  X(fp)                                  \
  X(rtn)                                 \
  X(nh)                                  \
  X(phys)                                \
  X(chk)                                 \
  X(nb)                                  \
  X(raw)                                 \
  X(flip_x)                              \
  X(flip_y)                              \
  X(shared)

#endif  // KORVANE_COMPILER_REPRESENTATION_ISA_TABLES_H_
