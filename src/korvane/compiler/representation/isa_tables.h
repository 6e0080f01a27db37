#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_TABLES_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_TABLES_H_

// The record of every instruction:
//
//   X(mnemonic, Base, inputs, outputs, attributes)
//
// Its class derives from the Base. It has at least so many inputs and outputs.
// Besides the attributes below, it may have OpcodeTraits. The order fixes the
// opcodes' numbers, which begin with 4.
#define KORVANE_OPCODES(X)                                                     \
  X(add, ArithmeticInstruction, 2, 1, COMMUTATIVE | ASSOCIATIVE | BUNDLEABLE)  \
  X(addw, WideArithmeticInstruction, 4, 2, COMMUTATIVE | ASSOCIATIVE | WIDE)   \
  X(sub, ArithmeticInstruction, 2, 1, BUNDLEABLE | INVERTED_CARRY)             \
  X(subw, WideArithmeticInstruction, 4, 2, WIDE | INVERTED_CARRY)              \
  X(max, ArithmeticInstruction, 2, 1, COMMUTATIVE | ASSOCIATIVE | BUNDLEABLE)  \
  X(maxw, WideArithmeticInstruction, 4, 2, COMMUTATIVE | ASSOCIATIVE | WIDE)   \
  X(satu, ArithmeticInstruction, 2, 1, BUNDLEABLE)                             \
  X(satuw, WideArithmeticInstruction, 4, 2, WIDE)                              \
  X(min, ArithmeticInstruction, 2, 1, COMMUTATIVE | ASSOCIATIVE | BUNDLEABLE)  \
  X(minw, WideArithmeticInstruction, 4, 2, COMMUTATIVE | ASSOCIATIVE | WIDE)   \
  X(abs, ArithmeticInstruction, 1, 1, BUNDLEABLE)                              \
  X(absw, WideArithmeticInstruction, 3, 2, WIDE)                               \
  X(absadd, ArithmeticInstruction, 2, 1, BUNDLEABLE)                           \
  X(absaddw, WideArithmeticInstruction, 4, 2, WIDE)                            \
  X(sel, ArithmeticInstruction, 3, 1, BUNDLEABLE)                              \
  X(clz, ArithmeticInstruction, 1, 1, BUNDLEABLE | TRAIT_DEPENDS_ON_WIDTH)     \
  X(clzw, WideArithmeticInstruction, 3, 1, WIDE)                               \
  X(popc, ArithmeticInstruction, 1, 1, BUNDLEABLE | TRAIT_DEPENDS_ON_WIDTH)    \
  X(seq, ArithmeticInstruction, 2, 1, COMMUTATIVE | BUNDLEABLE | PREDICATE)    \
  X(seqw, WideArithmeticInstruction, 4, 1, COMMUTATIVE | PREDICATE | WIDE)     \
  X(sne, ArithmeticInstruction, 2, 1, COMMUTATIVE | BUNDLEABLE | PREDICATE)    \
  X(snew, WideArithmeticInstruction, 4, 1, COMMUTATIVE | PREDICATE | WIDE)     \
  X(slt, ArithmeticInstruction, 2, 1, BUNDLEABLE | PREDICATE)                  \
  X(sltw, WideArithmeticInstruction, 4, 1, PREDICATE | WIDE)                   \
  X(sle, ArithmeticInstruction, 2, 1, BUNDLEABLE | PREDICATE)                  \
  X(slew, WideArithmeticInstruction, 4, 1, PREDICATE | WIDE)                   \
  X(pand, ArithmeticInstruction, 2, 1, BUNDLEABLE | PREDICATE)                 \
  X(por, ArithmeticInstruction, 2, 1, BUNDLEABLE | PREDICATE)                  \
  X(pnot, ArithmeticInstruction, 1, 1, BUNDLEABLE | PREDICATE)                 \
  X(shr, ArithmeticInstruction, 2, 1, BUNDLEABLE)                              \
  X(avg, ArithmeticInstruction, 2, 1, COMMUTATIVE | BUNDLEABLE)                \
  X(avgw, WideArithmeticInstruction, 4, 2, COMMUTATIVE | WIDE)                 \
  X(shl, ArithmeticInstruction, 2, 1, BUNDLEABLE)                              \
  X(and, ArithmeticInstruction, 2, 1,                                          \
    COMMUTATIVE | BUNDLEABLE | TRAIT_GIVES_PREDICATES)                         \
  X(or, ArithmeticInstruction, 2, 1,                                           \
    COMMUTATIVE | BUNDLEABLE | TRAIT_GIVES_PREDICATES)                         \
  X(xor, ArithmeticInstruction, 2, 1,                                          \
    COMMUTATIVE | BUNDLEABLE | TRAIT_GIVES_PREDICATES)                         \
  X(not, ArithmeticInstruction, 1, 1, BUNDLEABLE | TRAIT_GIVES_PREDICATES)     \
  X(divit, WideArithmeticInstruction, 4, 2, WIDE | TRAIT_DEPENDS_ON_WIDTH)     \
  X(mov, ArithmeticInstruction, 1, 1, BUNDLEABLE | TRAIT_GIVES_PREDICATES)     \
  X(nop, ArithmeticInstruction, 0, 0, BUNDLEABLE)                              \
  X(branch, Instruction, 2, 0, SIDE_EFFECTS | SCALAR)                          \
  X(stall, Instruction, 1, 0, SIDE_EFFECTS | PASSES_INPUT | SCALAR)            \
  X(ldu, Instruction, 1, 0, MEMORY_ACCESS | SCALAR | LOAD)                     \
  X(stu, StoreInstruction, 2, 0,                                               \
    SIDE_EFFECTS | MEMORY_ACCESS | SCALAR | STORE)                             \
  X(ldw, Instruction, 1, 2, MEMORY_ACCESS | SCALAR | LOAD)                     \
  X(stw, StoreInstruction, 3, 0,                                               \
    SIDE_EFFECTS | MEMORY_ACCESS | SCALAR | STORE)                             \
  X(startio, Instruction, 8, 1,                                                \
    SIDE_EFFECTS | LINE_BUFFER | SCALAR | LOAD | STORE)                        \
  X(rdstat, Instruction, 1, 1, MEMORY_ACCESS | SHIFT_NETWORK)                  \
  X(interrupt, Instruction, 2, 0, SIDE_EFFECTS | SCALAR)                       \
  X(stalli, Instruction, 1, 0, SIDE_EFFECTS | PASSES_INPUT | SCALAR)           \
  X(startioi, Instruction, 8, 1,                                               \
    SIDE_EFFECTS | LINE_BUFFER | SCALAR | LOAD | STORE)                        \
  X(madnn, ArithmeticInstruction, 3, 1, MULTIPLY)                              \
  X(msubnn, ArithmeticInstruction, 3, 1, MULTIPLY)                             \
  X(madnw, WideArithmeticInstruction, 3, 2, MULTIPLY | WIDE)                   \
  X(msubnw, WideArithmeticInstruction, 3, 2, MULTIPLY | WIDE)                  \
  X(madww, WideArithmeticInstruction, 4, 2, MULTIPLY | WIDE)                   \
  X(msubww, WideArithmeticInstruction, 4, 2, MULTIPLY | WIDE)                  \
  X(ldp, LoadInstruction, 1, 1, MEMORY_ACCESS | SHIFT_NETWORK | LOAD)          \
  X(ldpm, LoadInstruction, 3, 1,                                               \
    MEMORY_ACCESS | SHIFT_NETWORK | PASSES_INPUT | LOAD)                       \
  X(ldd, LoadInstruction, 1, 1, MEMORY_ACCESS | SHIFT_NETWORK | LOAD)          \
  X(lddm, LoadInstruction, 3, 1,                                               \
    MEMORY_ACCESS | SHIFT_NETWORK | PASSES_INPUT | LOAD)                       \
  X(stp, StoreInstruction, 2, 0,                                               \
    SIDE_EFFECTS | MEMORY_ACCESS | SHIFT_NETWORK | STORE)                      \
  X(stpm, StoreInstruction, 3, 0,                                              \
    SIDE_EFFECTS | MEMORY_ACCESS | SHIFT_NETWORK | STORE)                      \
  X(stdm, StoreInstruction, 3, 0,                                              \
    SIDE_EFFECTS | MEMORY_ACCESS | SHIFT_NETWORK | STORE)                      \
  X(stia, StoreInstruction, 2, 0,                                              \
    SIDE_EFFECTS | MEMORY_ACCESS | SHIFT_NETWORK | STORE)                      \
  X(mmov, ArithmeticInstruction, 1, 1, MEMORY_ACCESS | SHIFT_NETWORK)          \
  X(rdnx, Instruction, 2, 1,                                                   \
    MEMORY_ACCESS | SHIFT_NETWORK | TRAIT_EXCHANGES_LANES)                     \
  X(rdny, Instruction, 2, 1,                                                   \
    MEMORY_ACCESS | SHIFT_NETWORK | TRAIT_EXCHANGES_LANES)                     \
  X(rdnxyi, Instruction, 2, 1,                                                 \
    MEMORY_ACCESS | SHIFT_NETWORK | TRAIT_EXCHANGES_LANES)                     \
  X(voteand, Instruction, 1, 0, MEMORY_ACCESS | SCALAR)                        \
  X(quadrant, Instruction, 2, 1, MEMORY_ACCESS | SHIFT_NETWORK)                \
  X(mul, ArithmeticInstruction, 2, 1, COMMUTATIVE)                             \
  X(mad, ArithmeticInstruction, 3, 1, 0)                                       \
  X(msub, ArithmeticInstruction, 3, 1, 0)                                      \
  X(div, ArithmeticInstruction, 2, 1, 0)                                       \
  X(rem, ArithmeticInstruction, 2, 1, 0)                                       \
  X(rsqrt, ArithmeticInstruction, 1, 1, TRAIT_DEPENDS_ON_WIDTH)                \
  X(pcomb, ArithmeticInstruction, 3, 1, TRAIT_GIVES_PREDICATES)                \
  X(absd, ArithmeticInstruction, 2, 1, COMMUTATIVE)                            \
  X(dabs, VectorArithmeticInstruction, 1, 1, 0)                                \
  X(dadd, VectorArithmeticInstruction, 2, 1, COMMUTATIVE | ASSOCIATIVE)        \
  X(dsub, VectorArithmeticInstruction, 2, 1, 0)                                \
  X(dmax, VectorArithmeticInstruction, 2, 1, COMMUTATIVE | ASSOCIATIVE)        \
  X(dmin, VectorArithmeticInstruction, 2, 1, COMMUTATIVE | ASSOCIATIVE)        \
  X(davg, VectorArithmeticInstruction, 2, 1, COMMUTATIVE)                      \
  X(dshr, VectorArithmeticInstruction, 2, 1, 0)                                \
  X(dshl, VectorArithmeticInstruction, 2, 1, 0)                                \
  X(dseq, VectorArithmeticInstruction, 2, 1, COMMUTATIVE)                      \
  X(dsne, VectorArithmeticInstruction, 2, 1, COMMUTATIVE)                      \
  X(dslt, VectorArithmeticInstruction, 2, 1, 0)                                \
  X(dsle, VectorArithmeticInstruction, 2, 1, 0)                                \
  X(dsel, Instruction, 4, 1, 0)                                                \
  X(movw, WideArithmeticInstruction, 3, 2, SHIFT_NETWORK | WIDE)               \
  X(divw, WideArithmeticInstruction, 4, 2, WIDE)                               \
  X(shrw, WideArithmeticInstruction, 4, 2, WIDE)                               \
  X(shlw, WideArithmeticInstruction, 4, 2, WIDE)                               \
  X(mulhi, ArithmeticInstruction, 2, 1, COMMUTATIVE | TRAIT_DEPENDS_ON_WIDTH)  \
  X(dmadnn, VectorArithmeticInstruction, 3, 1, MULTIPLY)                       \
  X(dmsubnn, VectorArithmeticInstruction, 3, 1, MULTIPLY)                      \
  X(dmadnw, WideVectorArithmeticInstruction, 3, 2, MULTIPLY | WIDE)            \
  X(dmsubnw, WideVectorArithmeticInstruction, 3, 2, MULTIPLY | WIDE)           \
  X(dmadww, WideVectorArithmeticInstruction, 3, 2, MULTIPLY | WIDE)            \
  X(dmsubww, WideVectorArithmeticInstruction, 3, 2, MULTIPLY | WIDE)           \
  X(absfp, ArithmeticInstruction, 1, 1, FLOATING_POINT)                        \
  X(addfp, ArithmeticInstruction, 2, 1, COMMUTATIVE | FLOATING_POINT)          \
  X(mulfp, ArithmeticInstruction, 2, 1, COMMUTATIVE | FLOATING_POINT)          \
  X(madfp, ArithmeticInstruction, 3, 1, FLOATING_POINT)                        \
  X(subfp, ArithmeticInstruction, 2, 1, FLOATING_POINT)                        \
  X(divfp, ArithmeticInstruction, 2, 1, FLOATING_POINT)                        \
  X(maxfp, ArithmeticInstruction, 2, 1, FLOATING_POINT)                        \
  X(minfp, ArithmeticInstruction, 2, 1, FLOATING_POINT)                        \
  X(roundfp, ArithmeticInstruction, 1, 1, FLOATING_POINT)                      \
  X(rcpfp, ArithmeticInstruction, 1, 1, FLOATING_POINT)                        \
  X(rsqrtfp, ArithmeticInstruction, 1, 1, FLOATING_POINT)                      \
  X(seqfp, ArithmeticInstruction, 2, 1,                                        \
    COMMUTATIVE | FLOATING_POINT | TRAIT_GIVES_PREDICATES)                     \
  X(snefp, ArithmeticInstruction, 2, 1,                                        \
    COMMUTATIVE | FLOATING_POINT | TRAIT_GIVES_PREDICATES)                     \
  X(sltfp, ArithmeticInstruction, 2, 1,                                        \
    FLOATING_POINT | TRAIT_GIVES_PREDICATES)                                   \
  X(slefp, ArithmeticInstruction, 2, 1,                                        \
    FLOATING_POINT | TRAIT_GIVES_PREDICATES)                                   \
  X(i2f, Instruction, 1, 1, FLOATING_POINT)                                    \
  X(f2i, Instruction, 1, 1, 0)                                                 \
  X(load, LoadInstruction, 2, 1, MEMORY_ACCESS | LOAD | HIGH_LEVEL)            \
  X(store, StoreInstruction, 3, 0,                                             \
    SIDE_EFFECTS | MEMORY_ACCESS | STORE | HIGH_LEVEL)                         \
  X(ldc, LoadInstruction, 2, 1, MEMORY_ACCESS | LOAD | HIGH_LEVEL)             \
  X(lut, LoadInstruction, 2, 1, MEMORY_ACCESS | LOAD | HIGH_LEVEL)             \
  X(daadd, StoreInstruction, 3, 1,                                             \
    SIDE_EFFECTS | MEMORY_ACCESS | ACCUMULATE | LOAD | STORE | HIGH_LEVEL)     \
  X(daaddfp, StoreInstruction, 3, 1,                                           \
    SIDE_EFFECTS | MEMORY_ACCESS | FLOATING_POINT | ACCUMULATE | LOAD |        \
        STORE | HIGH_LEVEL)                                                    \
  X(vlddm, LoadInstruction, 4, 1,                                              \
    MEMORY_ACCESS | SHIFT_NETWORK | PASSES_INPUT | HIGH_LEVEL)                 \
  X(vldpm, LoadInstruction, 4, 1,                                              \
    MEMORY_ACCESS | SHIFT_NETWORK | PASSES_INPUT)                              \
  X(vstpm, Instruction, 4, 0, MEMORY_ACCESS | SHIFT_NETWORK)                   \
  X(vldu, Instruction, 1, 0, SCALAR | LOAD)                                    \
  X(aadd, StoreInstruction, 11, 0,                                             \
    SIDE_EFFECTS | MEMORY_ACCESS | ACCUMULATE | LOAD | STORE | HIGH_LEVEL)     \
  X(aaddfp, StoreInstruction, 11, 0,                                           \
    SIDE_EFFECTS | MEMORY_ACCESS | FLOATING_POINT | ACCUMULATE | LOAD |        \
        STORE | HIGH_LEVEL)                                                    \
  X(terminate, Instruction, 0, 0, SIDE_EFFECTS | SCALAR | HIGH_LEVEL)          \
  X(assert, Instruction, 1, 0, SIDE_EFFECTS | MEMORY_ACCESS | HIGH_LEVEL)      \
  X(voteor, Instruction, 1, 0, MEMORY_ACCESS | SCALAR)                         \
  X(snop, Instruction, 0, 0, SCALAR)                                           \
  X(membar, Instruction, 0, 0, SIDE_EFFECTS | DECLARATION | SCALAR)            \
  X(membarall, Instruction, 0, 0, SIDE_EFFECTS | DECLARATION | SCALAR)         \
  X(memdep, Instruction, 0, 0, DECLARATION | SCALAR)                           \
  X(def, ArithmeticInstruction, 0, 1,                                          \
    SIDE_EFFECTS | SHIFT_NETWORK | DECLARATION)                                \
  X(undef, ArithmeticInstruction, 0, 0, SHIFT_NETWORK | DECLARATION)           \
  X(declvec, ArithmeticInstruction, 0, 0, DECLARATION)                         \
  X(set, ArithmeticInstruction, 1, 1, SHIFT_NETWORK)                           \
  X(copy, ArithmeticInstruction, 1, 1, SHIFT_NETWORK | PASSES_INPUT)           \
  X(pack, Instruction, 2, 1, SHIFT_NETWORK | TRAIT_DEPENDS_ON_WIDTH)           \
  X(unpack, Instruction, 1, 2, SHIFT_NETWORK | WIDE | TRAIT_DEPENDS_ON_WIDTH)  \
  X(input, LoadInstruction, 10, 1,                                             \
    MEMORY_ACCESS | SHIFT_NETWORK | LOAD | HIGH_LEVEL)                         \
  X(output, StoreInstruction, 11, 0,                                           \
    SIDE_EFFECTS | MEMORY_ACCESS | SHIFT_NETWORK | STORE | HIGH_LEVEL)         \
  X(vbranch, Instruction, 1, 1, SCALAR | HIGH_LEVEL)                           \
  X(block_start, Instruction, 0, 0, BLOCK_START | SCALAR)                      \
  X(block_end, Instruction, 0, 0, BLOCK_END | SCALAR)                          \
  X(loop, Instruction, 0, 0, SIDE_EFFECTS | BLOCK_START | SCALAR | HIGH_LEVEL) \
  X(endloop, Instruction, 0, 0,                                                \
    SIDE_EFFECTS | BLOCK_END | SCALAR | HIGH_LEVEL)                            \
  X(is_first_xy, Instruction, 1, 1, SIDE_EFFECTS | SCALAR | HIGH_LEVEL)        \
  X(if, Instruction, 0, 0, SIDE_EFFECTS | BLOCK_START | SCALAR | HIGH_LEVEL)   \
  X(endif, Instruction, 0, 0, SIDE_EFFECTS | BLOCK_END | SCALAR | HIGH_LEVEL)  \
  X(srdstat, Instruction, 1, 1, SIDE_EFFECTS | SCALAR)                         \
  X(ldvec, Instruction, 5, 1,                                                  \
    SIDE_EFFECTS | LINE_BUFFER | SCALAR | LOAD | HIGH_LEVEL)                   \
  X(stvec, Instruction, 14, 1,                                                 \
    SIDE_EFFECTS | LINE_BUFFER | SCALAR | STORE | HIGH_LEVEL)                  \
  X(ldsheet, Instruction, 14, 1, LINE_BUFFER | SCALAR | LOAD | HIGH_LEVEL)     \
  X(stsheet, Instruction, 14, 1,                                               \
    SIDE_EFFECTS | LINE_BUFFER | SCALAR | STORE | HIGH_LEVEL)                  \
  X(consume, Instruction, 8, 0,                                                \
    SIDE_EFFECTS | LINE_BUFFER | SCALAR | LOAD | HIGH_LEVEL)                   \
  X(commit, Instruction, 8, 0,                                                 \
    SIDE_EFFECTS | LINE_BUFFER | SCALAR | STORE | HIGH_LEVEL)                  \
  X(dump, Instruction, 0, 0,                                                   \
    SIDE_EFFECTS | MEMORY_ACCESS | SCALAR | HIGH_LEVEL)                        \
  X(dumpc, Instruction, 1, 0,                                                  \
    SIDE_EFFECTS | MEMORY_ACCESS | SCALAR | HIGH_LEVEL)                        \
  X(dump32, Instruction, 0, 0,                                                 \
    SIDE_EFFECTS | MEMORY_ACCESS | SCALAR | HIGH_LEVEL)                        \
  X(dumpswfp, Instruction, 0, 0,                                               \
    SIDE_EFFECTS | MEMORY_ACCESS | SCALAR | HIGH_LEVEL)                        \
  X(shift, Instruction, 3, 1,                                                  \
    MEMORY_ACCESS | SHIFT_NETWORK | HIGH_LEVEL | TRAIT_EXCHANGES_LANES)        \
  X(share_group, Instruction, 3, 1,                                            \
    MEMORY_ACCESS | SHIFT_NETWORK | HIGH_LEVEL | TRAIT_EXCHANGES_LANES)        \
  X(broadcast, Instruction, 5, 1,                                              \
    SHIFT_NETWORK | HIGH_LEVEL | TRAIT_EXCHANGES_LANES)                        \
  X(butterfly, Instruction, 4, 1,                                              \
    SHIFT_NETWORK | HIGH_LEVEL | TRAIT_EXCHANGES_LANES)                        \
  X(compact, Instruction, 3, 1,                                                \
    SHIFT_NETWORK | HIGH_LEVEL | TRAIT_EXCHANGES_LANES)                        \
  X(expand, Instruction, 3, 1,                                                 \
    SHIFT_NETWORK | HIGH_LEVEL | TRAIT_EXCHANGES_LANES)                        \
  X(assemble, Instruction, 8, 1,                                               \
    MEMORY_ACCESS | SHIFT_NETWORK | ALWAYS_SHIFT | HIGH_LEVEL |                \
        TRAIT_EXCHANGES_LANES)                                                 \
  X(makehalo, Instruction, 2, 1, SHIFT_NETWORK | DECLARATION | ALWAYS_SHIFT)

// What holds for every instruction with an opcode, and the attribute's bit.
#define KORVANE_INSTRUCTION_ATTRIBUTES(X)                                  \
  X(COMMUTATIVE, 0)                                                        \
  X(ASSOCIATIVE, 1)                                                        \
  X(SIDE_EFFECTS, 2)  /* Needed even if nobody reads its outputs. */       \
  X(MEMORY_ACCESS, 3) /* Also reads of state, such as other lanes. */      \
  X(SHIFT_NETWORK, 4) /* May write registers that cover the halo. */       \
  X(FLOATING_POINT, 5)                                                     \
  X(PASSES_INPUT, 6)    /* An output may repeat an input. */               \
  X(ACCUMULATE, 7)      /* Adds to a buffer. */                            \
  X(BUNDLEABLE, 8)      /* Fits into one of the two 16-bit ALUs. */        \
  X(BLOCK_START, 9)     /* block_start, loop, if */                        \
  X(BLOCK_END, 10)      /* block_end, endloop, endif */                    \
  X(DECLARATION, 11)    /* Tells the compiler something, runs nowhere. */  \
  X(LINE_BUFFER, 12)    /* Reads or writes line buffers. */                \
  X(ALWAYS_SHIFT, 13)   /* Always writes registers that cover the halo. */ \
  X(SCALAR, 14)         /* Runs on the scalar unit only. */                \
  X(MULTIPLY, 15)       /* Multiplies and accumulates. */                  \
  X(PREDICATE, 16)      /* Its result is a predicate. */                   \
  X(WIDE, 17)           /* Two results: the low and the high half. */      \
  X(LOAD, 18)           /* Reads memory. */                                \
  X(STORE, 19)          /* Writes memory. */                               \
  X(HIGH_LEVEL, 20)     /* Lowered before the program can run. */          \
  X(INVERTED_CARRY, 21) /* A set carry means "nothing borrowed". */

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
