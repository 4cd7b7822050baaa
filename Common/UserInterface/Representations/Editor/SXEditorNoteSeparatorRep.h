#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorSeparatorRep.h"

/// Where a note begins and the one before it in the same sound ends.
class SXEditorNoteSeparatorRep : public SXEditorSeparatorRep {
    ZK_OBJECT(SXEditorNoteSeparatorRep, SXEditorSeparatorRep)
public:
    explicit SXEditorNoteSeparatorRep(ZTRepresentationType type = SXEditorNoteSeparatorRepType)
        : SXEditorSeparatorRep(type) {}

    /// While it is dragged.
    static void drawSeparatorFeedback(ZKRect rect);

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;
    virtual ZKColor* getColor();

    static constexpr float middleOfStrip = 3;
};
