#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PatchSize.h"
