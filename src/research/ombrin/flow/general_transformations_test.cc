/*
 * Builds small graphs and checks what is left of them after SimplifyGraph. The fixture's helpers
 * add an input or a node and hand back a value id, so nested calls read as a chain from the inside
 * out. The tests mostly compare TextOf, where "relu(0)=4" is a relu that reads value 0 and
 * produces value 4. Values are numbered in the order they are added, and simplifying keeps the old
 * numbers, so gaps show what has gone.
 */
#include "research/ombrin/flow/general_transformations.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow {
namespace {

constexpr BHWC kShape = {1, 8, 8, 3};

class GeneralTransformationsTest : public testing::Test {
 protected:
  ValueId Input() { return AddInput(kShape, &graph_); }

  // `attributes` must hold the very type that is read back later, since std::any gives up a value
  // only as the type that went in.
  ValueId Operate(OperationType type, const std::any& attributes,
                  const std::vector<ValueId>& inputs,
                  const BHWC& output = kShape) {
    return AddOperation(type, attributes, inputs, output, &graph_);
  }
  ValueId Relu(ValueId input) {
    return Operate(OperationType::kReLU, ReLUAttributes(), {input});
  }
  // The node has no inputs, but its value has a producer, so it does not count as an input of the
  // graph.
  ValueId Constant(const BHWC& shape, const std::vector<float>& data) {
    return Operate(OperationType::kConst,
                   ConstTensorAttributes{{"", shape, data}}, {}, shape);
  }
  ValueId Pad(ValueId input, const HWC& prepended, const HWC& appended) {
    return Operate(
        OperationType::kPad,
        PadAttributes{PaddingContentType::kZeros, prepended, appended},
        {input});
  }

  // Changes graph_ itself. A failure is recorded without ending the test, and the text is still
  // returned.
  std::string Simplified() {
    EXPECT_TRUE(SimplifyGraph(&graph_).ok());
    return TextOf(graph_);
  }

  Model graph_;
};

// The size stays 8 by 8, and the sum and the concat have a single input. The relu ends up
// producing value 4, which soft_max already read, and values 1 to 3 are gone.
TEST_F(GeneralTransformationsTest, NeedlessOperationsDisappear) {
  ValueId value = Relu(Input());
  value =
      Operate(OperationType::kUpsample2D,
              Upsample2DAttributes{{8, 8}, UpsamplingType::kBilinear}, {value});
  value = Operate(OperationType::kAdd, AddAttributes(), {value});
  value = Operate(OperationType::kConcat, ConcatAttributes(), {value});
  Operate(OperationType::kSoftMax, SoftMaxAttributes(), {value});
  EXPECT_EQ(Simplified(), "relu(0)=4 soft_max(4)=5");
}

// The upsampling goes from 8 to 16 rows, the first sum has one input but a constant in `param`,
// and the second has two inputs.
TEST_F(GeneralTransformationsTest, UsefulOnesStay) {
  const ValueId value = Relu(Input());
  const ValueId bigger =
      Operate(OperationType::kUpsample2D,
              Upsample2DAttributes{{16, 8}, UpsamplingType::kBilinear}, {value},
              {1, 16, 8, 3});
  AddAttributes constant;
  constant.param = Tensor<Linear>{"", {3}, {1, 2, 3}};
  const ValueId sum = Operate(OperationType::kAdd, constant, {bigger});
  Operate(OperationType::kAdd, AddAttributes(), {sum, Relu(Input())});
  EXPECT_EQ(Simplified(),
            "relu(0)=1 upsample_2d(1)=2 add(2)=3 relu(4)=5 add(3,5)=6");
}

// Both inputs come from one node, but they are two.
TEST_F(GeneralTransformationsTest, SumOfTwoOutputsOfANodeStays) {
  const ValueId a = Relu(Input());
  const ValueId b = Input();
  // Node 0 is the relu, as adding an input makes no node. Both values now lead from it to the sum,
  // so the two nodes form a chain and the transformation itself has to count the inputs.
  ASSERT_TRUE(graph_.LinkProducer(0, b).ok());
  Operate(OperationType::kAdd, AddAttributes(), {a, b});
  EXPECT_EQ(Simplified(), "relu(0)=1,2 add(1,2)=3");
}

TEST_F(GeneralTransformationsTest, ConcatWithZerosIsPadding) {
  const struct {
    Axis axis;
    BHWC zeros;
    bool first;
    HWC prepended, appended;
  } kCases[] = {
      {Axis::kWidth, {1, 8, 2, 3}, false, {0, 0, 0}, {0, 2, 0}},
      {Axis::kWidth, {1, 8, 2, 3}, true, {0, 2, 0}, {0, 0, 0}},
      {Axis::kHeight, {1, 4, 8, 3}, true, {4, 0, 0}, {0, 0, 0}},
      {Axis::kChannels, {1, 8, 8, 5}, false, {0, 0, 0}, {0, 0, 5}},
  };
  for (const auto& c : kCases) {
    Model graph;
    const ValueId input = AddInput(kShape, &graph);
    // Negative zero has to count as zero too.
    const ValueId zeros =
        AddOperation(OperationType::kConst,
                     ConstTensorAttributes{{"", c.zeros, {0.0f, -0.0f}}}, {},
                     c.zeros, &graph);
    AddOperation(OperationType::kConcat, ConcatAttributes{c.axis},
                 c.first ? std::vector<ValueId>{zeros, input}
                         : std::vector<ValueId>{input, zeros},
                 kShape, &graph);
    ASSERT_TRUE(SimplifyGraph(&graph).ok());
    // The constant's node has gone, so the pad is the first node left.
    ASSERT_EQ(TextOf(graph), "pad(0)=2");
    const auto& pad = graph.Nodes()[0]->operation.As<PadAttributes>();
    EXPECT_EQ(pad.prepended, c.prepended);
    EXPECT_EQ(pad.appended, c.appended);
  }
}

// The first constant has a 1 among its numbers. The second is all zeros but is joined along the
// batch, for which an HWC padding has no place.
TEST_F(GeneralTransformationsTest, OtherConcatsStay) {
  const ValueId ones = Constant({1, 8, 2, 3}, {0, 1});
  const ValueId zeros = Constant({1, 8, 8, 3}, {0});
  Operate(OperationType::kConcat, ConcatAttributes{Axis::kWidth},
          {Input(), ones});
  Operate(OperationType::kConcat, ConcatAttributes{Axis::kBatch},
          {Input(), zeros});
  EXPECT_EQ(Simplified(), "const()=0 const()=1 concat(2,0)=3 concat(4,1)=5");
}

TEST_F(GeneralTransformationsTest, PaddingJoinsTheOperationBehindIt) {
  DepthwiseConvolution2DAttributes convolution;
  convolution.padding = {{0, 1}, {0, 2}};
  Pooling2DAttributes pooling;
  pooling.type = PoolingType::kAverageForward;
  pooling.padding = {{0, 0}, {0, 0}};
  ValueId value = Pad(Input(), {1, 2, 0}, {3, 4, 0});
  // The cast makes std::any hold Convolution2DAttributes, the type read back below.
  value = Operate(OperationType::kConvolution2D,
                  static_cast<const Convolution2DAttributes&>(convolution),
                  {value});
  // Once the nearer pad has joined the pooling, the other stands right before it, so the search
  // has to go back for that pair.
  value = Pad(Pad(value, {0, 1, 0}, {0, 0, 0}), {1, 0, 0}, {0, 0, 0});
  value = Operate(OperationType::kPooling2D, pooling, {value});
  value = Pad(value, {1, 2, 0}, {3, 4, 0});
  Operate(OperationType::kDepthwiseConvolution, convolution, {value});
  EXPECT_EQ(Simplified(),
            "convolution_2d(0)=2 pooling_2d(2)=5 depthwise_convolution(5)=7");

  const std::vector<Node*> nodes = graph_.Nodes();
  for (const Padding2D& padding :
       {nodes[0]->operation.As<Convolution2DAttributes>().padding,
        nodes[2]->operation.As<DepthwiseConvolution2DAttributes>().padding}) {
    // The paddings add up: rows 1 + 0 and columns 2 + 1 before, rows 3 + 0 and columns 4 + 2
    // after.
    EXPECT_EQ(padding.prepended, (HW{1, 3}));
    EXPECT_EQ(padding.appended, (HW{3, 6}));
  }
  const auto& merged = nodes[1]->operation.As<Pooling2DAttributes>();
  EXPECT_EQ(merged.padding.prepended, (HW{1, 1}));
  // The zeros of the pad counted in the average, so the pooling must now count its padding.
  EXPECT_TRUE(merged.average_padding);
}

TEST_F(GeneralTransformationsTest, PaddingStaysWhereItCountsOtherwise) {
  // The pooling leaves its own padding out of the average.
  Pooling2DAttributes pooling;
  // One average_padding flag covers the whole padding, so it could not count the pad's zeros and
  // leave out the pooling's own.
  pooling.type = PoolingType::kAverageForward;
  pooling.padding = {{1, 1}, {1, 1}};
  Operate(OperationType::kPooling2D, pooling,
          {Pad(Input(), {1, 1, 0}, {1, 1, 0})});
  // A convolution pads no channels.
  Operate(OperationType::kConvolution2D, Convolution2DAttributes(),
          {Pad(Input(), {1, 1, 1}, {1, 1, 0})});
  // Somebody else needs the padded tensor.
  const ValueId shared = Pad(Input(), {1, 1, 0}, {1, 1, 0});
  // Two consumers make a branch, so the pad and the convolution are never offered as a chain.
  Operate(OperationType::kConvolution2D, Convolution2DAttributes(), {shared});
  Relu(shared);
  EXPECT_EQ(Simplified(),
            "pad(0)=1 pooling_2d(1)=2 pad(3)=4 convolution_2d(4)=5 "
            "pad(6)=7 convolution_2d(7)=8 relu(7)=9");
}

}  // namespace
}  // namespace research::ombrin::flow
