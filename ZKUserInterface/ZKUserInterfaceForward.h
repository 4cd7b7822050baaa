/*
 * Lets a header declare pointers and references to user interface classes without including their
 * own headers, which keeps include chains short and allows two headers to refer to each other.
 * Code that calls a method, derives from one of the classes or creates an object still needs the
 * full definition.
 */
#pragma once

// The classes of the user interface by name alone, for headers that only point at them.

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

class ZKAction;
class ZKActionQueue;
class ZKAllocationMonitorView;
class ZKAppearance;
class ZKApplication;
class ZKAssociation;
class ZKAssociationBinding;
class ZKBoxView;
class ZKBrowser;
class ZKBrowserColumn;
class ZKButton;
class ZKCharacterFormat;
class ZKClipView;
class ZKColor;
class ZKComboBox;
class ZKComboBoxItem;
class ZKControl;
class ZKCursor;
class ZKDisplayGroup;
class ZKDisplayGroupDelegate;
class ZKDocument;
class ZKDocumentsOfScript;
class ZKDraggingInfo;
class ZKDrawPath;
class ZKEvent;
class ZKFont;
class ZKFontDescription;
class ZKGraphicsContext;
class ZKHtmlPageView;
class ZKHtmlView;
class ZKIconsView;
class ZKIconsViewItem;
class ZKImage;
class ZKInfoView;
class ZKLabel;
class ZKLayoutContainer;
class ZKLayoutLine;
class ZKLocale;
class ZKMasterDetailAssoc;
class ZKMatrixController;
class ZKMenu;
class ZKMenuItem;
class ZKModuleView;
class ZKOutlineView;
class ZKParagraphFormat;
class ZKParagraphLayout;
class ZKPasteboard;
class ZKPasteboardCoder;
class ZKPopUpButton;
class ZKPreferenceController;
class ZKPreferencesPanel;
class ZKProgressBar;
class ZKProgressPanel;
class ZKPullDownButton;
class ZKResponder;
class ZKRootView;
class ZKRulerView;
class ZKScroller;
class ZKScrollView;
class ZKSlider;
class ZKSplitView;
class ZKSplitViewItem;
class ZKSwitchButton;
class ZKTableColumn;
class ZKTableHeaderView;
class ZKTableView;
class ZKTabView;
class ZKTabViewItem;
class ZKTextAutoCompleter;
class ZKTextAutoCompleterItem;
class ZKTextCompletionList;
class ZKTextField;
class ZKTextFieldArrows;
class ZKTextView;
class ZKTimer;
class ZKToolBox;
class ZKTypographicLayout;
class ZKView;
class ZKViewController;
class ZKWindow;
class ZKWindowController;

// The underlying type makes this a complete type, so it can be passed by value or be a member even
// where the enumerators are unknown. The definition has to name uint8_t as well, or it won't
// compile.
enum class ZKUseOfDocuments : uint8_t;

// The definition must keep a single type parameter, and a default for it may be given only once
// among the declarations a source file sees.
template <class Object>
class ZKActionTable;
