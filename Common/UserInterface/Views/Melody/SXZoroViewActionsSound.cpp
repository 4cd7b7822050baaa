// Tempo, pitch and formants of the phrase and its tracks, as shortcuts and remote controls change them while it plays.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

namespace {

float getValue(ZKAction* action) {
    auto* value = action->getUserInfo()->getObjectForKey<ZKNumber>("value"_zk);
    return value ? value->getFloatValue() : 0;
}

/// The value is in semitones.
float getRatio(ZKAction* action) { return static_cast<float>(std::exp2(double(getValue(action)) / 12)); }

void finishChange(SXZoroView& view, const char* undoTitle) {
    view.setUndoActionName(ZKLocalizedString(undoTitle, "Melody"), false);
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXChangesMadeByRemoteControlNotification"_zk, &view);
}

void setTrackRatio(SXZoroView& view, ZKAction* action, void (SXMelody::*set)(float), float ratio,
                   const char* undoTitle) {
    auto* channel = action->getUserInfo()->getObjectForKey<ZKNumber>("channel"_zk);
    SXArrangement* arrangement = view.getArrangement();
    const SXTrack* track = arrangement ? arrangement->getTrackAtIndex(channel ? channel->getIntValue() : 0) : nullptr;
    if (!track || !track->getMelody())
        return;
    (track->getMelody()->*set)(ratio);
    finishChange(view, undoTitle);
}

void setPhrasePitch(SXZoroView& view, float ratio, const char* undoTitle) {
    SXArrangement* arrangement = view.getArrangement();
    if (!arrangement || arrangement->getArrPitch() == ratio || SXTransportServices::get()->awaitsTake())
        return;
    arrangement->_setArrPitch(ratio);
    arrangement->applyGlobalOffsetsToMelodies();
    finishChange(view, undoTitle);
}

void setPhraseFormant(SXZoroView& view, float ratio, const char* undoTitle) {
    SXArrangement* arrangement = view.getArrangement();
    if (!arrangement || arrangement->getArrFormant() == ratio)
        return;
    arrangement->_setArrFormant(ratio);
    finishChange(view, undoTitle);
}

void setPhraseTempo(SXZoroView& view, float factor, bool updatesNotes, const char* undoTitle) {
    SXArrangement* arrangement = view.getArrangement();
    if (!arrangement || !std::isfinite(factor) || factor <= 0 || SXTransportServices::get()->awaitsTake())
        return;
    if (arrangement->getArrPlayTempo() != factor)
        arrangement->setPlayTempo(factor);
    if (updatesNotes)
        arrangement->updateTempoAdaptedMelodies();
    finishChange(view, undoTitle);
}

} // namespace

const ZKActionTable<SXZoroView>& SXZoroView::getSoundActions() {
    static const Actions actions = {
        {"SXChangeTrackPitchAction",
         [](SXZoroView& view, ZKAction* action) {
             setTrackRatio(view, action, &SXMelody::setPitchRatioAndUpdateNotes, getRatio(action),
                           "Track Pitch change");
         },
         ZKAlways},
        {"SXChangeTrackFormantAction",
         [](SXZoroView& view, ZKAction* action) {
             setTrackRatio(view, action, &SXMelody::_setFormantRatio, getRatio(action), "Track Formant change");
         },
         ZKAlways},
        {"SXChangeGlobalPitchAction",
         [](SXZoroView& view, ZKAction* action) { setPhrasePitch(view, getRatio(action), "Global Pitch change"); },
         ZKAlways},
        {"SXChangeGlobalFormantAction",
         [](SXZoroView& view, ZKAction* action) { setPhraseFormant(view, getRatio(action), "Global Formant change"); },
         ZKAlways},
        {"SXChangeGlobalTempoAction",
         [](SXZoroView& view, ZKAction* action) {
             setPhraseTempo(view, getValue(action), false, "Global Tempo change");
         },
         ZKAlways},
        {"SXResetTrackPitchAction",
         [](SXZoroView& view, ZKAction* action) {
             setTrackRatio(view, action, &SXMelody::setPitchRatioAndUpdateNotes, 1, "Track Pitch reset");
         },
         ZKAlways},
        {"SXResetTrackFormantAction",
         [](SXZoroView& view, ZKAction* action) {
             setTrackRatio(view, action, &SXMelody::_setFormantRatio, 1, "Track Formant reset");
         },
         ZKAlways},
        {"SXResetGlobalPitchAction", [](SXZoroView& view) { setPhrasePitch(view, 1, "Global Pitch reset"); }, ZKAlways},
        {"SXResetGlobalFormantAction", [](SXZoroView& view) { setPhraseFormant(view, 1, "Global Formant reset"); },
         ZKAlways},
        {"SXResetGlobalTempoAction", [](SXZoroView& view) { setPhraseTempo(view, 1, true, "Global Tempo reset"); },
         ZKAlways},
    };
    return actions;
}
