#pragma once

// The classes of the user interface by name alone, for headers that only point at them.

#include "ZKFoundation/ZKForward.h"

class ZKAction;
class ZKAppearance;
class ZKApplication;
class ZKBoxView;
class ZKButton;
class ZKCharacterFormat;
class ZKClipView;
class ZKColor;
class ZKControl;
class ZKCursor;
class ZKDisplayGroup;
class ZKDocument;
class ZKDraggingInfo;
class ZKDrawPath;
class ZKEvent;
class ZKFont;
class ZKFontDescription;
class ZKGraphicsContext;
class ZKImage;
class ZKLocale;
class ZKMatrixController;
class ZKMenu;
class ZKMenuItem;
class ZKPasteboard;
class ZKResponder;
class ZKRootView;
class ZKRulerView;
class ZKScroller;
class ZKScrollView;
class ZKTextView;
class ZKTimer;
class ZKView;
class ZKViewController;
class ZKWindow;
