// What is typed in the time ruler: titles of markers, tempos, signatures, and how far the map moves.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Formatters/SXSignatureDenomFormatter.h"
#include "Common/UserInterface/Formatters/SXSignatureNumFormatter.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>

namespace {

/// What may be typed, in quarter notes per minute.
constexpr float lowestTempo = 15;
constexpr float highestTempo = 480;

/// A field's smallest size, with the label in its middle.
ZKRect enlargeRectToEditField(ZKRect rect) {
    constexpr ZKSize smallest{20, 13};
    // The two steps are independent, so a label may be too small in one direction only. A 7 by 7
    // signature label at {120, 4} becomes {114, 1, 20, 13}: half of the missing 13 is 6 after
    // rounding down, half of the missing 6 is 3. The tempo label is 30 wide already and grows in
    // height alone.
    if (rect.width < smallest.width)
        rect = {rect.x - std::floor((smallest.width - rect.width) / 2), rect.y, smallest.width, rect.height};
    if (rect.height < smallest.height)
        rect = {rect.x, rect.y - std::floor((smallest.height - rect.height) / 2), rect.width, smallest.height};
    return rect;
}

ZKRef<ZKNumberFormatter> newTempoFormatter(int32_t precision) {
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(precision);
    formatter->setMinValue(lowestTempo);
    formatter->setMaxValue(highestTempo);
    return formatter;
}

/// As from the transport bar, but not from another program.
void takeKeyboardFromOtherWindow(ZKWindow* window) {
    const ZKApplication* application = ZKApplication::getApplication();
    const ZKWindow* other = application ? application->getKeyWindow() : nullptr;
    // Nothing happens when none of our windows has the keyboard, or when this one has it already.
    if (window && other && other != window)
        window->makeKeyAndOrderFront();
}

/// Enter takes over what the field shows, Escape doesn't. Without a key the user has gone elsewhere.
enum class Ending { ByEnter, ByEscape, ByLeaving };

// Judges by the event being handled at the moment, so it has to be asked while the field is
// ending, not later. A key press with any sequence but Escape counts as Enter; a click counts as
// leaving.
Ending getEnding() {
    ZKEvent* event = ZKEvent::getCurrentEvent();
    if (!event || event->getType() != ZKEvent::KeyDown || !event->getKeySequence())
        return Ending::ByLeaving;
    return event->getKeySequence()->isEqual("\x1B"_zk) ? Ending::ByEscape : Ending::ByEnter;
}

} // namespace

int32_t SXZoroHorizRulerView::getTempoPrecision() { return SXSettings::tempoPrecision.get(); }

// -- Fields. Only one is open: another one takes the keyboard, and with that the first one is done.

void SXZoroHorizRulerView::beginTyping(ZKTextField* field, ZKView* superview, ZKString* actionName) {
    _textField = field;
    // The caller must have filled the field by now, since takeTyped compares its final title with
    // this one to see whether anything was typed.
    _textBefore = field->getTitle();
    field->setResignsFirstResponderASAP(true);
    field->setResponder(this);
    field->setActionName(actionName);
    superview->addSubview(field);
    field->setNextResponder(getZoroView()); // a control surface still finds the commands of the notes' view
    takeKeyboardFromOtherWindow(getWindow());
    field->beginEditing();
}

void SXZoroHorizRulerView::removeTextField() {
    // The member is emptied before the view goes, so whatever the removal sets off finds no open
    // field here. The local reference holds the field until it is out of its superview.
    const ZKRef<ZKTextField> field = std::exchange(_textField, nullptr);
    // Both targets go with the field. A method that opens a new one therefore calls this first and
    // sets its target afterwards.
    _editedMarker = nullptr;
    _editedDefinition = nullptr;
    if (field && field->getSuperview())
        field->removeFromSuperview();
}

// Closes the field. The phrase may have gone meanwhile, or lost what the field was about: then nothing was typed.
SXZoroHorizRulerView::Typed SXZoroHorizRulerView::takeTyped() {
    SXArrangement* arrangement = getShownArrangement();
    SXTimeTrack* timeTrack = arrangement ? arrangement->getTimeTrack() : nullptr;
    // Copied now because removeTextField clears all three members.
    Typed typed{.field = _textField, .marker = _editedMarker, .definition = _editedDefinition};
    // The field for the map begins with a suggestion, which Enter accepts.
    const bool isUnchanged = typed.field && _textBefore && _textBefore->isEqual(typed.field->getTitle());
    // A field with neither marker nor definition is the one for the map. Its untouched "+8 bars"
    // counts if Enter ends it, but not if the user clicks elsewhere. In the other fields an
    // untouched text counts as nothing typed, even with Enter.
    const bool isSuggestion = !typed.marker && !typed.definition && getEnding() == Ending::ByEnter;
    removeTextField();
    // Leaving a field with a changed text takes it over, just as Enter does. The lists are
    // searched by identity, so an equal marker or definition that has replaced the edited one
    // doesn't pass. Callers see an empty result as null members.
    if (!timeTrack || getEnding() == Ending::ByEscape || (isUnchanged && !isSuggestion) ||
        (typed.marker && !timeTrack->getTimeMarkers()->containsObjectIdenticalTo(typed.marker)) ||
        (typed.definition && !timeTrack->getBarPositions()->containsObjectIdenticalTo(typed.definition)))
        return {};
    return typed;
}

// -- Tempo map

SXZoroHorizRulerView::DefinitionHit SXZoroHorizRulerView::hitTestDefinitionLabels(ZKPoint point) {
    SXZoroView* view = getZoroView();
    SXArrangement* arrangement = getShownArrangement();
    // With clock time in the background there are no definition labels to hit.
    if (!arrangement || view->isClockTimeBackground())
        return {};
    // Where the labels of two definitions overlap, the one that comes first in the list gets the
    // hit.
    for (SXBarTimeDefinition* definition :
         ZKEach<SXBarTimeDefinition>(arrangement->getTimeTrack()->getBarPositions())) {
        if (!showsDefinition(definition))
            continue;
        // For a definition at x 100, the numerator covers x 120 to 127 and y 4 to 11, the
        // denominator lies below it from y 12 to 19, and the tempo covers x 135 to 165. They don't
        // overlap, so their order in the loop is of no importance.
        const float x = view->getXForTime(definition->getExternalTime());
        for (const DefinitionHit& hit : {DefinitionHit{definition, NumeratorLabel, {x + 20, 4, 7, 7}},
                                         DefinitionHit{definition, DenominatorLabel, {x + 20, 12, 7, 7}},
                                         DefinitionHit{definition, TempoLabel, {x + 35, 7, 30, 7}}})
            if (ZKPointInRect(point, hit.rect))
                return hit;
    }
    return {};
}

void SXZoroHorizRulerView::beginEditingDefinition(const DefinitionHit& hit) {
    removeTextField();
    const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    field->setFrame(enlargeRectToEditField(hit.rect));
    field->setFont(getDefinitionFont());
    field->setTextAlignment(ZKGraphicsContext::AlignCenter);
    // Must follow removeTextField, which would clear it again. takeTyped hands it to whichever
    // take method ends the edit.
    _editedDefinition = hit.definition;
    switch (hit.label) {
    case TempoLabel:
        // As in the other cases, formatter and value are set before beginTyping, which remembers
        // the title they lead to.
        field->setFormatter(newTempoFormatter(getTempoPrecision()));
        field->setFloatValue(static_cast<float>(hit.definition->getTempo()));
        field->setRelativeEditingEnabled(true);
        return beginTyping(field, this, "EditTimeDefinitionTempo"_zk);
    case NumeratorLabel:
        field->setFormatter(ZKNew<SXSignatureNumFormatter>());
        field->setIntValue(hit.definition->getSignatureNum());
        return beginTyping(field, this, "EditTimeDefinitionNumerator"_zk);
    case DenominatorLabel:
        field->setFormatter(ZKNew<SXSignatureDenomFormatter>());
        field->setIntValue(hit.definition->getSignatureDenom());
        return beginTyping(field, this, "EditTimeDefinitionDenominator"_zk);
    }
}

// The field is closed whatever the outcome. After Escape, an unchanged text or a definition that
// has gone, the definition is null and the map stays as it is.
void SXZoroHorizRulerView::takeTempo(ZKAction*) {
    const Typed typed = takeTyped();
    if (typed.definition)
        getZoroView()->changeTempo(typed.field->getFloatValue(), typed.definition, false, true);
}

void SXZoroHorizRulerView::takeNumerator(ZKAction*) {
    const Typed typed = takeTyped();
    if (typed.definition)
        getZoroView()->setSignatureNumerator(typed.definition, typed.field->getIntValue());
}

void SXZoroHorizRulerView::takeDenominator(ZKAction*) {
    const Typed typed = takeTyped();
    if (typed.definition)
        getZoroView()->setSignatureDenominator(typed.definition, typed.field->getIntValue());
}

void SXZoroHorizRulerView::beginEditingAnchor() {
    SXArrangement* arrangement = getShownArrangement();
    if (!arrangement)
        return;
    // Clears the marker and the definition as well. That both stay null is how takeTyped
    // recognizes this field.
    removeTextField();
    const double anchor = arrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    // Sits on a whole pixel, about four to the right of the first bar: an x of 100.6 gives
    // trunc(96.6) + 8 = 104.
    field->setFrame({std::trunc(getZoroView()->getXForTime(anchor) - 4) + 8, 2, 50, 16});
    field->setFont(getDefinitionFont());
    field->setTextAlignment(ZKGraphicsContext::AlignCenter);
    field->setTitle("+8 bars"_zk);
    beginTyping(field, this, "EditTimeTrackAnchor"_zk);
}

void SXZoroHorizRulerView::takeAnchorShift(ZKAction*) {
    const Typed typed = takeTyped();
    // No field means that nothing was accepted, which then counts as a shift by 0 bars and leaves
    // the map alone.
    const int32_t bars = typed.field ? typed.field->getIntValue() : 0;
    if (bars == 0)
        return;
    // Announced before the shift, while the old map still stands. A field came back, so takeTyped
    // has found a time track, and the arrangement can be used below without another check.
    getZoroView()->timeTrackWillChange();
    // Every bar counts with the length of the first one, even if the signature changes later. The
    // product is formed in 64 bits and then limited: at 12288 quanta per bar, 8 bars are 98304,
    // while 200000 bars would be 2457600000, more than 32 bits hold.
    shiftMap(ZKSaturate<int32_t>(int64_t{bars} *
                                 getShownArrangement()->getTimeTrack()->getFirstBarPosition()->getQuantaPerBar()));
}

// -- Markers

ZKPoint SXZoroHorizRulerView::getMarkerTitleOrigin(SXTimeMarker* marker) {
    return {getXForTime(marker->getStartTime()) + 3, getBounds().height - 3};
}

ZKRect SXZoroHorizRulerView::getMarkerTitleRect(SXTimeMarker* marker) {
    const ZKPoint origin = getMarkerTitleOrigin(marker);
    // Takes back the 3 of the origin, so the rect begins at the marker's own x. It ends at the
    // lower edge of the ruler: with a height of 25 it runs from y 13 to 25.
    return {origin.x - 3, origin.y - 9, getMarkerFont()->getStringWidth(marker->getTitle()).width + 10, 12};
}

// Where titles overlap, the first marker in the list wins.
SXTimeMarker* SXZoroHorizRulerView::getMarkerAtPoint(ZKPoint point) {
    if (SXArrangement* arrangement = getShownArrangement())
        for (SXTimeMarker* marker : ZKEach<SXTimeMarker>(arrangement->getTimeTrack()->getTimeMarkers()))
            if (ZKPointInRect(point, getMarkerTitleRect(marker)))
                return marker;
    return nullptr;
}

SXTimeMarker* SXZoroHorizRulerView::getNextMarker() { return getMarkerBeside(1); }
SXTimeMarker* SXZoroHorizRulerView::getPreviousMarker() { return getMarkerBeside(-1); }

SXTimeMarker* SXZoroHorizRulerView::getMarkerBeside(int32_t direction) {
    SXArrangement* arrangement = getShownArrangement();
    if (!arrangement)
        return nullptr;
    ZKList* markers = arrangement->getTimeTrack()->getTimeMarkers();
    // Without a selection, going forward starts at the first marker and going back at the last.
    const int32_t end = direction > 0 ? 0 : markers->getCount() - 1;
    // Here -1 stands both for no selection and for a selected marker that is no longer in the
    // list. The next test tells them apart and gives up in the second case.
    const int32_t selected = _selectedMarker ? markers->getIndexOfObject(_selectedMarker) : -1;
    if (_selectedMarker && selected == -1)
        return nullptr;
    return arrangement->getTimeTrack()->getTimeMarkerAtIndex(_selectedMarker ? selected + direction : end);
}

void SXZoroHorizRulerView::selectMarker(SXTimeMarker* marker) {
    // The selection holds even if the transport can't locate at the moment; null just clears it.
    _selectedMarker = marker;
    SXTransportServices* transport = SXTransportServices::get();
    if (!marker || !getShownArrangement() || !transport->canLocate())
        return;
    // Playback is interrupted for the jump and resumed afterwards, so it goes on from the marker's
    // start and within its range.
    const bool wasPlaying = transport->isPlaying();
    if (wasPlaying)
        transport->stopPlaying();
    setPlayRange(marker->getStartTime(), marker->getEndTime());
    transport->locateToTime(marker->getStartTime());
    setNeedsDisplay();
    if (wasPlaying)
        transport->startPlaying();
}

// The field stands over the window: titles are higher than their place in the ruler. It stays in sight when its marker
// doesn't.
ZKRect SXZoroHorizRulerView::getMarkerFieldFrame(SXTimeMarker* marker) {
    constexpr float height = 18;
    const ZKRect title = getMarkerTitleRect(marker);
    const ZKRect visible = getVisibleRect();
    const float width = std::max(title.width + 12, 100.0F);
    // Pushed left if it would pass the right edge, then right if it would begin before the left
    // one. With 0 to 800 in sight, a title at 750 and a field 100 wide, x becomes 700. The left
    // edge is applied last, so it wins when the field is wider than what is in sight.
    const float x = std::max(std::min(title.x, ZKGetEndX(visible) - width), visible.x);
    // The field is 18 high and the title 12, so it starts 3 higher to be centered on it. The
    // result is in the root view's coordinates, because that is where beginEditingMarkerTitle puts
    // the field.
    const ZKPoint origin = convertPointToRootView({x, title.y - (height - title.height) / 2});
    return {origin.x, origin.y, width, height};
}

// This field is a subview of the root view and not of the ruler, so it doesn't move along by
// itself when the ruler scrolls.
void SXZoroHorizRulerView::followEditedMarker() {
    if (_textField && _editedMarker && _editedMarker->getTimeTrack()) // undo may have taken it away
        _textField->setFrame(getMarkerFieldFrame(_editedMarker));
}

void SXZoroHorizRulerView::beginEditingMarkerTitle(SXTimeMarker* marker) {
    // The root view is to hold the field, so without one there is nothing to open.
    if (!getRootView())
        return;
    removeTextField();
    const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    field->setFrame(getMarkerFieldFrame(marker));
    field->setFont(getMarkerFont());
    field->setTitle(marker->getTitle());
    _editedMarker = marker;
    // Opening the title thus also sets the play range and moves the transport to the marker, if it
    // can locate.
    selectMarker(marker);
    beginTyping(field, getRootView(), "EditMarkerTitle"_zk);
}

void SXZoroHorizRulerView::takeMarkerTitle(ZKAction*) {
    const Typed typed = takeTyped();
    // An empty title is not accepted; the marker keeps the one it had.
    if (typed.marker && typed.field->getTitle() && typed.field->getTitle()->getLength() > 0) {
        typed.marker->setUniqueTitle(typed.field->getTitle());
        getZoroView()->setUndoActionName(ZKLocalizedString("Rename Marker", "Melody"), true);
    }
    // From here on it runs after Escape too: the notes' view gets the keyboard back however the
    // edit ended.
    setNeedsDisplay();
    if (getRootView() && getZoroView())
        getRootView()->makeFirstResponder(getZoroView());
}
