/*
 * Compares the activity of many feature kinds with plain loops that look at one pixel at a time.
 * Random words serve as window and as trained data; the data are written as text, read back as a
 * feature and also handed to the loops, which must arrive at exactly the same float. The loops
 * therefore spell out where a kind keeps its patterns, thresholds, weights and tables. All random
 * numbers come from one generator, so the order of the draws decides what a test sees.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/CompactFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/DenseFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TemplateFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TiledFeature.h"

FACE_NAMESPACE_BEGIN

namespace {

using Words = std::vector<uint32>;
using Shorts = std::vector<int16>;

// The fixed seed repeats the data as long as the same tests run in the same order. It has to be
// defined before kWindows, whose windows already draw from it while the globals are set up.
std::mt19937 generator(1);

Words randomWords(int32 countA) {
  Words words(countA);
  for (uint32& word : words) word = static_cast<uint32>(generator());
  return words;
}

Shorts randomShorts(int32 countA) {
  Shorts shorts(countA);
  for (int16& value : shorts) value = static_cast<int16>(generator());
  return shorts;
}

// The space at the end parts the array from the name of the next field. Words become signed on the
// way, as features store them.
template <typename Arr, typename Values>
std::string stored(const Values& valuesA) {
  Arr arr;
  for (const auto value : valuesA) arr.append(value);
  return written(arr) + " ";
}
std::string stored(const Words& wordsA) { return stored<ebs_IntArr>(wordsA); }
std::string stored(const Shorts& valuesA) {
  return stored<ebs_ShortArr>(valuesA);
}

int32 bit(uint32 wordA, int32 indexA) {
  // A shift by 32 or more would be undefined, so rows below the word read as 0. Compact cells do
  // reach there: the last 4 x 4 one covers rows 30 to 33.
  return indexA < 32 ? static_cast<int32>(wordA >> indexA & 1) : 0;
}

// A window of random bits, and what its features are made of.
struct Window {
  // The last of the 4 neighbours starts at column 3 and needs 3 words past the width. Bits from
  // row heightA on are random too.
  Window(int32 widthA, int32 heightA)
      : width(widthA),
        height(heightA),
        columns(randomWords(widthA + vbf_Feature::kNeighbours)) {}

  template <typename Feature>
  float activity(const std::string& contentA) const {
    const auto feature = readFrom<Feature>(
        std::string(Feature::staticClassId().name) +
        (Feature::kRecord.version == 101 ? " 1.01" : " 1.00") +
        ebs_format(" patch width = %i patch height = %i ", width, height) +
        contentA);
    EXPECT_EQ(feature.patchWidth(), width);
    EXPECT_EQ(feature.patchHeight(), height);
    // Those beside it are seen at once, with the same result.
    const vbf_Feature::Neighbours neighbours =
        feature.activities(columns.data());
    for (int32 i = 0; i < vbf_Feature::kNeighbours; ++i) {
      EXPECT_EQ(neighbours[i], feature.activity(columns.data() + i)) << i;
    }
    return feature.activity(columns.data());
  }
  template <typename Feature>
  float activityOf(const Words& dataA) const {
    return activity<Feature>("data arr = " + stored(dataA) +
                             "activity factor = 0.5");
  }
  int32 pixel(int32 xA, int32 yA) const { return bit(columns[xA], yA); }

  int32 width, height;
  Words columns;  // With some behind it.
};

// The weight of a row: one bit from each word, the first one the highest.
int32 weight(const uint32* wordsA, int32 countA, int32 rowA) {
  int32 weight = 0;
  // Row bits 1, 0, 1, 1 give 1, 2, 5 and at last 11.
  for (int32 i = 0; i < countA; ++i) weight = 2 * weight + bit(wordsA[i], rowA);
  return weight;
}

// The pixels that differ from the patterns, of a cell that lies in the window.
int32 differing(const Window& windowA, int32 xA, int32 yA, int32 columnsA,
                int32 rowsA, const uint32* patternsA) {
  // A cell that sticks out at the bottom counts no pixel, so its threshold alone decides. At
  // height 24, a 3 x 3 cell at row 22 would need row 24 and gives 0.
  if (yA + rowsA > windowA.height) return 0;
  int32 count = 0;
  // There is a pattern word for each pixel of the cell, and in it a bit for each row where the
  // cell may start, so every place has its own pattern.
  for (int32 x = 0; x < columnsA; ++x) {
    for (int32 y = 0; y < rowsA; ++y) {
      count +=
          windowA.pixel(xA + x, yA + y) != bit(patternsA[x * rowsA + y], yA);
    }
  }
  return count;
}

int32 threshold(const uint32* wordsA, int32 rowA) {
  // Four words hold 32 thresholds of 4 bits. Row 13 finds its own in word 13 % 4 = 1, from bit 13
  // / 4 * 4 = 12 on.
  return static_cast<int32>(wordsA[rowA % 4] >> (rowA / 4 * 4) & 15);
}

// Thresholds of 2 x 4 cells are below 8.
void limitThresholds(Words& dataA, int32 groupSizeA, int32 firstA, int32 stepA,
                     int32 countA) {
  // Clears the top bit of each threshold. The size of dataA must be a multiple of groupSizeA, or
  // the last group would be written past the end. With at most 7, a cell that sticks out and
  // counts no pixel stays below the limit of 8 and matches.
  for (size_t i = 0; i < dataA.size(); i += groupSizeA) {
    for (int32 k = 0; k < countA; ++k) {
      dataA[i + firstA + k * stepA] &= 0x77777777;
    }
  }
}

// The random data below are sized for at most 32 columns. Width 19 leaves columns over that fill
// no tile, and height 13 a row that fills no four.
const Window kWindows[] = {{19, 32}, {24, 24}, {32, 13}, {8, 4}};

TEST(FeatureTest, DenseKindsAgreeWithLoopsOverCells) {
  for (const Window& window : kWindows) {
    SCOPED_TRACE(window.width);
    // Sums up what rate says of each cell that matches, and of the others.
    const auto sum = [&](int32 columnsA, int32 rowsA, int32 sizeA,
                         const Words& dataA, int32 thresholdsA, int32 limitA,
                         bool matchingA, int32 placesA, const auto& rateA) {
      int32 sum = 0;
      for (int32 x = 0; x + columnsA <= window.width; ++x) {
        const uint32* const data = &dataA[size_t(x) * sizeA];
        for (int32 y = 0; y < placesA; ++y) {
          const int32 count = differing(window, x, y, columnsA, rowsA, data) +
                              threshold(data + thresholdsA, y);
          if ((count < limitA) == matchingA) sum += rateA(data, x, y);
        }
      }
      return 0.5f * static_cast<float>(sum);
    };
    const auto weighing = [](int32 firstA, int32 countA) {
      return [=](const uint32* dataA, int32, int32 yA) {
        return weight(dataA + firstA, countA, yA);
      };
    };

    // 31 groups serve cells of 2 columns in a window 32 wide; narrower windows use the first ones.
    // A group has 8 pattern words, the weight bits in word 8 and the thresholds in words 9 to 12.
    Words data = randomWords(31 * 13);
    limitThresholds(data, 13, 9, 1, 4);
    EXPECT_EQ(window.activityOf<vbf_L01Dns2x4Ftr>(data),
              sum(2, 4, 13, data, 9, 8, true, 29, weighing(8, 1)));
    data = randomWords(31 * 16);
    limitThresholds(data, 16, 8, 1, 4);
    EXPECT_EQ(window.activityOf<vbf_L04Dns2x4Ftr>(data),
              sum(2, 4, 16, data, 8, 8, true, 29, weighing(12, 4)));
    // Now 9 pattern words, 4 of thresholds and 4 of weights. A threshold of 4 bits cannot reach
    // the limit of 16 alone, so nothing is masked, and cells that stick out at the bottom match.
    data = randomWords(31 * 17);
    EXPECT_EQ(window.activityOf<vbf_L04Dns3x3Ftr>(data),
              sum(3, 3, 17, data, 9, 16, true, 32, weighing(13, 4)));
    data = randomWords(31 * 19);
    EXPECT_EQ(window.activityOf<vbf_L06Dns3x3Ftr>(data),
              sum(3, 3, 19, data, 9, 16, true, 32, weighing(13, 6)));
    data = randomWords(31 * 26);
    const float single = sum(4, 4, 26, data, 16, 16, true, 32, weighing(20, 6));
    EXPECT_EQ(window.activityOf<vbf_L06Dns4x4Ftr>(data), single);
    // Layers follow each other without a gap, so the first must hold just the width - 3 groups
    // that the window uses; spare ones would shift the second. Two equal layers give twice the
    // activity.
    const Words layer(data.begin(), data.begin() + (window.width - 3) * 26);
    data = layer;
    data.insert(data.end(), layer.begin(), layer.end());
    EXPECT_EQ(
        window.activity<vbf_L06DnsNx4x4Ftr>(
            "layers = 2 data arr = " + stored(data) + "activity factor = 0.5"),
        2 * single);

    const Shorts weights = randomShorts(31 * 30);
    const auto checkMismatches = [&](auto* featureA, int32 sizeA) {
      using Feature = std::remove_pointer_t<decltype(featureA)>;
      const int32 cells = sizeA * sizeA;
      // Rows at which a cell still lies in the 32 bits: 30 for size 3, 29 for size 4. The weights
      // are stored column by column, with that many in each.
      const int32 places = 33 - sizeA;
      const Words both = randomWords(31 * (cells + 4));
      Words patterns;
      Words thresholds;
      for (size_t i = 0; i < both.size(); i += cells + 4) {
        const auto middle = both.begin() + i + cells;
        patterns.insert(patterns.end(), both.begin() + i, middle);
        thresholds.insert(thresholds.end(), middle, middle + 4);
      }
      const float expected =
          sum(sizeA, sizeA, cells + 4, both, cells, 16, false, places,
              [&](const uint32*, int32 xA, int32 yA) {
                return weights[xA * places + yA];
              });
      // The offset of 6 is taken off the sum before the factor, so the activity is 0.5 * 6 = 3
      // lower.
      EXPECT_EQ(window.activity<Feature>("ptn arr = " + stored(patterns) +
                                         "thr arr = " + stored(thresholds) +
                                         "ffc arr = " + stored(weights) +
                                         "activity factor = 0.5 sum offs = 6"),
                expected - 3);
    };
    checkMismatches(static_cast<vbf_W16Dns3x3Ftr*>(nullptr), 3);
    checkMismatches(static_cast<vbf_W16Dns4x4Ftr*>(nullptr), 4);

    // Four rows together ask a table.
    const Shorts table = randomShorts(31 * 8 * 16);
    const int32 parts = window.height / 4;
    const auto sumTable = [&](const auto& matchesA) {
      int32 sum = 0;
      for (int32 x = 0; x + 2 <= window.width; ++x) {
        for (int32 part = 0; part < parts; ++part) {
          int32 matches = 0;
          for (int32 i = 0; i < 4; ++i) {
            matches += matchesA(x, 4 * part + i) ? 1 << i : 0;
          }
          // The table is packed by the parts the window has, not by 8: at height 24, column 1
          // starts at 6 * 16 = 96.
          sum += table[(x * parts + part) * 16 + matches];
        }
      }
      return 0.5f * static_cast<float>(sum);
    };
    const std::string end =
        "table = " + stored(table) + "activity factor = 0.5";
    data = randomWords(31 * 12);
    limitThresholds(data, 12, 8, 1, 4);
    EXPECT_EQ(
        window.activity<vbf_I04Dns2x4Ftr>("data arr = " + stored(data) + end),
        sumTable([&](int32 xA, int32 yA) {
          const uint32* const words = &data[xA * 12];
          // Rows 29 to 31 never match, since the cell would leave the word. Rows whose cell leaves
          // just the window do match: at height 24, row 21 counts no pixel and its threshold is
          // below 8.
          return yA < 29 && differing(window, xA, yA, 2, 4, words) +
                                    threshold(words + 8, yA) <
                                8;
        }));
    // Cells of 2 x 2 match where all pixels differ.
    const auto differs = [&](int32 xA, int32 yA, int32 sizeA) {
      return differing(window, xA, yA, 2, 2, &data[xA * sizeA]) == 4;
    };
    data = randomWords(31 * 4);
    EXPECT_EQ(
        window.activity<vbf_I04Dns2x2Ftr>("ptn arr = " + stored(data) + end),
        sumTable([&](int32 xA, int32 yA) { return differs(xA, yA, 4); }));
    data = randomWords(31 * 8);
    int32 matches = 0;
    int32 weights2x2 = 0;
    for (int32 x = 0; x + 2 <= window.width; ++x) {
      for (int32 y = 0; y < 32; ++y) {
        if (!differs(x, y, 8)) continue;
        ++matches;
        // Words 4 to 7 of a group weigh a match, which is also worth w shift by itself. Three
        // matches of weights 5, 0 and 9 give 3 * 0.25 + 14 * 0.5 = 7.75.
        weights2x2 += weight(&data[x * 8 + 4], 4, y);
      }
    }
    EXPECT_EQ(window.activity<vbf_L04Dns2x2Ftr>(
                  "data arr = " + stored(data) +
                  "w shift = 0.25 activity factor = 0.5"),
              0.25f * static_cast<float>(matches) +
                  0.5f * static_cast<float>(weights2x2));
  }
}

TEST(FeatureTest, TiledKindsAgreeWithLoopsOverCells) {
  for (const Window& window : kWindows) {
    SCOPED_TRACE(window.width);
    // Sums up what rate says of the cells that make a bit of a word.
    const auto sum = [&](int32 columnsA, int32 rowsA, const auto& rateA) {
      int32 sum = 0;
      // Calls rate for every column, so rules for wider cells must return 0 where no cell starts.
      // At width 19 and groups of 8, columns 16 to 18 are left out. All 32 rows count, whatever
      // the height.
      for (int32 x = 0; x < window.width / columnsA * columnsA; ++x) {
        for (int32 y = 0; y < 32 / rowsA; ++y) sum += rateA(x, y);
      }
      return 0.5f * static_cast<float>(sum);
    };
    Words data = randomWords(64);
    EXPECT_EQ(window.activityOf<vbf_L00Tld1x1Ftr>(data),
              sum(4, 1, [&](int32 xA, int32 yA) {
                return window.pixel(xA, yA) != bit(data[xA], yA);
              }));
    EXPECT_EQ(window.activityOf<vbf_L01Tld1x1Ftr>(data),
              sum(1, 1, [&](int32 xA, int32 yA) {
                return window.pixel(xA, yA) != bit(data[2 * xA], yA) &&
                       bit(data[2 * xA + 1], yA) == 1;
              }));

    const auto shrunk = [&](const auto& ruleA) {
      return sum(4, 2, [&](int32 xA, int32 yA) {
        if (xA % 2 != 0) return false;
        const bool cell = ruleA(
            window.pixel(xA, 2 * yA) + window.pixel(xA + 1, 2 * yA),
            window.pixel(xA, 2 * yA + 1) + window.pixel(xA + 1, 2 * yA + 1));
        // Two cells side by side take neighbouring bits, the left one the even: column 6 and row 5
        // use bit 2 * 5 + 1 = 11 of the words from data[2] on.
        const int32 index = 2 * yA + xA % 4 / 2;
        const uint32* const words = &data[xA / 4 * 2];
        return cell != (bit(words[0], index) == 1) && bit(words[1], index) == 1;
      });
    };
    EXPECT_EQ(window.activityOf<vbf_L01Raa2x2Ftr>(data),
              shrunk([](int32 aA, int32 bA) { return aA + bA == 4; }));
    EXPECT_EQ(window.activityOf<vbf_L01Rao2x2Ftr>(data),
              shrunk([](int32 aA, int32 bA) { return aA == 2 || bA == 2; }));
    EXPECT_EQ(window.activityOf<vbf_L01Roo2x2Ftr>(data),
              shrunk([](int32 aA, int32 bA) { return aA + bA > 0; }));
    EXPECT_EQ(window.activityOf<vbf_L01Sum2x2Ftr>(data),
              shrunk([](int32 aA, int32 bA) { return aA + bA >= 2; }));

    // Whether the cell at column x and row y of the tiles matches.
    const auto matches = [&](const uint32* tilesA, int32 xA, int32 yA) {
      // A tile has a pattern word for each of its two columns and a word of 8 thresholds. Four
      // tiles cover 8 columns, so column 14 uses tile 14 % 8 / 2 = 3, at word 9.
      const uint32* const tile = tilesA + xA % 8 / 2 * 3;
      int32 count = static_cast<int32>(tile[2] >> 4 * yA & 15);
      for (int32 y = 4 * yA; y < 4 * yA + 4; ++y) {
        count += window.pixel(xA, y) != bit(tile[0], y);
        count += window.pixel(xA + 1, y) != bit(tile[1], y);
      }
      return count < 8;
    };
    const auto tiled = [&](int32 sizeA, int32 firstA, const auto& rateA) {
      return sum(8, 4, [&](int32 xA, int32 yA) {
        if (xA % 2 != 0) return 0;
        const uint32* const words = &data[xA / 8 * sizeA];
        return matches(words + firstA, xA, yA)
                   ? rateA(words, 4 * yA + xA % 8 / 2)
                   : 0;
      });
    };
    data = randomWords(4 * 13);
    limitThresholds(data, 13, 3, 3, 4);
    EXPECT_EQ(window.activityOf<vbf_L01Tld2x4Ftr>(data),
              tiled(13, 1, [](const uint32* wordsA, int32 indexA) {
                return bit(wordsA[0], indexA);
              }));
    data = randomWords(4 * 16);
    limitThresholds(data, 16, 2, 3, 4);
    EXPECT_EQ(window.activityOf<vbf_L04Tld2x4Ftr>(data),
              tiled(16, 0, [](const uint32* wordsA, int32 indexA) {
                return weight(wordsA + 12, 4, indexA);
              }));

    const Shorts table = randomShorts(4 * 8 * 16);
    data = randomWords(4 * 12);
    limitThresholds(data, 12, 2, 3, 4);
    const float expected = sum(8, 4, [&](int32 xA, int32 yA) {
      if (xA % 8 != 0) return 0;
      int32 found = 0;
      for (int32 i = 0; i < 4; ++i) {
        // Four cells side by side choose the entry here, not four rows as in the dense kind.
        found |= matches(&data[xA / 8 * 12], xA + 2 * i, yA) ? 1 << i : 0;
      }
      return int32{table[(xA / 8 * 8 + yA) * 16 + found]};
    });
    const std::string end =
        "table = " + stored(table) + "activity factor = 0.5";
    EXPECT_EQ(
        window.activity<vbf_I04Tld2x4Ftr>("data arr = " + stored(data) + end),
        expected);
    // The older form.
    Words patterns;
    Words thresholds;
    for (size_t i = 0; i < data.size(); i += 3) {
      patterns.insert(patterns.end(), {data[i], data[i + 1]});
      thresholds.push_back(data[i + 2]);
    }
    // Written by hand, because Window::activity takes the version from kRecord. The same numbers
    // must give the same activity in both layouts.
    const auto old = readFrom<vbf_I04Tld2x4Ftr>(
        ebs_format("vbf_I04Tld2x4Ftr 1.00 patch width = %i patch height = %i ",
                   window.width, window.height) +
        "ptn arr = " + stored(patterns) + "thr arr = " + stored(thresholds) +
        end);
    EXPECT_EQ(old.activity(window.columns.data()), expected);
  }
}

TEST(FeatureTest, CompactKindsAgreeWithLoopsOverCells) {
  for (const Window& window : {Window(19, 32), Window(38, 24)}) {
    constexpr int32 kX = 5;
    constexpr int32 kY = 2;
    // How many pixels of a cell are bright.
    const auto bright = [&](int32 xA, int32 yA, int32 sizeA) {
      int32 count = 0;
      for (int32 x = 0; x < sizeA; ++x) {
        for (int32 y = 0; y < sizeA; ++y) {
          // Columns wrap round at the width: at 19 the 4 x 4 cells reach column 5 + 15 = 20, which
          // is column 1 again. Rows do not wrap.
          count += window.pixel((kX + xA * sizeA + x) % window.width,
                                kY + yA * sizeA + y);
        }
      }
      return count;
    };
    const Words data = randomWords(10);
    const auto activity = [&](auto* featureA) {
      return window.activity<std::remove_pointer_t<decltype(featureA)>>(
          "x off = 5 y off = 2 data arr = " + stored(data) +
          "activity factor = 0.5");
    };
    int32 counted = 0;
    int32 weighed = 0;
    for (int32 x = 0; x < window.width / 16 * 4; ++x) {
      for (int32 y = 0; y < 8; ++y) {
        // The leftmost cell of a group has the highest of four bits: x = 5 and y = 2 give 8 + 3 -
        // 1 = 10.
        const int32 index = 4 * y + 3 - x % 4;
        const int32 cell = bright(x, y, 4) >= 8;
        const uint32* const pair = &data[x / 4 * 2];
        const uint32* const five = &data[x / 4 * 5];
        counted += cell != bit(pair[0], index) && bit(pair[1], index) == 1;
        if (cell != bit(five[0], index)) weighed += weight(five + 1, 4, index);
      }
    }
    EXPECT_EQ(activity(static_cast<vbf_L01Cpt4x4Ftr*>(nullptr)),
              0.5f * static_cast<float>(counted));
    EXPECT_EQ(activity(static_cast<vbf_L04Cpt4x4Ftr*>(nullptr)),
              0.5f * static_cast<float>(weighed));

    uint32 cells = 0;
    for (int32 x = 0; x < window.width / 6; ++x) {
      for (int32 y = 0; y < 5; ++y) {
        // Exactly half of the 36 pixels, 18, is enough in odd rows of cells but not in even ones.
        const int32 least = y % 2 == 0 ? 19 : 18;
        if (bright(x, y, 6) >= least) cells |= 1u << (6 * y + 5 - x);
      }
    }
    weighed = 0;
    for (int32 i = 0; i < 32; ++i) {
      // Bits without a cell are compared too and stay 0 in cells: 30 and 31, and at width 19 the
      // low three of every six. Where the pattern has a 1 there, its weight counts.
      if (bit(cells ^ data[0], i) == 1) weighed += weight(&data[1], 4, i);
    }
    EXPECT_EQ(activity(static_cast<vbf_L04Cpt6x6Ftr*>(nullptr)),
              0.5f * static_cast<float>(weighed));
  }
}

TEST(FeatureTest, TemplatesVote) {
  const Window window(8, 24);
  constexpr int32 kVotes = 6;
  const Words words = randomWords(kVotes * 8 * 2);
  int32 cover = 0;
  float full = 0;
  for (int32 i = 0; i < kVotes; ++i) {
    int32 all = 0;
    int32 some = 0;
    for (int32 x = 0; x < 8; ++x) {
      const uint32* const pair = &words[(i * 8 + x) * 2];
      for (int32 y = 0; y < 32; ++y) {
        all += window.pixel(x, y) != bit(words[i * 8 + x], y);
        some += bit(pair[0], y) == 1 && window.pixel(x, y) != bit(pair[1], y);
      }
    }
    // More differing pixels than the threshold turn the vote against; exactly 128 of the 256 still
    // count in favour.
    cover += all > 128 ? -(i + 1) : i + 1;
    full += some > 64 ? -0.5f : 0.5f;
  }
  EXPECT_EQ(window.activity<vbf_CoverFeature>(
                "ptn arr = " + stored(words) + "tfc arr = " +
                stored(Shorts{128, 1, 128, 2, 128, 3, 128, 4, 128, 5, 128, 6}) +
                "activity factor = 0.5"),
            0.5f * static_cast<float>(cover));
  EXPECT_EQ(window.activity<vbf_FullFeature>(
                "mp arr = " + stored(words) +
                "thr arr = " + stored(Shorts(kVotes, 64)) + "ffc arr = " +
                stored<ebs_FloatArr>(std::vector<float>(kVotes, 0.5f))),
            full);

  // Eight pixels from row 3 of column 2 on, which may differ in one.
  const uint32 column = window.columns[2] >> 3;
  const uint32 square = (column & 15) | (window.columns[3] >> 3 & 15) << 4;
  // Three numbers make a template: the place, with the row in the high byte; the 8 pixels, with
  // the differences allowed above them; and the weight. A match is worth 7 * 0.5 = 3.5, a miss
  // -3.5.
  const auto loose = [](uint32 pixelsA, int32 rowA = 3) {
    return "data = " +
           stored(Shorts{static_cast<int16>(rowA << 8 | 2),
                         static_cast<int16>(1 << 8 | (pixelsA & 255)), 7}) +
           "activity factor = 0.5";
  };
  EXPECT_EQ(window.activity<vbf_Loose1x8Feature>(loose(column ^ 4)), 3.5f);
  EXPECT_EQ(window.activity<vbf_Loose1x8Feature>(loose(column ^ 5)), -3.5f);
  // Below the word all pixels count as 0, so 1 differs in one and passes, while 3 differs in two
  // and fails. Row 200 makes the stored number negative, yet must still be taken as a row below.
  EXPECT_EQ(window.activity<vbf_Loose1x8Feature>(loose(1, 32)), 3.5f);
  EXPECT_EQ(window.activity<vbf_Loose1x8Feature>(loose(3, 200)), -3.5f);
  EXPECT_EQ(window.activity<vbf_Loose2x4Feature>(loose(square ^ 64)), 3.5f);
  EXPECT_EQ(window.activity<vbf_Loose2x4Feature>(loose(square ^ 65)), -3.5f);
}

}  // namespace

FACE_NAMESPACE_END
