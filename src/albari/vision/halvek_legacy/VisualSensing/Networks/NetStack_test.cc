#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetStack.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Gives 2 and -3 times its number, but nothing below 0.
vin_NetStack smallNet() {
  vin_NetStack stack = factorNet({2, -3});
  vin_RlinActLayer rectifier;
  rectifier.rAreaE = {2, 1};
  stack.append(rectifier);
  return stack;
}

std::string told(const vin_Net& netA, float numberA) {
  ets_FloatVec in, out;
  in.size(1, false);
  in[0] = numberA;
  netA.map(in, out);
  return std::to_string(out[0]) + " " + std::to_string(out[1]);
}

TEST(NetStackTest, PutsLayersOneBehindTheOther) {
  const vin_NetStack net = smallNet();
  EXPECT_EQ(told(net, 4), "8.000000 0.000000");
  EXPECT_EQ(told(net, -1), "0.000000 3.000000");
  EXPECT_EQ(net.minParam(), -3);
  EXPECT_EQ(net.maxParam(), 2);
  vin_Image input({1, 1}, 4);
  EXPECT_EQ(net.activity(input), 8);

  vin_Int8Image bytes;
  bytes.import(input);
  EXPECT_EQ(net.convertToInt8().object<vin_Int8Net>().activity(bytes),
            1.984375f)
      << "the most that bytes with the default exponent hold";
}

TEST(NetStackTest, IsStored) {
  const vin_NetStack net = smallNet();
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(told(readFrom<vin_NetStack>(written(net, type), type), 4),
              told(net, 4));
  }
  const std::string layer = written(ebs_ObjectRef(net.layer(0)));
  EXPECT_EQ(
      told(readFrom<vin_NetStack>("vin_NetStack 1.00 { " + layer + " }"), 4),
      "8.000000 -12.000000")
      << "old text";
}

TEST(NetStackTest, RefusesWhatIsNoNetwork) {
  vin_NetStack net = smallNet();
  EXPECT_NE(errorOf([&] {
              readFrom("vin_NetStack 1.00 { vin_ImageSize 1.00 { } }", net);
            }),
            "");
  EXPECT_EQ(net.size(), 0);
  EXPECT_THAT(errorOf([&] { net.fArea(); }), HasSubstr("network is empty"));
}

}  // namespace

FACE_NAMESPACE_END
