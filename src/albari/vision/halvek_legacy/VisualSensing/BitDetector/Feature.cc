#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"
