#include "Orvo/UserInterface/NoteEditor/OVEditorVertiRulerView.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(OVEditorVertiRulerView);

void OVEditorVertiRulerView::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void OVEditorVertiRulerView::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void OVEditorVertiRulerView::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk))
        discardTiles();
}

void OVEditorVertiRulerView::createTileImages() {
    SXEditorView* view = getEditorView();
    if (!view || !view->getEditorToneScale())
        return;
    _tileRect = {0, 0, getRuleThickness(), static_cast<float>(view->getOctaveHeight())};
    const ZKRef<ZKImage> image = ZKImage::createWithSize(_tileRect.width, _tileRect.height);
    image->lockFocus();
    drawKeyNames();
    image->unlockFocus();
    _tileImages.add(image);
    _tilesValid = true;
}

ZKFont* OVEditorVertiRulerView::getLabelFont() { return getAppearance()->getSystemFont(); }

void OVEditorVertiRulerView::drawKeyName(ZKString* name, ZKRect row, SXAppearance::RulerKey) {
    constexpr float leftMargin = 5;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(OVAppearance::getSharedAppearance()->getLineColor());
    const float height = getLabelFont()->getLineHeight(); // rows may be lower
    context->drawStringInRect(name, {leftMargin, row.y + (row.height - height) / 2, row.width, height},
                              ZKGraphicsContext::AlignLeft);
}

// Octaves have no numbers here.
ZKString* OVEditorVertiRulerView::getLowestKeyName(int32_t) {
    return getEditorView()->getEditorToneScale()->getNoteName(0, false);
}

void OVEditorVertiRulerView::drawRulerBorderInRect(ZKRect) {
    const ZKRect bounds = getBounds();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setLineWidth(1);
    context->setColor(OVAppearance::getSharedAppearance()->getLineColor());
    context->drawLine(bounds.width - 1, 0, bounds.width - 1, bounds.height - 1);
}

void OVEditorVertiRulerView::mouseDown(ZKPoint point, int32_t, int32_t) {
    const ZKRef<SXEditorView> view = getEditorView();
    const ZKRef<SXMelodyDisplayRep> representation =
        view ? ZKCast<SXMelodyDisplayRep>(view->getCurrentRepresentation()) : nullptr;
    if (!representation || !representation->getMelody())
        return;
    const int32_t clickedNote = getNoteAtY(point.y);
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(representation->getMelody()->getMelodyNotes()))
        if (!note->isNonTonal() && note->getAssignedNoteNumber(0, view->getEditorToneScale()) == clickedNote)
            notes->addObject(note);
    representation->deselectAllSubRepresentations();
    representation->selectRepresentationsOfItems(view->getSelectableRepresentationTypes(), notes);
    view->selectionDidChange(false);
    view->setNeedsDisplay();
}
