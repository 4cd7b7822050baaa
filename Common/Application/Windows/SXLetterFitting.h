#pragma once

class ZKControl;
class ZKString;

/// The classic skins have wide letters: those of the control shrink until the whole text is seen. Answers what width is
/// missing even so.
float SXFitLetters(ZKControl* control, ZKString* text, float smallest = 7);
