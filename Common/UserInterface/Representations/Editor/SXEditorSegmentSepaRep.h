#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorSeparatorRep.h"

/// The base of the brackets around what plays from one sound without a cut. A bracket opens towards the notes.
class SXEditorSegmentSepaRep : public SXEditorSeparatorRep {
    ZK_OBJECT(SXEditorSegmentSepaRep, SXEditorSeparatorRep)
public:
    using SXEditorSeparatorRep::SXEditorSeparatorRep;

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

private:
    /// Counted from the outer edge.
    float getXOfColumn(float column) const;
    void drawColumn(ZKGraphicsContext* context, float column, ZKColor* color) const;
    /// From the bracket's end, down or up.
    void fillTip(ZKGraphicsContext* context, float y, float height) const;
};
