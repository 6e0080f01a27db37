#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Feature.h"
