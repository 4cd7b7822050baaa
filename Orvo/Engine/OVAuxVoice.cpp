/*
 * Plays phrases for auditioning, apart from the keys. The editing side publishes an Audition with
 * a number of its own, and the audio thread reads it once a buffer and answers with a Progress
 * that bears the same number. By that number both sides tell whether the progress belongs to the
 * present audition. An audition is withdrawn before the phrases of the two key mappings change,
 * and its players are published again when a mapping gets another phrase.
 */
#include "Orvo/Engine/OVAuxVoice.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVPhrasePlayer.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <algorithm>

ZK_DESCRIBE(OVAuxVoice);

namespace {

std::atomic<float> auditionLevel{1};

} // namespace

void OVAuxVoice::initObject() {
    Inherited::initObject();
    for (ZKRef<OVKeyMapping>* mapping : {&_phraseA, &_phraseB}) {
        *mapping = ZKNew<OVKeyMapping>();
        (*mapping)->setAuditionVoice(this);
    }
}

/// Others may keep a key mapping longer.
void OVAuxVoice::releaseObjects() {
    _phraseA->setAuditionVoice(nullptr);
    _phraseB->setAuditionVoice(nullptr);
    Inherited::releaseObjects();
}

void OVAuxVoice::prepare() {
    Inherited::prepare();
    _phraseA->prepareProcessors();
    _phraseB->prepareProcessors();
}

// -- Editing side

void OVAuxVoice::setAuditionLevel(float gain) { auditionLevel = gain; }
float OVAuxVoice::getAuditionLevel() { return auditionLevel; }

void OVAuxVoice::playPhrases(SXArrangement* phraseForA, SXArrangement* phraseForB) {
    _audition.set({}); // before the phrases change
    _phraseA->setPhrase(phraseForA);
    _phraseB->setPhrase(phraseForB);
    // Without a first phrase nothing is published and the voice stays without an audition. The new
    // number makes the audio thread begin anew. A single phrase starts where its sound starts, two
    // phrases start at 0.
    if (phraseForA)
        _audition.set({.number = ++_lastNumber,
                       .players = {_phraseA->getPlayer(), _phraseB->getPlayer()},
                       .startTime = phraseForB ? 0 : phraseForA->getSoundStartTime(),
                       .takesTurns = _loopsPhrase});
}

void OVAuxVoice::stopAudition() {
    _audition.set({}); // before the phrases go
    _phraseA->setPhrase(nullptr);
    _phraseB->setPhrase(nullptr);
}

// The number stays, so the audition goes on where it is. If the player whose turn it is has been
// replaced, process() starts the new one at the start of its cycle.
void OVAuxVoice::publishPlayers() {
    if (isSounding())
        _audition.change([this](Audition& audition) {
            audition.players = {_phraseA->getPlayer(), _phraseB->getPlayer()};
        });
}

// Progress of another audition counts as none: with progress 4 and audition 5, the result is
// number 5 at index 0, not at its end.
OVAuxVoice::Progress OVAuxVoice::findProgress(const Audition& audition) const noexcept {
    const Progress progress = _progress;
    return progress.number == audition.number ? progress : Progress{.number = audition.number};
}

bool OVAuxVoice::isSounding() {
    const Audition& audition = _audition.get();
    return audition.number != 0 && !findProgress(audition).isAtEnd;
}

OVKeyMapping* OVAuxVoice::getCurrentKeyMapping() {
    if (!isSounding())
        return nullptr;
    return findProgress(_audition.get()).index == 0 ? _phraseA : _phraseB;
}

SXArrangement* OVAuxVoice::getAuditionPhrase() {
    const OVKeyMapping* mapping = getCurrentKeyMapping();
    return mapping ? mapping->getPhrase() : nullptr;
}

// -- Audio thread

void OVAuxVoice::process(float** in, float** out, int32_t frames) {
    const auto audition = _audition.read();
    const Progress progress = findProgress(*audition);
    // Has to be asked before the progress is overwritten, as afterwards the numbers are equal.
    const bool isNew = Progress(_progress).number != audition->number;
    _progress = progress;
    OVPhrasePlayer* player = progress.isAtEnd ? nullptr : audition->players[static_cast<size_t>(progress.index)].get();
    if (player != getPlayer())
        startPlayer(player, isNew ? audition->startTime : player ? player->getCycle().start : 0);
    _hasSound = !isSilent() && frames > 0;
    if (!_hasSound)
        return;
    // Without a player the voice may still not be silent; that rest is rendered without following
    // the program.
    if (getPlayer())
        followProgram();
    // For phraseDidWrap() and endsWithCycle() while rendering: they see the same audition as this
    // buffer. The reader is local, so the pointer must not outlast it.
    _playedAudition = &audition;
    render(out, 0, frames, frames);
    _playedAudition = nullptr;
}

void OVAuxVoice::startPlayer(OVPhrasePlayer* player, double time) noexcept {
    // Asked before the player changes. A voice that still sounds keeps its gains.
    const bool wasSilent = isSilent();
    changePlayer(player);
    if (!player)
        return;
    player->start(time, OVPhrasePlayer::AllTracks, nullptr);
    if (wasSilent)
        resetGains();
}

void OVAuxVoice::phraseDidWrap() noexcept {
    const Audition& audition = **_playedAudition;
    if (!audition.takesTurns)
        return Inherited::phraseDidWrap();
    // The index goes 0, 1, 0 and so on. With a single phrase the other player is null, and the
    // audition ends after one cycle. The next player is started right here, so process() finds it
    // in place and does not start it again.
    Progress progress = _progress;
    progress.index ^= 1;
    OVPhrasePlayer* next = audition.players[static_cast<size_t>(progress.index)].get();
    progress.isAtEnd = !next;
    _progress = progress;
    startPlayer(next, next ? next->getCycle().start : 0);
    getOwner()->notifyParameterObservers(OVInstrument::AuditionDidChange, true);
}
