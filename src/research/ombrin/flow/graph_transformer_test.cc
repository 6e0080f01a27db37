/*
 * Checks which nodes and chains GraphTransformer offers, in which order, and what it does with
 * each answer. SequenceFunction and RecordingReporter write down the chains offered and the
 * reports made, and the tests compare those lists. Node ids count up from 0 with the innermost
 * call first, so a nest of four relus is the chain 0-1-2-3.
 */
#include "research/ombrin/flow/graph_transformer.h"

#include <functional>
#include <utility>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr BHWC kShape = {1, 8, 8, 4};

class RecordingReporter : public TransformationReporter {
 public:
  void ReportDeclined(const std::string& transformation,
                      const std::string& nodes,
                      const std::string& message) override {
    reports.push_back(
        absl::StrCat(transformation, " declined ", nodes, ": ", message));
  }
  void ReportApplied(const std::string& transformation,
                     const std::string& nodes,
                     const std::string& message) override {
    reports.push_back(
        absl::StrCat(transformation, " applied ", nodes, ": ", message));
  }

  std::vector<std::string> reports;
};

// Runs a function on every chain and notes which ones it saw.
class SequenceFunction : public SequenceTransformation {
 public:
  using Function =
      std::function<TransformResult(const std::vector<Node*>&, Model*)>;

  // The default result is kSkipped, so such a pass changes nothing and just lists the chains.
  explicit SequenceFunction(
      int32_t length,
      Function function = [](auto&&...) { return TransformResult(); })
      : length_(length), function_(std::move(function)) {}

  int32_t SequenceLength() const override { return length_; }
  TransformResult ApplyToNodesSequence(const std::vector<Node*>& sequence,
                                       Model* graph) override {
    std::string text;
    // The ids stand side by side: "12" is nodes 1 and 2, which is clear as long as ids have one
    // digit.
    for (const Node* node : sequence) absl::StrAppend(&text, node->id);
    seen.push_back(text);
    return function_(sequence, graph);
  }

  std::vector<std::string> seen;

 private:
  const int32_t length_;
  const Function function_;
};

class GraphTransformerTest : public testing::Test {
 protected:
  ValueId Relu(ValueId input) {
    return AddOperation(OperationType::kReLU, ReLUAttributes(), {input}, kShape,
                        &graph_);
  }
  ValueId Add(ValueId a, ValueId b) {
    return AddOperation(OperationType::kAdd, AddAttributes(), {a, b}, kShape,
                        &graph_);
  }

  Model graph_;
  RecordingReporter reporter_;
  // Declared after graph_ and reporter_, whose addresses it keeps, so it is made after them and
  // destroyed before them.
  GraphTransformer transformer_{&graph_, &reporter_};
};

TEST_F(GraphTransformerTest, WindowSlidesAlongAChain) {
  Relu(Relu(Relu(Relu(AddInput(kShape, &graph_)))));
  // All four run on one transformer, so a pass must not leave its visited nodes behind for the
  // next.
  SequenceFunction pairs(2), triples(3), single(1), too_long(5);
  EXPECT_TRUE(transformer_.Apply("", &pairs));
  EXPECT_THAT(pairs.seen, ElementsAre("01", "12", "23"));
  EXPECT_TRUE(transformer_.Apply("", &triples));
  EXPECT_THAT(triples.seen, ElementsAre("012", "123"));
  EXPECT_TRUE(transformer_.Apply("", &single));
  EXPECT_THAT(single.seen, ElementsAre("0", "1", "2", "3"));
  // Four nodes never fill a window of five, so the transformation is not called at all.
  EXPECT_TRUE(transformer_.Apply("", &too_long));
  EXPECT_THAT(too_long.seen, IsEmpty());
}

// 0-1 branches into 2-3 and 4, which meet in 5-6.
TEST_F(GraphTransformerTest, BranchesEndChainsAndStartNewOnes) {
  const ValueId fork = Relu(Relu(AddInput(kShape, &graph_)));
  const ValueId left = Relu(Relu(fork));
  Relu(Add(left, Relu(fork)));
  // Node 1 feeds both 2 and 4, so neither 1-2 nor 1-4 is a pair. Node 5 reads from 3 and 4, so it
  // starts a new chain, and just once though both branches reach it. Node 4 alone is too short to
  // be seen.
  SequenceFunction pairs(2);
  EXPECT_TRUE(transformer_.Apply("", &pairs));
  EXPECT_THAT(pairs.seen, ElementsAre("01", "23", "56"));
}

TEST_F(GraphTransformerTest, ChangedGraphIsSearchedAgain) {
  Relu(Relu(Relu(Relu(AddInput(kShape, &graph_)))));
  SequenceFunction merge(2, [](const std::vector<Node*>& pair, Model* graph) {
    // The kept node takes over the output of the removed one: relu 0 produces value 2 after the
    // first change, then 3, then 4. No node comes before it, so the search starts at 0 again and
    // finds its new neighbour.
    EXPECT_TRUE(RemoveFollowingNode(graph, pair[1]->id, pair[0]->id).ok());
    return TransformResult{TransformStatus::kApplied, "one less"};
  });
  EXPECT_TRUE(transformer_.Apply("merge", &merge));
  EXPECT_EQ(TextOf(graph_), "relu(0)=4");
  EXPECT_THAT(reporter_.reports, ElementsAre("merge applied 0+1: one less",
                                             "merge applied 0+2: one less",
                                             "merge applied 0+3: one less"));
}

TEST_F(GraphTransformerTest, OnlyInvalidEndsAPass) {
  Relu(Relu(Relu(AddInput(kShape, &graph_))));
  // The function below holds this by reference, so a later assignment changes what the same
  // transformation returns.
  TransformStatus status = TransformStatus::kDeclined;
  SequenceFunction transformation(2, [&status](auto&&...) {
    return TransformResult{status, "no"};
  });
  EXPECT_TRUE(transformer_.Apply("t", &transformation));
  EXPECT_THAT(reporter_.reports,
              ElementsAre("t declined 0+1: no", "t declined 1+2: no"));

  status = TransformStatus::kInvalid;
  transformation.seen.clear();
  EXPECT_FALSE(transformer_.Apply("t", &transformation));
  EXPECT_THAT(transformation.seen, ElementsAre("01"));
  // Still the two from the first pass, as kInvalid is not reported.
  EXPECT_EQ(reporter_.reports.size(), 2);
}

TEST_F(GraphTransformerTest, NodePassLeavesOutNewNodes) {
  class Duplicate : public NodeTransformation {
    TransformResult ApplyToNode(Node*, Model* graph) override {
      graph->AddNode();
      return {TransformStatus::kApplied, ""};
    }
  } duplicate;
  Relu(Relu(AddInput(kShape, &graph_)));
  EXPECT_TRUE(transformer_.Apply("duplicate", &duplicate));
  // Two nodes became four, but the ids were listed before the first call, so 2 and 3 were not
  // visited.
  EXPECT_EQ(graph_.Nodes().size(), 4);
  EXPECT_THAT(reporter_.reports,
              ElementsAre("duplicate applied 0: ", "duplicate applied 1: "));
}

TEST_F(GraphTransformerTest, EmptyGraphIsDone) {
  // Without graph inputs nothing is queued, and that counts as success.
  SequenceFunction pairs(2);
  EXPECT_TRUE(transformer_.Apply("", &pairs));
  EXPECT_THAT(pairs.seen, IsEmpty());
}

}  // namespace
}  // namespace research::ombrin::flow
