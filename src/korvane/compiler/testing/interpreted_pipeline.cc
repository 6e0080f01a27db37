#include "korvane/compiler/testing/interpreted_pipeline.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane {
namespace {

constexpr int32_t kLanes = 16;

// The first position of the sheet that writes an element.
int32_t SheetOf(const BufferAxis& axis, int64_t element) {
  CHECK_EQ(axis.divisor, 1);
  return static_cast<int32_t>(kLanes *
                              base::FloorOfRatio(element, kLanes * axis.scale));
}

}  // namespace

InterpretedPipeline::InterpretedPipeline(
    const std::vector<std::string>& programs,
    std::map<std::string, Picture> pictures)
    : pictures_(std::move(pictures)) {
  for (const std::string& text : programs) {
    auto parsed = ParseProgramFromString(text);
    CHECK(parsed.ok()) << parsed.status() << "\n" << text;
    stages_.push_back(std::make_unique<Stage>());
    Stage* const stage = stages_.back().get();
    stage->program = *std::move(parsed);
    translation::PreprocessProgram(stage->program.get());
    texts_.push_back(stage->program->ToString());
    MarkBlocks(stage->program.get());
    for (const ProgramBuffer& buffer : stage->program->buffers()) {
      if (!buffer.IsOutputType()) continue;
      writers_[buffer.name] = stage;
      pictures_.try_emplace(buffer.name, [this, name = buffer.name](
                                             int64_t x, int64_t y, int64_t z) {
        return Compute(name, x, y, z);
      });
    }
  }
}

int64_t InterpretedPipeline::Compute(const std::string& image, int64_t x,
                                     int64_t y, int64_t z) {
  Stage* const stage = writers_.at(image);
  const ProgramBuffer& buffer = *stage->program->FindBuffer(image);
  const int32_t sheet_x = SheetOf(buffer.x, x);
  const int32_t sheet_y = SheetOf(buffer.y, y);
  if (stage->sheets.emplace(sheet_x, sheet_y).second) {
    Run(sheet_x, sheet_y, stage);
  }
  const Elements& elements = results_[image];
  const auto element = elements.find({z, y, x});
  if (element != elements.end()) return element->second;
  if (fault_.empty()) fault_ = "Nobody writes all of " + image;
  return 0;
}

std::set<std::string> InterpretedPipeline::FindImages(
    ProgramBufferType type) const {
  std::set<std::string> names;
  for (const auto& stage : stages_) {
    for (const ProgramBuffer& buffer : stage->program->buffers()) {
      if (buffer.type == type) names.insert(buffer.name);
    }
  }
  return names;
}

void InterpretedPipeline::Run(int32_t x, int32_t y, Stage* stage) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(kLanes, kLanes));
  const ProgramPictures pictures(pictures_, *stage->program, &processor);
  processor.SetPosition(x, y);
  const util::Status status = processor.Run(stage->program.get());
  if (!status.ok() && fault_.empty()) {
    fault_ = stage->program->name() + ": " + std::string(status.message());
  }
  for (auto& [image, elements] : pictures.Written()) {
    results_[image].insert(elements.begin(), elements.end());
  }
}

}  // namespace korvane
