#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"

#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/Melody/SXWaveSegment.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(SXEditorItemRep);

SXEditorView* SXEditorItemRep::getEditorView() const { return ZKCast<SXEditorView>(getRepresentationView()); }

SXNote* SXEditorItemRep::getAnyNote() const { return ZKCast<SXNote>(getDisplayedItem()); }

bool SXEditorItemRep::canBePlaced() const { return getEditorView() && getAnyNote() && getAnyNote()->getWaveSegment(); }

void SXEditorItemRep::layout() {
    if (canBePlaced())
        placeItem();
}

void SXEditorItemRep::drawItem(ZKGraphicsContext* context, ZKRect) {
    if (canBePlaced())
        paintItem(context);
}

float SXEditorItemRep::getXAtPlayTime(double seconds) const {
    const SXEditorView* view = getEditorView();
    return static_cast<float>(std::round(seconds * view->getPixelsPerSecond() + view->getOriginX()));
}

float SXEditorItemRep::getXAtSourceTime(double seconds) const {
    return getXAtPlayTime(getAnyNote()->getWaveSegment()->getPlayTimeForSourceFrame(seconds));
}

float SXEditorItemRep::getYAtPitch(float cents) const {
    const SXEditorView* view = getEditorView();
    return static_cast<float>(ZKTruncate(view->getOriginY() - cents * view->getPixelsPerCent() + 0.5F));
}
