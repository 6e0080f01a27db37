#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ScaleStep.h"
