/*
 * Answers the request for the tone scale panel without any effect.
 */
#include "Common/Application/Application/SXSonopticApplication.h"

void SXSonopticApplication::showToneScalePanel() {}
