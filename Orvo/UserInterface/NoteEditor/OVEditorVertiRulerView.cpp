#include "Orvo/UserInterface/NoteEditor/OVEditorVertiRulerView.h"

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"
#include "Common/UserInterface/Views/SXEditorView.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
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
    constexpr float leftMargin = 5;
    SXEditorView* view = getEditorView();
    if (!view || !view->getToneScale())
        return;
    const std::vector<ZKRect> rows = getRows();
    ZKFont* font = ZKFont::getUserFont();
    _tileRect = {0, 0, getRuleThickness(), static_cast<float>(view->getOctaveHeight())};
    const ZKRef<ZKImage> image = ZKImage::createWithSize(_tileRect.width, _tileRect.height);
    image->lockFocus();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setFont(font);
    context->setColor(OVAppearance::getSharedAppearance()->getLineColor());
    for (int32_t step = 0; step < static_cast<int32_t>(rows.size()); ++step) {
        const ZKRect& row = rows[static_cast<size_t>(step)];
        ZKString* name = view->getToneScale()->getNoteName(step, false);
        if (name && isLabelled(step, font->getSize()))
            context->drawStringInRect(name, {leftMargin, row.y, row.width, row.height}, ZKGraphicsContext::AlignLeft);
    }
    image->unlockFocus();
    _tileImages.add(image);
    _tilesValid = true;
}

// Octaves have no numbers here.
void OVEditorVertiRulerView::drawTileImagesInRect(ZKRect rect) { SXZoroRulerView::drawTileImagesInRect(rect); }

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
    const int32_t clickedNote = ZKTruncate((view->getCentsAtY(point.y) + 50) / 100);
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(representation->getMelody()->getMelodyNotes()))
        if (!note->isNonTonal() && note->getAssignedNoteNumber(0, view->getToneScale()) == clickedNote)
            notes->addObject(note);
    representation->deselectAllSubRepresentations();
    representation->selectRepresentationsOfItems(view->getSelectableRepresentationTypes(), notes);
    view->selectionDidChange(false);
    view->setNeedsDisplay();
}
