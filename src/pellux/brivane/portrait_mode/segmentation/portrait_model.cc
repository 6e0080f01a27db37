/*
 * Finds the default model by its name, in the build's table or in one that SetPortraitModels put
 * in its place; just the pointer is kept, so that table must outlive its use.
 */
#include "pellux/brivane/portrait_mode/segmentation/portrait_model.h"

#include <atomic>

namespace brivane {

using wireless_android_camera::common::EmbeddedFile;

namespace {

std::atomic<const EmbeddedFile*> replaced_models = {nullptr};

}  // namespace

const EmbeddedFile* FindDefaultPortraitModel() {
  const EmbeddedFile* const models = replaced_models;
  return FindEmbeddedFile(models != nullptr ? models : kPortraitModels,
                          kDefaultPortraitModel);
}

void SetPortraitModels(const EmbeddedFile* models) { replaced_models = models; }

}  // namespace brivane
