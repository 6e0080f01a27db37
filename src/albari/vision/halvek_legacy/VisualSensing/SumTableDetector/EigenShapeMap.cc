#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/EigenShapeMap.h"
