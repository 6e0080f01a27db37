/*
 * Holds the ids of data carriers and the image section settings to what stored files contain. Ids
 * go from number to name and back, then names and numbers of older files are turned into present
 * ids. The settings are read from memory streams, as text by either name and as binary without a
 * check.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DCRID.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Settings.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Both blocks of ids are pinned near their ends: an id put in between would shift those behind it,
// such as 0xB01F or 0xB224.
TEST(DCRIDTest, HasTheNumbersAndNamesOfFiles) {
  const struct {
    int32 id;
    const char* name;
  } kIds[] = {{0xB000, "epi_UNUSED"},
              {0xB005, "epi_MAIN_SPATIAL_GRAPH"},
              {0xB01F, "epi_SURFACE_GRAPH"},
              {0xB200, "epi_TEMPORARY_TYPES"},
              {0xB220, "epi_TOOLKIT_BOUNDING_BOX"},
              {0xB224, "epi_DISP_COR_DATA"}};
  for (const auto& [id, name] : kIds) {
    EXPECT_STREQ(epi_name(static_cast<epi_DCRID>(id)), name);
    EXPECT_EQ(epi_dcrId(name), id);
  }
  // These lie just before and just behind the two blocks, where no id has a name.
  for (const int32 id : {0xAFFF, 0xB020, 0xB1FF, 0xB225}) {
    EXPECT_THAT(errorOf([&] { epi_name(static_cast<epi_DCRID>(id)); }),
                testing::HasSubstr("unhandled type value"))
        << id;
  }
}

TEST(DCRIDTest, ReadsTheNamesAndNumbersOfOldFiles) {
  EXPECT_EQ(epi_dcrId("epi_FACE_POSE_INFO"), epi_POSE_INFO);
  EXPECT_EQ(epi_dcrId("MainImage"), epi_MAIN_BYTE_IMAGE);
  EXPECT_EQ(epi_dcrId("TempAlt"), epi_TEMP_ALT);
  // Case matters, as "MainImage" is known.
  EXPECT_THAT(errorOf([] { epi_dcrId("mainimage"); }),
              testing::HasSubstr("could not parse 'mainimage'"));

  EXPECT_EQ(epi_dcrIdOfOld(257), epi_MAIN_BYTE_IMAGE);
  EXPECT_EQ(epi_dcrIdOfOld(6670), epi_MAIN_CUE);
  EXPECT_EQ(epi_dcrIdOfOld(6696), epi_TEMP_ALT);
  // An old id without a successor is reported with its old name, an unknown one just by its
  // number.
  EXPECT_THAT(errorOf([] { epi_dcrIdOfOld(6672); }),
              testing::HasSubstr("'6672' 'epi_OLD_MAIN_LEFT_BYTE_IMAGE'"));
  EXPECT_THAT(errorOf([] { epi_dcrIdOfOld(259); }),
              testing::HasSubstr("unhandled type value '259'"));
}

TEST(SettingsTest, AreReadByEitherName) {
  const auto read = [](const char* textA) {
    epi_ImageSectionType type;
    esm_InMemStream in(textA, std::strlen(textA), esm_IO_TEXT);
    in >> type;
    return type;
  };
  EXPECT_EQ(read("WholeImage"), epi_WHOLE_IMAGE);
  EXPECT_EQ(read("epi_WHOLE_IMAGE"), epi_WHOLE_IMAGE);
  EXPECT_THAT(errorOf([&] { read("whole"); }),
              testing::HasSubstr("epi_imageSectionType( const char* nameA ): "
                                 "could not parse 'whole'"));
}

TEST(SettingsTest, AreCheckedInBinaryFilesWhenTheyAreUsed) {
  const int32 seven = 7;
  esm_InMemStream in(&seven, sizeof(seven), esm_IO_BINARY);
  epi_ImageSectionType type;
  in >> type;
  // Reading keeps the 7 as it is. Text needs a name, so writing it raises.
  EXPECT_EQ(type, 7);
  esm_OutMemStream out(esm_IO_TEXT);
  EXPECT_THAT(errorOf([&] { out << type; }),
              testing::HasSubstr("unhandled type value '7'"));
}

}  // namespace

FACE_NAMESPACE_END
