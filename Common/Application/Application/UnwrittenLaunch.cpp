#include "Common/Application/Application/SXSonopticApplication.h"

void SXSonopticApplication::showToneScalePanel() {}
void SXSonopticApplication::showHelpPage(ZKFilePath* path) {}
