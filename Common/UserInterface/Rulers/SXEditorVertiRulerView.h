#pragma once

#include "Common/UserInterface/Appearances/SXAppearance.h"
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
    virtual ZKFont* getLabelFont();
    virtual void drawKeyName(ZKString* name, ZKRect row, SXAppearance::RulerKey key);
    /// Of the first step of the scale; octaves count from 0.
    virtual ZKString* getLowestKeyName(int32_t octave);

    SXEditorView* getEditorView();
    /// Where the steps of an octave lie in its image, from the lowest one up.
    std::vector<ZKRect> getRows();
    /// The note whose row lies there.
    int32_t getNoteAtY(float y);
    /// The names of all steps but the first, as far as there is room for them.
    void drawKeyNames();

private:
    bool isLabelled(int32_t step);
    /// While pitches don't snap.
    bool isSubdued();
    void drawKeyboard();
    void drawKeyButtons();
};
