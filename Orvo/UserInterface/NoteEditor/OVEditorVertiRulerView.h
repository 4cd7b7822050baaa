#pragma once

#include "Common/UserInterface/Rulers/SXEditorVertiRulerView.h"

/// The names of the notes beside the instrument's note editor. A click selects the notes of that pitch.
class OVEditorVertiRulerView : public SXEditorVertiRulerView {
    ZK_OBJECT(OVEditorVertiRulerView, SXEditorVertiRulerView)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    float getRuleThickness() override { return 28; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;

protected:
    void createTileImages() override;
    void drawRulerBorderInRect(ZKRect rect) override;
    ZKFont* getLabelFont() override;
    void drawKeyName(ZKString* name, ZKRect row, SXAppearance::RulerKey key) override;
    ZKString* getLowestKeyName(int32_t octave) override;
};
