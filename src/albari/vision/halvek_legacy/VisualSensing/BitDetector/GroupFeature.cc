#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/GroupFeature.h"
