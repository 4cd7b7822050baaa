#include "Common/UserInterface/Rulers/SXEditorVertiRulerView.h"

#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXEditorVertiRulerView);

namespace {

constexpr int32_t stepsPerOctave = 12;
constexpr int32_t octaveCount = 12;

bool isBlackKey(int32_t step) { return step == 1 || step == 3 || step == 6 || step == 8 || step == 10; }

} // namespace

SXEditorView* SXEditorVertiRulerView::getEditorView() { return ZKCast<SXEditorView>(getClientView()); }

std::vector<ZKRect> SXEditorVertiRulerView::getRows() {
    const SXEditorView::LaneBorders& borders = getEditorView()->getLaneBorders();
    std::vector<ZKRect> rows;
    for (size_t step = 1; step < borders.size(); ++step)
        rows.push_back({0, borders[step], getRuleThickness(), borders[step - 1] - borders[step]});
    return rows;
}

// Where rows are too low for a line of text each, the white keys are labelled, or E and G beside C.
bool SXEditorVertiRulerView::isLabelled(int32_t step) {
    const float rowHeight = static_cast<float>(getEditorView()->getOctaveHeight()) / stepsPerOctave;
    const float size = getLabelFont()->getSize();
    constexpr int32_t e = 4;
    constexpr int32_t g = 7;
    if (rowHeight >= 1.2F * size)
        return true;
    return rowHeight >= 0.9F * size ? !isBlackKey(step) : step == e || step == g;
}

// -- Drawing

bool SXEditorVertiRulerView::isSubdued() { return getEditorView()->getPitchSnapMode() == SXPitchModeFree; }

ZKFont* SXEditorVertiRulerView::getLabelFont() {
    constexpr float centsOfRow = 100;
    return SXAppearance::getSharedAppearance()->getRulerKeyFont(centsOfRow * getEditorView()->getPixelsPerCent());
}

void SXEditorVertiRulerView::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    drawRulerBorderInRect(rect);
}

void SXEditorVertiRulerView::createTileImages() {
    SXEditorView* view = getEditorView();
    if (!view || !view->getEditorToneScale())
        return;
    _tileRect = {0, 0, getRuleThickness(), static_cast<float>(view->getOctaveHeight())};
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(_tileRect.width, _tileRect.height);
    image->lockFocus();
    if (view->shouldAdaptPastedNotesToScale())
        drawKeyButtons();
    else
        drawKeyboard();
    image->unlockFocus();
    _tileImages.add(image);
    _tilesValid = true;
}

void SXEditorVertiRulerView::drawKeyboard() {
    const std::vector<ZKRect> rows = getRows();
    for (int32_t step = 0; step < stepsPerOctave; ++step)
        SXAppearance::getSharedAppearance()->drawRulerKey(rows[static_cast<size_t>(step)], isBlackKey(step),
                                                          isSubdued());
    SXAppearance::getSharedAppearance()->drawOctaveLine(0, 0, _tileRect.width - 1, 0);
    drawKeyNames();
}

void SXEditorVertiRulerView::drawKeyNames() {
    ZKGraphicsContext::getCurrentContext()->setFont(getLabelFont());
    const std::vector<ZKRect> rows = getRows();
    for (int32_t step = 1; step < stepsPerOctave; ++step)
        if (isLabelled(step))
            drawKeyName(getEditorView()->getEditorToneScale()->getNoteName(step, false),
                        rows[static_cast<size_t>(step)],
                        isBlackKey(step) ? SXAppearance::BlackKey : SXAppearance::WhiteKey);
}

void SXEditorVertiRulerView::drawKeyName(ZKString* name, ZKRect row, SXAppearance::RulerKey key) {
    const ZKRect place = ZKGrowRect(row, getLabelFont()->getSize()); // rows may be lower than a line
    SXAppearance::getSharedAppearance()->drawRulerKeyName(name, place, key, isSubdued());
}

void SXEditorVertiRulerView::drawKeyButtons() {
    constexpr int32_t flatStyle = 4;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZTToneScale* toneScale = getEditorView()->getEditorToneScale();
    const std::vector<ZKRect> rows = getRows();
    context->setColor(getAppearance()->getWhiteColor());
    context->fillRect(_tileRect); // is seen at the corners of the buttons
    for (int32_t step = 0; step < stepsPerOctave; ++step) {
        const ZKRect& row = rows[static_cast<size_t>(step)];
        const bool isKey = step == toneScale->getKeyBaseNote();
        getAppearance()->drawControl(context, ZKAppearance::PushButton, row, flatStyle, isKey, true, 0, false);
        ZKString* name = toneScale->getNoteName(step, false);
        if (!name || !(isKey || isLabelled(step)))
            continue;
        if (isKey && toneScale->isMinorPattern())
            name = ZKString::createWithFormat("%sm", name);
        getAppearance()->drawTitle(context, ZKAppearance::PushButton, row, name, getLabelFont(),
                                   ZKGraphicsContext::AlignCenter, true, false, 0);
    }
}

// No tile can have the number of an octave: the lowest key of each gets its name here.
void SXEditorVertiRulerView::drawTileImagesInRect(ZKRect rect) {
    Inherited::drawTileImagesInRect(rect);
    SXEditorView* view = getEditorView();
    if (!view || _tileImages.isEmpty() || view->shouldAdaptPastedNotesToScale())
        return;
    ZKGraphicsContext::getCurrentContext()->setFont(getLabelFont());
    ZKRect row = getRows().front();
    row.y += std::trunc(view->getOriginY() + view->getBackgroundTileOffset()) - _tileRect.height;
    for (int32_t octave = 0; octave < octaveCount; ++octave, row.y -= _tileRect.height)
        if (ZKRectsIntersect(ZKGrowRect(row, getLabelFont()->getSize()), rect))
            drawKeyName(getLowestKeyName(octave), row, SXAppearance::LowestKey);
}

ZKString* SXEditorVertiRulerView::getLowestKeyName(int32_t octave) {
    return ZTToneScale::getNoteNameWithOctave(getEditorView()->getEditorToneScale(), octave * stepsPerOctave);
}

void SXEditorVertiRulerView::drawRulerBorderInRect(ZKRect rect) {
    SXEditorView* view = getEditorView();
    if (view && view->shouldAdaptPastedNotesToScale())
        return;
    const float right = getRuleThickness() - 1;
    SXAppearance::getSharedAppearance()->drawRulerEdge(right, rect.y - 1, right, rect.y + rect.height);
}

// -- Pointer

// A row begins half a semitone below its note, and ends where the next one begins.
int32_t SXEditorVertiRulerView::getNoteAtY(float y) {
    constexpr float halfSemitone = 50;
    const ZTToneScale* toneScale = getEditorView()->getEditorToneScale();
    const float cents = getEditorView()->getCentsAtY(y) + halfSemitone;
    const auto getRowStart = [&](int32_t note) {
        return toneScale->getCentsForNote(note) - toneScale->getCentsForNote(0);
    };
    int32_t note = ZKTruncate(cents / 100); // in equal temperament; other tunings have it near by
    while (note > 0 && getRowStart(note) > cents)
        --note;
    while (getRowStart(note + 1) <= cents)
        ++note;
    return note;
}

void SXEditorVertiRulerView::mouseDown(ZKPoint point, int32_t flags, int32_t) {
    const ZKRef<SXEditorView> view = getEditorView();
    if (!view || !view->shouldAdaptPastedNotesToScale())
        return;
    view->takeKeyFromRuler(view->getEditorToneScale()->getPitchClass(getNoteAtY(point.y)), flags & ZKEvent::ShiftKey);
    discardTiles();
}
