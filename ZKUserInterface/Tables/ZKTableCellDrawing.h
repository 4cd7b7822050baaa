#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

// What all cells with text have in common.

/// From the edges of a cell to its text.
constexpr float ZKTableCellTextInset = 3;

/// The control's own font, or else the user's.
ZKFont* ZKGetTableCellFont(ZKControl* cell);
/// Where the line of text begins. In a low row it moves up, to the middle.
float ZKGetTableCellTextTop(ZKFont* font, float height, float inset);
/// In the context's colour; dots stand for what does not fit between the edges.
void ZKDrawTableCellTitle(ZKControl* cell, ZKString* title, float inset);
/// Makes rows higher that are lower than their letters. The usual height is the product's choice, and may suit numbers
/// only.
void ZKFitRowsToText(ZKTableView* table);
/// What says that a cell has a menu, at its right end, in the context's colour. The kind is that of a button.
void ZKDrawTableCellMenuArrow(ZKControl* cell, int32_t kind);
