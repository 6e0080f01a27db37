#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalDetector.h"
