/*
 * Keeps the phrase of a key with its tempo, pitch, formant and quantize settings, and provides the
 * players through which voices sound it. A new phrase goes through `setPhrase`, which drops the
 * old one, reads the settings off the new one without undo steps, and lets `resetPlayback` create,
 * prepare and publish a player. The settings live in a shared object that the player and the undo
 * steps hold too. Several setters change just that object, and separate methods such as
 * `updatePlayTempo` and `applyQuantizeRatio` carry the value into the phrase.
 */
#include "Orvo/Engine/OVKeyMapping.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Orvo/Engine/OVArchives.h"
#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVPhrasePlayer.h"
#include "Orvo/Engine/OVProgram.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <cmath>

// The key mapping and its phrase. Archives stand in a source of their own.

ZK_DESCRIBE(OVKeyMapping);

namespace {

constexpr double semitonesPerOctave = 12;

// One note with a ratio other than 0 is enough.
bool isQuantized(SXMelody* melody) {
    for (const SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        if (note->getQuantizeRatio() != 0)
            return true;
    return false;
}

/// Changes those settings of a key that its phrase follows, so that the phrase's undo steps take them back. The steps
/// keep this in the place of the key mapping, which owns the phrase and would never be let go.
class KeySettingsChange : public ZKObject {
    ZK_OBJECT(KeySettingsChange, ZKObject)
public:
    static ZKRef<KeySettingsChange> create(SXArrangement* phrase, std::shared_ptr<OVKeySettings> settings) {
        ZKRef<KeySettingsChange> change = ZKNew<KeySettingsChange>();
        change->_phrase = phrase;
        change->_settings = std::move(settings);
        return change;
    }

    void setTempoFactor(double factor) { set<&KeySettingsChange::setTempoFactor>(_settings->tempoFactor, factor); }
    void setFormantOffset(float octaves) {
        set<&KeySettingsChange::setFormantOffset>(_settings->formantOffset, octaves);
    }
    void setQuantizeRatio(float ratio) { set<&KeySettingsChange::setQuantizeRatio>(_settings->quantizeRatio, ratio); }

private:
    // Undo calls the same setter with the old value, and that call registers the value it
    // replaces, which gives redo. Going from 1 to 2 registers a call with 1; undoing it registers
    // one with 2.
    template <auto Setter, class Value>
    void set(SXMovingValue<Value>& setting, Value value) {
        // The old value must be copied before the assignment below. Without a phrase the setting
        // still changes, but leaves no undo step.
        if (_phrase)
            _phrase->registerUndoOn<Setter>(this, Value(setting));
        setting = value;
    }

    ZKRef<SXArrangement> _phrase;
    // Shared, so that an undo step can still write to it when the key mapping has let it go.
    std::shared_ptr<OVKeySettings> _settings;
};

ZK_DESCRIBE(KeySettingsChange);

} // namespace

ZKFileType* OVKeyMapping::getKeyMappingFileType() {
    static ZKFileType* const type = ZKNewFileType("Vaspen Key Mapping"_zk, "org.orvo.keymapping"_zk, {"vspk"_zk});
    return type;
}

OVKeyMapping::OVKeyMapping() : _settings(std::make_shared<OVKeySettings>()) {}

void OVKeyMapping::initObject() {
    Inherited::initObject();
    _timeStamp = ZKAudioTimeStamp::createWithSongTime(0);
}

void OVKeyMapping::releaseObjects() {
    dropPhrase();
    Inherited::releaseObjects();
}

// Asks the program first and then the audition voice; null when the mapping belongs to neither.
OVInstrument* OVKeyMapping::getInstrument() const {
    if (_program)
        return _program->getInstrument();
    return _auditionVoice ? static_cast<OVInstrument*>(_auditionVoice->getInstrument()) : nullptr;
}

// -- The phrase

/// The player lets go of the phrase's resources when no voice plays it any more.
void OVKeyMapping::dropPhrase() {
    if (_phrase && !OVPhrasePlayer::isPlayed(_phrase))
        _phrase->releaseResources();
    if (_phraseWithMissingSounds)
        _phraseWithMissingSounds->releaseResources();
    _editorPlayer = nullptr;
    _player = nullptr;
    _phrase = nullptr;
    _phraseWithMissingSounds = nullptr;
}

// Null empties the key.
void OVKeyMapping::setPhrase(SXArrangement* phrase) {
    ZKRef<SXArrangement> next = phrase;
    // A phrase that is being played already is copied, so that this key gets one of its own.
    if (phrase && OVPhrasePlayer::isPlayed(phrase))
        next = OVNewCopyOfPhrase(phrase);
    dropPhrase();
    _phrase = next;
    setMissingSoundsAside();
    _quantizeRatioOfMissingSounds = unknownQuantizeRatio; // whatever they had, they take that of the key
    if (_phrase) {
        // Taking over the values is no edit by the user, yet `setTempoFactor` would register one.
        ZKWorkWithoutUndo(_phrase->getUndoManager(), [this] { takePropertiesOfPhrase(); });
        // `dropPhrase` has cleared `_player`, so this creates a new one and publishes it.
        return resetPlayback();
    }
    _name = nullptr;
    // Without a phrase it is published too, so that new notes don't find the former player.
    publishPlayer();
}

void OVKeyMapping::takePropertiesOfPhrase() {
    // It keeps its own tempo beside that of the host.
    const double tempoFactor = _phrase->getArrPlayTempo() * getBaseTempo() / getHostTempo();
    // This is `findPlayTempo` solved for the factor. With a play tempo of 1, a base tempo of 100
    // and a host at 120, the factor is 0.833, and 120 / 100 * 0.833 gives 1 again: the phrase
    // sounds as fast as before. A result that isn't above 0 becomes 1.
    setTempoFactor(tempoFactor > 0 ? tempoFactor : 1);
    const SXSourceWave* sourceWave = getLastSourceWave();
    _name = sourceWave ? sourceWave->getSoundFilePath()->getLastPathComponentWithoutExtension() : nullptr;
    if (auto* offset = _phrase->getUserInfo()->getObjectForKey<ZKNumber>("OVArrangementUserInfoTransposeOffset"_zk))
        _transposeOffset = offset->getIntValue();
    // Needs the transpose offset, so it follows the lines that read it.
    updateFormant();
    applyQuantizeRatio();
}

/// Null when it is missing.
const SXSourceWave* OVKeyMapping::getLastSourceWave() const {
    return _phrase->getSourceWaves()->getLastObject<SXSourceWave>();
}

// -- How it sounds

void OVKeyMapping::setPitchOffset(float octaves) {
    if (!_phrase)
        return;
    // Octaves become a frequency factor: 1 gives 2, and -1 gives 0.5. `getPitchOffset` takes the
    // logarithm to get back.
    _phrase->_setArrPitch(std::exp2(octaves));
    _phrase->applyGlobalOffsetsToMelodies();
    SXWaveSegment::flushPendingTableUpdates();
    // The formants may follow the pitch, so they are computed anew after it changes.
    updateFormant();
}

float OVKeyMapping::getPitchOffset() const { return _phrase ? std::log2(_phrase->getArrPitch()) : 0; }

void OVKeyMapping::setFormantOffset(float octaves) {
    KeySettingsChange::create(_phrase, _settings)->setFormantOffset(octaves);
    updateFormant();
}

namespace {

/// How far the formants follow a pitch above the original one, or below it.
double getFormantFollow(const SXSourceWave* sourceWave, bool isAbove) {
    if (!sourceWave)
        return 0;
    return isAbove ? sourceWave->getFormantFollowUp() : sourceWave->getFormantFollowDown();
}

} // namespace

void OVKeyMapping::updateFormant() {
    if (!_phrase)
        return;
    const double pitch = getPitchOffset() + _transposeOffset / semitonesPerOctave;
    const double follow = getFormantFollow(getLastSourceWave(), pitch > 0);
    // Adds up in octaves, then turns the sum into a factor. A pitch one octave up with a follow of
    // 0.5 and a formant offset of 0.25 gives 0.75 octaves, about 1.68. At a pitch of 0 the choice
    // of follow doesn't matter, as it is multiplied by 0.
    _phrase->_setArrFormant(static_cast<float>(std::exp2(pitch * follow + getFormantOffset())));
}

// Changes the setting and its undo step alone; the notes take it in `applyQuantizeRatio`.
void OVKeyMapping::setQuantizeRatio(float ratio) {
    KeySettingsChange::create(_phrase, _settings)->setQuantizeRatio(ratio);
}

void OVKeyMapping::applyQuantizeRatio() {
    for (const SXTrack* track : ZKEach<SXTrack>(_phrase ? _phrase->getTracks() : nullptr)) {
        SXMelody* melody = track->getMelody();
        // A ratio of 0 still has to be applied where notes are quantized, to take that back.
        // Melodies without quantized notes are then left alone.
        if (melody && (getQuantizeRatio() != 0 || isQuantized(melody)))
            melody->applyQuantizeRatio(ZKList::createWithList(melody->getMelodyNotes()), nullptr, getQuantizeRatio());
    }
}

void OVKeyMapping::setOutputChannelFromName(ZKString* name) {
    // Names count channels from 1, the setting from 0: "3-4" gives 2.
    if (auto* first = name->getComponentsSeparatedByString("-"_zk)->getFirstObject<ZKString>())
        setOutputChannel(first->getIntValue() - 1);
}

// -- Tempo

double OVKeyMapping::getBaseTempo() const { return _phrase->getPlayParameters()->baseTempo; }

// Needs a phrase, for its base tempo. A host at 120 and a base tempo of 100 give 1.2, and a tempo
// factor of 2 doubles that to 2.4.
double OVKeyMapping::findPlayTempo() const { return getHostTempo() / getBaseTempo() * getTempoFactor(); }

// The phrase keeps its play tempo until `updatePlayTempo` or `followHostTempo` runs.
void OVKeyMapping::setTempoFactor(double factor) {
    KeySettingsChange::create(_phrase, _settings)->setTempoFactor(factor);
}

void OVKeyMapping::updatePlayTempo() {
    if (_phrase)
        _phrase->setPlayTempo(findPlayTempo());
}

void OVKeyMapping::followHostTempo(double tempo) {
    // Stored even without a phrase, so that the next one is timed to it.
    _hostTempo = tempo;
    // Both must match before the work is skipped. `updatePlayTempo` alone may have set the
    // phrase's tempo already, while its melodies are still adapted to the one in
    // `_followedPlayTempo`.
    if (!_phrase || (_phrase->getArrPlayTempo() == findPlayTempo() && _followedPlayTempo == findPlayTempo()))
        return;
    ZKWorkWithoutUndo(_phrase->getUndoManager(), [this] { // the instrument asks for it, and not the user
        updatePlayTempo();
        _phrase->updateTempoAdaptedMelodies();
    });
    SXWaveSegment::flushPendingTableUpdates();
    _followedPlayTempo = findPlayTempo();
    // Steps that exist now were made at another play tempo and may bring back its timing. Once
    // set, the flag isn't cleared here, even if a later call finds no steps.
    if (ZKUndoManager* undoManager = _phrase->getUndoManager())
        _hasStepsOfOtherTempo |= undoManager->canUndo() || undoManager->canRedo();
}

// To be called after an undo or redo, which may have restored notes that were timed to another
// tempo.
void OVKeyMapping::followHostTempoAfterUndo() {
    if (!_phrase || !_hasStepsOfOtherTempo)
        return;
    for (SXMelody* melody : ZKEach<SXMelody>(_phrase->getMelodies()))
        melody->setNeedsTempoAdaption(true);
    // No valid play tempo is 0, so `followHostTempo` can't return early and adapts the marked
    // melodies, although the host's tempo is the same.
    _followedPlayTempo = 0;
    followHostTempo(getHostTempo());
}

// -- Playback

bool OVKeyMapping::isPlayedInEditor() const { return _editorPlayer && _editorPlayer->isPlaying(); }

// The editor's player goes first while it plays; otherwise the time is that of the normal one, or
// empty without a player.
std::optional<double> OVKeyMapping::getPlayTime() const {
    if (isPlayedInEditor())
        return _editorPlayer->getPlayTime();
    return _player ? _player->getPlayTime() : std::nullopt;
}

void OVKeyMapping::setLoopStartTime(double seconds) {
    if (!_phrase)
        return;
    _phrase->setPlayRangeStartTime(seconds);
    resetPlayback();
}

void OVKeyMapping::setLoopEndTime(double seconds) {
    if (!_phrase)
        return;
    _phrase->setPlayRangeEndTime(seconds);
    resetPlayback();
}

void OVKeyMapping::resetPlayback() {
    if (!_phrase)
        return;
    // The player shares these settings, so it sees the new start. A time stamp without a valid
    // song time starts at 0.
    _settings->startTime = _timeStamp->isSongTimeValid() ? _timeStamp->getSongTime() : 0;
    const bool isNew = !_player;
    // A player that exists is kept and merely follows the time stamp, so there is nothing new to
    // publish for it at the end.
    if (isNew)
        _player = OVPhrasePlayer::create(_phrase, _settings);
    SXWaveSegment::flushPendingTableUpdates();
    _player->follow(_timeStamp);
    if (_editorPlayer)
        _editorPlayer->follow(_timeStamp);
    // Comes before publishing, so that a voice doesn't get a player that hasn't been prepared.
    prepareProcessors();
    if (isNew)
        publishPlayer();
}

void OVKeyMapping::playEdits() {
    // Brings edits into the playing phrase without setting a new start time, unlike
    // `resetPlayback`. A player exists only together with a phrase, so checking the one is enough.
    if (_player)
        _phrase->syncPlaySegments(_timeStamp);
}

void OVKeyMapping::prepareProcessors() {
    OVInstrument* instrument = getInstrument();
    // Either player may be null. Without an instrument there is no sample rate or buffer size to
    // prepare them with, and both are passed over.
    for (const std::shared_ptr<OVPhrasePlayer>& player : {_player, _editorPlayer})
        if (player && instrument)
            player->prepare(instrument->getSampleRate(),
                            instrument->getOutputChannelCount() > 1 ? ZKAudioStereo : ZKAudioMono,
                            instrument->getBufferSize());
}

void OVKeyMapping::prepareForEditor() {
    // Needs the normal player, beside which the editor's is created, and does nothing when called
    // again.
    if (!_player || _editorPlayer)
        return;
    _editorPlayer = OVPhrasePlayer::createBeside(_player);
    prepareProcessors();
    publishPlayer();
}

/// A voice takes the new player for its next note.
void OVKeyMapping::publishPlayer() {
    if (_program)
        _program->publishPlayers();
    if (_auditionVoice)
        _auditionVoice->publishPlayers();
}
