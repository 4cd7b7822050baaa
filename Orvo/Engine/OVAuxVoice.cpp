#include "Orvo/Engine/OVAuxVoice.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVPhrasePlayer.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <algorithm>

ZK_DESCRIBE(OVAuxVoice);

namespace {

/// In frames: how long a stopped audition takes to fall silent.
constexpr int32_t fadeLength = 441;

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
    getOwner()->setAuditioning(true);
    if (phraseForA)
        _audition.set({.number = ++_lastNumber,
                       .players = {_phraseA->getPlayer(), _phraseB->getPlayer()},
                       .startTime = phraseForB ? 0 : phraseForA->getSoundStartTime(),
                       .takesTurns = _loopsPhrase});
}

void OVAuxVoice::stopAudition() {
    _audition.change([](Audition& audition) { audition.isStopped = true; });
    _phraseA->setPhrase(nullptr);
    _phraseB->setPhrase(nullptr);
}

void OVAuxVoice::publishPlayers() {
    if (isSounding())
        _audition.change([this](Audition& audition) {
            audition.players = {_phraseA->getPlayer(), _phraseB->getPlayer()};
        });
}

void OVAuxVoice::collect() {
    const Audition& audition = _audition.get();
    if (audition.isStopped && (findProgress(audition).isAtEnd || !isRunning()))
        _audition.set({});
    _audition.collect();
}

OVAuxVoice::Progress OVAuxVoice::findProgress(const Audition& audition) const noexcept {
    const Progress progress = _progress;
    return progress.number == audition.number ? progress : Progress{.number = audition.number};
}

bool OVAuxVoice::isSounding() {
    const Audition& audition = _audition.get();
    return audition.number != 0 && !audition.isStopped && !findProgress(audition).isAtEnd;
}

OVKeyMapping* OVAuxVoice::getCurrentKeyMapping() {
    if (!isSounding())
        return nullptr;
    return findProgress(_audition.get()).playerIndex == 0 ? _phraseA : _phraseB;
}

SXArrangement* OVAuxVoice::getAuditionPhrase() {
    const OVKeyMapping* mapping = getCurrentKeyMapping();
    return mapping ? mapping->getPhrase() : nullptr;
}

// -- Audio thread

void OVAuxVoice::process(float** in, float** out, int32_t frames) {
    const auto audition = _audition.read();
    Progress progress = findProgress(*audition);
    if (audition->number == 0 || progress.isAtEnd || frames <= 0)
        return;
    const bool isNew = _progress.load().number != audition->number;
    _progress = progress;
    _playedAudition = &audition;
    _player = audition->players[static_cast<size_t>(progress.playerIndex)].get();
    if (_player) {
        if (isNew)
            resetGains();
        if (!_player->isPlaying())
            _player->start(isNew ? audition->startTime : _player->getCycle().start, OVPhrasePlayer::AllTracks, nullptr);
        const int32_t end = audition->isStopped ? std::min(frames, fadeLength) : frames;
        render(out, 0, end, audition->isStopped ? end : 0);
    }
    if (audition->isStopped) {
        progress.isAtEnd = true;
        _progress = progress;
    }
    _player = nullptr;
    _playedAudition = nullptr;
}

void OVAuxVoice::phraseDidWrap() noexcept {
    const Audition& audition = **_playedAudition;
    if (!audition.takesTurns)
        return;
    _player->stop();
    Progress progress = _progress;
    progress.playerIndex ^= 1;
    _player = audition.players[static_cast<size_t>(progress.playerIndex)].get();
    progress.isAtEnd = !_player;
    _progress = progress;
    if (_player)
        _player->start(_player->getCycle().start, OVPhrasePlayer::AllTracks, nullptr);
    getOwner()->notifyParameterObservers(OVInstrument::AuditionDidChange, true);
}
