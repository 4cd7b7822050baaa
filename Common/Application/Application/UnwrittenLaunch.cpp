#include "Common/Application/Application/SXSonopticApplication.h"

void SXSonopticApplication::registerActions() {}
void SXSonopticApplication::setUpPreferencePanel() {}
void SXSonopticApplication::showToneScalePanel() {}
void SXSonopticApplication::showHelpPage(ZKFilePath* path) {}
