/*
 * Gives the overview in a row its colours, mixed from those of the current appearance, and passes
 * a drag that begins on it to the row. The row fills the pasteboard, asking this view for the
 * selected time and the notes.
 */
#include "Common/Application/Depot/SXFileBrowserOverView.h"

#include "Common/Application/Depot/SXFileBrowserDataField.h"
#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

ZK_DESCRIBE(SXFileBrowserOverView);

// It has a ground of its own, the same in a selected row.
void SXFileBrowserOverView::takeAppearance() {
    constexpr int32_t kind = ZKAppearance::DataField;
    const ZKRef<ZKAppearance> appearance = getAppearance();
    ZKColor* ground = appearance->getWhiteColor();
    ZKColor* cursor = appearance->getSelectedTextBackgroundColor(kind, true);
    ZKColor* text = appearance->getTextColor(kind, true, false);
    const auto getColor = [&](ZKString* key, float strength) {
        // The strength is the share of the text colour: with a ground of 1 and a text of 0, 0.7
        // gives 0.3 and 0.2 gives a faint 0.8.
        return SXGetSkinColor(key, ZKColor::colorByInterpolating(ground, text, strength));
    };
    setBackgroundColor(ground);
    setCursorColor(cursor);
    setSelectionBackgroundColor(SXGetSkinColor("deep"_zk, ZKColor::colorByInterpolating(ground, cursor, 0.5F)));
    setForegroundColor(getColor("waveFillColor"_zk, 0.7F));
    setWaveformOverViewColor(getColor("waveFillColor"_zk, 0.7F));
    setWaveformSplitFrontColor(getColor("waveFillColor"_zk, 0.7F));
    setWaveformSplitBackColor(getColor("browserGidColor"_zk, 0.2F));
    setStaffColor(getColor("browserGidColor"_zk, 0.2F));
    setBarlineColor(getColor("track"_zk, 0.4F));
}

void SXFileBrowserOverView::startDraggingFile(ZKEvent* event) {
    // Null until setCell is called. The pointer isn't retained, so the row must outlive this view
    // or be reset here.
    if (_cell)
        _cell->startDrag(event);
}
