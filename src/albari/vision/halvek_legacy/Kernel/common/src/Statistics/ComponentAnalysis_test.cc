/*
 * Checks what est_LDA and est_ICA store, copy and drop. Results go through text and binary and
 * back, settings are read over changed values, and working memory must stay out of copies.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/ComponentAnalysis.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(LDATest, IsStoredAsItIs) {
  est_LDA lda;
  lda.sizeArr.append(2);
  lda.avg = floatVec({1});
  lda.avgArr.append(floatVec({2}));
  lda.sbMat = floatMat({{3}});
  lda.swMat = floatMat({{4}});
  lda.eigenValueArr.append(5);
  lda.eigenVectorMat = floatMat({{6}});
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    est_LDA other;
    readFrom(written(lda, ioType), other, ioType);
    // Compares the written text, because operator== looks at the class alone and would accept an
    // empty other.
    EXPECT_EQ(written(other), written(lda));
  }
  EXPECT_TRUE(lda == est_LDA());
  lda.free();
  EXPECT_EQ(written(lda), written(est_LDA()));
}

TEST(ICATest, StoresItsSettings) {
  const std::string text =
      "est_ICA 1.00\n"
      "number of basis retained = -1\n"
      "number of ICA =            -1\n"
      "method =                   1\n"
      "maximum number of iterations per try = 500\n"
      "maximum number of tries =  5\n"
      "epsilon =\t\t\t\t\t0.0001\n";
  EXPECT_EQ(written(est_ICA()), text);
  est_ICA other;
  other.maxTries = 0;
  other.epsilon = 0;
  readFrom(text, other);
  EXPECT_EQ(written(other), text);
  // Cuts the text at the first tab, so that one space stands where the label has tabs; the reader
  // must refuse it.
  EXPECT_THROW(readFrom(text.substr(0, text.find('\t')) + " 0.0001\n", other),
               ert_Error);
}

TEST(ICATest, CopiesOnlyItsSettings) {
  est_ICA ica;
  ica.numIca = 3;
  ica.work.vecs[0] = floatVec({1});
  est_ICA other;
  other.work.mats[4] = floatMat({{2}});
  other = ica;
  EXPECT_EQ(other.numIca, 3);
  EXPECT_EQ(other.work.vecs[0].size(), 0);
  // Assignment neither copies nor clears work: other keeps its own matrix until free().
  EXPECT_EQ(other.work.mats[4].height(), 1);
  EXPECT_EQ(est_ICA(ica).work.vecs[0].size(), 0);
  other.free();
  EXPECT_EQ(other.work.mats[4].height(), 0);
}

}  // namespace

FACE_NAMESPACE_END
