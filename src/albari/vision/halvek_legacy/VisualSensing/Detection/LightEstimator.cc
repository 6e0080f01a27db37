#include "albari/vision/halvek_legacy/VisualSensing/Detection/LightEstimator.h"
