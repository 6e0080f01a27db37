/*
 * Checks Model on a small chain of two nodes and four values that the fixture builds anew for each
 * test. The tests change links, erase elements or copy the graph, then read it back through the
 * queries and compare ids, mostly with their order. Refused changes are compared by code and
 * message, and links are read again afterwards to show that nothing moved.
 */
#include "research/ombrin/flow/model.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin::flow {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Serves nodes and values alike, as both ids are uint32_t. Keeps the order of the list, which
// ElementsAre then compares.
template <typename T>
std::vector<uint32_t> Ids(const std::vector<T*>& elements) {
  std::vector<uint32_t> ids;
  for (const T* element : elements) ids.push_back(element->id);
  return ids;
}

// in -> first -> middle -> second -> out, and a lone value.
class ModelTest : public testing::Test {
 protected:
  ModelTest() {
    EXPECT_TRUE(model_.LinkConsumer(first_, in_).ok());
    EXPECT_TRUE(model_.LinkProducer(first_, middle_).ok());
    EXPECT_TRUE(model_.LinkConsumer(second_, middle_).ok());
    EXPECT_TRUE(model_.LinkProducer(second_, out_).ok());
  }

  // Must stay the first member: members are initialized in the order of declaration, and the ids
  // below call it. Values get 0 to 3 and nodes, counted apart, 0 and 1.
  Model model_;
  const ValueId in_ = model_.AddValue()->id;
  const ValueId middle_ = model_.AddValue()->id;
  const ValueId out_ = model_.AddValue()->id;
  const ValueId lone_ = model_.AddValue()->id;
  const NodeId first_ = model_.AddNode()->id;
  const NodeId second_ = model_.AddNode()->id;
};

// lone_ has neither producer nor consumer and so stands in both lists.
TEST_F(ModelTest, EndsAreInputsAndOutputs) {
  EXPECT_THAT(Ids(model_.GraphInputs()), ElementsAre(in_, lone_));
  EXPECT_THAT(Ids(model_.GraphOutputs()), ElementsAre(out_, lone_));
  EXPECT_TRUE(model_.IsInputValue(in_));
  EXPECT_FALSE(model_.IsOutputValue(in_));
  EXPECT_EQ(model_.ProducerOf(in_), nullptr);
  EXPECT_EQ(model_.ProducerOf(middle_)->id, first_);
  EXPECT_THAT(Ids(model_.ConsumersOf(middle_)), ElementsAre(second_));
}

TEST_F(ModelTest, UnknownIdsGiveNothing) {
  EXPECT_THAT(model_.NodeInputs(9), IsEmpty());
  EXPECT_THAT(model_.NodeOutputs(9), IsEmpty());
  EXPECT_THAT(model_.ConsumersOf(9), IsEmpty());
  EXPECT_EQ(model_.ProducerOf(9), nullptr);
  EXPECT_EQ(model_.NodeById(9), nullptr);
  EXPECT_EQ(model_.ValueById(9), nullptr);
  EXPECT_FALSE(model_.IsInputValue(9));
  EXPECT_FALSE(model_.IsOutputValue(9));
}

// The old link must vanish on both sides: from the outputs of first_ and from the producer that
// the value names.
TEST_F(ModelTest, ValueMovesToItsNewProducer) {
  const NodeId other = model_.AddNode()->id;
  ASSERT_TRUE(model_.LinkProducer(other, middle_).ok());
  EXPECT_THAT(Ids(model_.NodeOutputs(first_)), IsEmpty());
  EXPECT_THAT(Ids(model_.NodeOutputs(other)), ElementsAre(middle_));
  EXPECT_EQ(model_.ProducerOf(middle_)->id, other);
}

TEST_F(ModelTest, ImpossibleLinksAreRefused) {
  ASSERT_TRUE(model_.EraseValue(lone_).ok());
  const NodeId erased = model_.AddNode()->id;
  ASSERT_TRUE(model_.EraseNode(erased).ok());
  // All calls run in order while the array is built, before the loop compares a status. An erased
  // id reports OUT_OF_RANGE like one that never existed, but with its own message. Where both ids
  // are unknown, as in (9, 9), the value's error is expected.
  const struct {
    util::Status status;
    int code;
    const char* message;
  } kCases[] = {
      {model_.LinkProducer(first_, middle_), util::error::INVALID_ARGUMENT,
       "Node is already a producer of the value"},
      {model_.LinkProducer(first_, in_), util::error::INVALID_ARGUMENT,
       "Node is a consumer of the value"},
      {model_.LinkConsumer(first_, middle_), util::error::INVALID_ARGUMENT,
       "Node is a producer of the value"},
      {model_.LinkConsumer(second_, middle_), util::error::INVALID_ARGUMENT,
       "Node is already a consumer of the value"},
      {model_.UnlinkProducer(in_), util::error::INVALID_ARGUMENT,
       "Value does not have a producer"},
      {model_.UnlinkConsumer(second_, in_), util::error::INVALID_ARGUMENT,
       "Node is not a consumer of the value"},
      {model_.LinkConsumer(9, 9), util::error::OUT_OF_RANGE,
       "ValueId is out of range"},
      {model_.LinkConsumer(9, in_), util::error::OUT_OF_RANGE,
       "NodeId is out of range"},
      {model_.EraseValue(lone_), util::error::OUT_OF_RANGE,
       "Value is already deleted"},
      {model_.EraseNode(erased), util::error::OUT_OF_RANGE,
       "Node is already deleted"},
  };
  for (const auto& c : kCases) {
    EXPECT_EQ(c.status, util::Status(c.code, c.message));
  }
  EXPECT_THAT(Ids(model_.NodeInputs(second_)), ElementsAre(middle_));
  EXPECT_THAT(Ids(model_.NodeOutputs(first_)), ElementsAre(middle_));
}

// Without first_, middle_ has no producer and in_ no consumer, so they become an input and an
// output. The next node gets id 2, not the free 0.
TEST_F(ModelTest, ErasedNodeLeavesItsValuesAndItsId) {
  ASSERT_TRUE(model_.EraseNode(first_).ok());
  EXPECT_EQ(model_.NodeById(first_), nullptr);
  EXPECT_TRUE(model_.IsInputValue(middle_));
  EXPECT_TRUE(model_.IsOutputValue(in_));
  EXPECT_THAT(Ids(model_.Nodes()), ElementsAre(second_));
  EXPECT_EQ(model_.AddNode()->id, second_ + 1);
}

// middle_ has no producer after this, yet an erased value does not count as an input.
TEST_F(ModelTest, ErasedValueLeavesTheNodes) {
  ASSERT_TRUE(model_.EraseValue(middle_).ok());
  EXPECT_EQ(model_.ValueById(middle_), nullptr);
  EXPECT_FALSE(model_.IsInputValue(middle_));
  EXPECT_THAT(model_.NodeOutputs(first_), IsEmpty());
  EXPECT_THAT(model_.NodeInputs(second_), IsEmpty());
}

// second_ reads middle_ and then lone_. With middle_ gone, in_ is linked behind lone_, which gives
// lone_, in_.
TEST_F(ModelTest, NodeInFrontHandsOverItsInputs) {
  ASSERT_TRUE(model_.LinkConsumer(second_, lone_).ok());
  ASSERT_TRUE(RemovePrecedingNode(&model_, first_, second_).ok());
  EXPECT_THAT(Ids(model_.NodeInputs(second_)), ElementsAre(lone_, in_));
  EXPECT_EQ(model_.ValueById(middle_), nullptr);
}

TEST_F(ModelTest, NodeBehindHandsOverItsOutputs) {
  ASSERT_TRUE(RemoveFollowingNode(&model_, second_, first_).ok());
  EXPECT_THAT(Ids(model_.NodeOutputs(first_)), ElementsAre(out_));
  EXPECT_EQ(model_.ValueById(middle_), nullptr);
}

TEST_F(ModelTest, NodeWithOtherNeighboursStays) {
  // A second reader of middle_ blocks the first removal, as it would lose its input.
  const NodeId other = model_.AddNode()->id;
  ASSERT_TRUE(model_.LinkConsumer(other, middle_).ok());
  EXPECT_EQ(RemovePrecedingNode(&model_, first_, second_).message(),
            "Output from to_remove node has other consumers");
  ASSERT_TRUE(model_.LinkConsumer(second_, lone_).ok());
  EXPECT_EQ(RemoveFollowingNode(&model_, second_, first_).message(),
            "To_remove node has other inputs");
  EXPECT_THAT(Ids(model_.NodeInputs(second_)), ElementsAre(middle_, lone_));
  EXPECT_THAT(Ids(model_.ConsumersOf(middle_)), ElementsAre(second_, other));
}

// lone_ is linked to second_ before first_, so link order differs from id order, and the erased
// in_ leaves a gap at 0 that the copy must keep.
TEST_F(ModelTest, CopyKeepsIdsAndOrder) {
  ASSERT_TRUE(model_.LinkConsumer(second_, lone_).ok());
  ASSERT_TRUE(model_.LinkConsumer(first_, lone_).ok());
  ASSERT_TRUE(model_.EraseValue(in_).ok());
  model_.NodeById(first_)->operation = {"relu", ReLUAttributes{6.0f}};
  model_.ValueById(out_)->tensor = {"out", {1, 2, 3, 4}};

  Model copy;
  // Gives the copy content of its own, which CopyTo must replace.
  copy.AddNode();
  model_.CopyTo(&copy);
  ASSERT_TRUE(model_.EraseNode(second_).ok());  // The copy stands alone.

  EXPECT_THAT(Ids(copy.Nodes()), ElementsAre(first_, second_));
  EXPECT_THAT(Ids(copy.Values()), ElementsAre(middle_, out_, lone_));
  EXPECT_THAT(Ids(copy.NodeInputs(second_)), ElementsAre(middle_, lone_));
  EXPECT_THAT(Ids(copy.ConsumersOf(lone_)), ElementsAre(second_, first_));
  // Compares pointers: links in the copy must lead to its own nodes, not to those of model_.
  EXPECT_EQ(copy.ProducerOf(out_), copy.NodeById(second_));
  EXPECT_EQ(copy.NodeById(first_)->operation.As<ReLUAttributes>().clip, 6.0f);
  EXPECT_EQ(copy.ValueById(out_)->tensor.name, "out");
  EXPECT_EQ(copy.AddValue()->id, lone_ + 1);
}

}  // namespace
}  // namespace research::ombrin::flow
