#pragma once

#include "Common/UserInterface/Rulers/SXZoroVertiRulerView.h"

#include <vector>

class SXEditorView;

/// The ruler beside a note editor shows a keyboard with the names of its notes or, while pitches snap to the tone
/// scale, buttons that choose its key.
class SXEditorVertiRulerView : public SXZoroVertiRulerView {
    ZK_OBJECT(SXEditorVertiRulerView, SXZoroVertiRulerView)
public:
    float getRuleThickness() override { return 40; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void drawRect(ZKRect rect) override;

protected:
    void createTileImages() override;
    void drawTileImagesInRect(ZKRect rect) override;
    virtual void drawRulerBorderInRect(ZKRect rect);

    SXEditorView* getEditorView();
    /// Where the steps of an octave lie in its image, from the lowest one up.
    std::vector<ZKRect> getRows();
    /// Whether there is room for the step's name.
    bool isLabelled(int32_t step, float fontHeight);

private:
    ZKFont* getLabelFont();
    void drawKeyboard(const std::vector<ZKRect>& rows);
    void drawKeyName(ZKString* name, ZKRect row);
    void drawKeyButtons(const std::vector<ZKRect>& rows);
};
