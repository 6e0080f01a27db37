#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"
