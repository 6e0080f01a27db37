#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiClassifier.h"
