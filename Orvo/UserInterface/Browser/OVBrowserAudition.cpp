// What the user hears in the browser, and in which key.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScaleCatalogue.h"
#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVPhraseFiles.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Browser/OVBrowserDataField.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

#include <cmath>
#include <optional>

namespace {

constexpr int32_t semitones = 12;

/// Null for a melody whose sounds are missing.
SXSourceWave* getLastSourceWave(SXMelody* melody) {
    // Null tells callers that there is nothing to adapt, and they leave the phrase or the melody
    // as it is.
    return melody ? melody->getSourceWaves()->getLastObject<SXSourceWave>() : nullptr;
}

/// How far it is to the other key: at most six semitones up, and less down.
int32_t getKeyDistance(int32_t fromKey, int32_t toKey) {
    // For keys from 0 to 11 the result lies between -5 and 6. From C to B, 11 steps become -1;
    // from B to C, -11 become 1. Half an octave goes up whichever way it is asked: both 6 and -6
    // end as 6.
    int32_t steps = toKey - fromKey;
    if (steps > semitones / 2)
        steps -= semitones;
    return steps <= -semitones / 2 ? steps + semitones : steps;
}

ZKString* getTranspositionKey() { return "OVArrangementUserInfoTransposeOffset"_zk; }

int32_t getTransposition(SXArrangement* phrase) {
    // A phrase that has never been told counts as not transposed.
    auto* steps = phrase->getUserInfo()->getObjectForKey<ZKNumber>(getTranspositionKey());
    return steps ? steps->getIntValue() : 0;
}

/// For the key mapping that gets the phrase. It would go on with that of its last one if there were nothing.
void tellTransposition(SXArrangement* phrase, int32_t steps) {
    phrase->getUserInfo()->setObjectForKey(ZKNumber::createWithInt(steps), getTranspositionKey());
}

/// As far as the sound wants them to follow.
void moveFormants(SXArrangement* phrase, SXSourceWave* sourceWave, int32_t steps) {
    // Steps are turned into a factor, an octave being 2. Six steps up with a follow of 0.5 give 2
    // to the power of 0.25, about 1.19. A follow of 0 gives 1, and the formants stay where they
    // are.
    const float follow = steps > 0 ? sourceWave->getFormantFollowUp() : sourceWave->getFormantFollowDown();
    phrase->_setArrFormant(std::exp2(static_cast<float>(steps) / semitones * follow));
}

/// Within an octave of tempos, so that nothing plays at more than twice its speed. Nothing for a phrase without a
/// tempo.
std::optional<double> findPlayTempo(double hostTempo, double phraseTempo) {
    // The result is a factor on the phrase's own tempo, not beats per minute. 140 against 60 is
    // 2.33 and becomes 1.17; 50 against 120 is 0.42 and becomes 0.83.
    double ratio = hostTempo / phraseTempo;
    // The loops below need this: zero or a negative ratio would be doubled without end, and an
    // infinite one, from a phrase tempo of 0, halved without end.
    if (!std::isfinite(ratio) || ratio <= 0)
        return std::nullopt;
    while (ratio < 0.5)
        ratio *= 2;
    while (ratio > 2)
        ratio /= 2;
    return ratio;
}

bool isOn(ZKControl* control) { return control && control->getIntValue() != 0; }

/// Sounds in folders whose names end so stay in the key in which they were recorded.
bool keepsItsKey(SXSourceWave* sourceWave) {
    // The whole path is searched, so a folder further up counts as much as the nearest one. A
    // sound without a path doesn't keep its key.
    ZKFilePath* path = sourceWave->getSoundFilePath();
    ZKString* posixPath = path ? path->getPosixPath() : nullptr;
    return posixPath && posixPath->containsString("=/"_zk);
}

} // namespace

OVAuxVoice* OVBrowser::getAuditionVoice() const {
    OVInstrument* instrument = _processorController ? _processorController->getInstrument() : nullptr;
    return instrument ? instrument->getAuditionVoice() : nullptr;
}

// -- The chosen key and scale

ZTToneScale* OVBrowser::getChosenScale() const {
    ZKList* scales = ZTToneScaleCatalogue::getSharedCatalogue()->getScaleTemplates();
    // Without a menu, or with an index outside the catalogue, the first scale is taken.
    const int32_t index = _toneScalePopUp ? _toneScalePopUp->getIntValue() : 0;
    return scales->getObjectAtIndex<ZTToneScale>(index >= 0 && index < scales->getCount() ? index : 0);
}

int32_t OVBrowser::getChosenKey() const {
    // Only the place in the octave counts: note 61 gives key 1. A name without a positive note
    // number, and a scale that hasn't twelve notes in its octave, give 0, which is C.
    const int32_t note = _toneKeyField ? ZTToneScale::getNoteNumberForName(_toneKeyField->getTitle()) : 0;
    return note > 0 && getChosenScale()->getNotesPerOctave() == semitones ? note % semitones : 0;
}

bool OVBrowser::isMappingToScale() const { return isOn(_scaleSyncMatrix) || isOn(_scaleSyncPopUp); }

void OVBrowser::takeScaleAutosync(ZKAction*) {
    if (!_scaleSyncButton)
        return;
    // With autosync off, the key and the scale have no say in how notes are moved, so their
    // controls are disabled along with it.
    for (ZKControl* control :
         std::initializer_list<ZKControl*>{_scaleSyncMatrix, _scaleSyncPopUp, _toneScalePopUp, _toneKeyField})
        if (control)
            control->setIsEnabled(isOn(_scaleSyncButton));
    refreshAudition();
}

// Nothing to store here: adapting a phrase reads the controls themselves each time.
void OVBrowser::takeScaleMode(ZKAction*) { refreshAudition(); }
void OVBrowser::takeScale(ZKAction*) { refreshAudition(); }

// The name becomes the one that the key has in the scale: with a sharp, or with a flat.
void OVBrowser::takeKey(ZKAction*) {
    // The text is read as a key and written back as that key's name, so an entry that cannot be
    // read turns into the name of key 0.
    if (_toneKeyField)
        _toneKeyField->setStringValue(getChosenScale()->getNoteName(getChosenKey(), false));
    refreshAudition();
}

// -- Phrases in that key

SXArrangement* OVBrowser::loadPhrase(ZKFilePath* path) {
    ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(path);
    if (phrase)
        adaptPhrase(phrase);
    // The caller gets a reference that lasts until the current pool ends, and has to retain the
    // phrase to keep it longer.
    return phrase.autorelease();
}

void OVBrowser::adaptPhrase(SXArrangement* phrase) {
    const ZKRef<ZKList> melodies = phrase->getMelodiesWithNotes();
    // The first melody speaks for the whole phrase: its sound gives the original key, the scale
    // and the way formants follow. If that sound is missing, nothing is changed, not even the
    // tempo.
    SXSourceWave* sourceWave = getLastSourceWave(melodies->getFirstObject<SXMelody>());
    if (!sourceWave)
        return;
    // Adapting is not an edit by the user, so it leaves no undo steps.
    ZKWorkWithoutUndo(phrase->getUndoManager(), [&] {
        // The scale comes from the sound and not from the phrase, which may have been adapted
        // before. This is what lets refreshAudition() adapt the same phrase again and again.
        takeKeyAndScale(phrase, sourceWave->getToneScale());
        if (OVInstrument* instrument = _processorController ? _processorController->getInstrument() : nullptr)
            takeTempo(phrase, instrument->getHostTempo());
        // With autosync off, the scale and the tempo are still taken but no note is moved. The
        // transposition already noted, or 0, is written so that the key mapping finds an entry.
        // This leaves only the block, not the method.
        if (!isOn(_scaleSyncButton))
            return tellTransposition(phrase, getTransposition(phrase));
        // A sound in A, key 9, with C chosen is -9 steps away, which becomes 3 up. When notes are
        // mapped to the scale instead, or the sound keeps its key, the transposition is 0.
        const int32_t keySteps = getKeyDistance(sourceWave->getToneScale()->getKeyBaseNote(), getChosenKey());
        const int32_t transposition = isMappingToScale() || keepsItsKey(sourceWave) ? 0 : keySteps;
        for (SXMelody* melody : ZKEach<SXMelody>(melodies))
            moveNotes(melody, phrase->getToneScale(), transposition);
        // Compared with the last transposition before the new one is noted below; the other way
        // round they would never differ. A new phrase that isn't transposed keeps its formants
        // untouched.
        if (transposition != getTransposition(phrase))
            moveFormants(phrase, sourceWave, transposition);
        tellTransposition(phrase, transposition);
    });
}

void OVBrowser::takeKeyAndScale(SXArrangement* phrase, ZTToneScale* originalScale) {
    ZTToneScale* scale = getChosenScale();
    ZTToneScale* target = phrase->getToneScale();
    // First, since it overwrites the whole scale: what the user chose is laid over it afterwards.
    target->takeValuesFromToneScale(originalScale);
    // Steps can be carried over one by one only if both octaves are divided alike. Otherwise the
    // original's notes stay in use, and just the key and the name change.
    if (scale->getNotesPerOctave() == target->getNotesPerOctave())
        for (int32_t step = 0; step < scale->getNotesPerOctave(); ++step)
            target->_setScaleUsedNotesAtIndex(scale->isScaleNoteUsedAtIndex(step), step);
    target->setKeyFromScale(getChosenKey());
    target->_setScaleName(scale->getScaleName());
}

void OVBrowser::takeTempo(SXArrangement* phrase, double hostTempo) {
    const std::optional<double> playTempo =
        findPlayTempo(hostTempo, phrase->getTimeTrack()->getFirstBarPosition()->getTempo());
    // A phrase without a usable tempo goes on at the speed that it has.
    if (!playTempo)
        return;
    ZKWorkWithoutUndo(phrase->getUndoManager(), [&] {
        phrase->setPlayTempo(*playTempo);
        // After the factor is set, because the melodies are adapted to it.
        phrase->updateTempoAdaptedMelodies();
    });
}

void OVBrowser::moveNotes(SXMelody* melody, ZTToneScale* scale, int32_t transposition) {
    SXSourceWave* sourceWave = getLastSourceWave(melody);
    // A phrase can hold melodies from several sounds, so each is checked for itself, even though
    // the caller has asked the first one.
    if (!sourceWave || keepsItsKey(sourceWave))
        return;
    // If the sound already uses the notes of the chosen scale, transposing is enough and the
    // pitches are left free. Otherwise they are fitted to the scale.
    const bool keepsScale = !isMappingToScale() && sourceWave->getToneScale()->hasSameScaleUsedNotes(getChosenScale());
    melody->applyToneScaleToNotes(scale, melody->getMelodyNotes(),
                                  keepsScale ? SXPitchModeFree : SXPitchModeRelativeScale, true, transposition,
                                  !sourceWave->forbidsPitchCorrection(), nullptr, 0);
}

// -- Playing them

const ZKNotificationTable<OVBrowser>& OVBrowser::getNotifications() {
    // One table serves both for observing and for answering, so a notification added here is
    // registered and handled alike.
    static const ZKNotificationTable<OVBrowser> notifications = {
        {"ZKSoundFileBrowserRequestsPlayNotification"_zk, &OVBrowser::playButtonWasPressed},
        {"ZKSoundFileBrowserRequestsStopNotification"_zk, &OVBrowser::playButtonWasReleased},
    };
    return notifications;
}

void OVBrowser::handleNotification(ZKNotification* notification) {
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

void OVBrowser::playButtonWasPressed(ZKNotification* notification) {
    // The notification centre is shared, and buttons in other browsers send the same notification.
    if (!ownsCell(notification->getSender()))
        return;
    auto* info = ZKCast<ZKDictionary>(notification->getUserInfo());
    auto* path = info ? info->getObjectForKey<ZKFilePath>("path"_zk) : nullptr;
    play(path);
    // Asked after play(), which may just as well have stopped the voice or found no phrase.
    if (auto* cell = ZKCast<OVBrowserDataField>(notification->getSender()))
        cell->setAuditioned(isAuditioned(path));
}

bool OVBrowser::ownsCell(ZKObject* sender) {
    auto* cell = ZKCast<OVBrowserDataField>(sender);
    return sender == this || (cell && (cell == getDataFieldPrototype() || isAncestorOf(cell)));
}

void OVBrowser::play(ZKFilePath* path) {
    const ZKRef<OVAuxVoice> voice = getAuditionVoice();
    if (!voice)
        return;
    // In the modes that go on by themselves, a press while something sounds only stops it, even if
    // it was on another phrase. A further press starts the new one.
    if (_playMode != OneShot && voice->isSounding()) {
        voice->stopAudition();
        return redrawPhrases();
    }
    const ZKRef<SXArrangement> phrase = path ? loadPhrase(path) : nullptr;
    // Comes before the voice is touched, so a file without a phrase changes nothing in it.
    if (!phrase)
        return;
    phrase->setLoopMode(_playMode == Cycle);
    voice->setLoopsPhrase(_playMode == Folder);
    // In folder mode the voice gets the following phrase in advance. auditionDidEnd() then
    // supplies the one after that, always one ahead. For the last item there is none.
    ZKFilePath* next = _playMode == Folder ? getNextItem(path) : nullptr;
    voice->playPhrases(phrase, next ? loadPhrase(next) : nullptr);
    redrawPhrases();
}

void OVBrowser::playButtonWasReleased() {
    // Letting go of the button ends the sound only in one-shot mode; the others wait for the next
    // press.
    if (OVAuxVoice* voice = getAuditionVoice(); voice && _playMode == OneShot)
        voice->stopAudition();
    redrawPhrases();
}

// The other phrase of the voice sounds already. The one that has ended makes room for the next.
void OVBrowser::auditionDidEnd() {
    const ZKRef<OVAuxVoice> voice = getAuditionVoice();
    const ZKRef<SXArrangement> phrase = voice ? voice->getAuditionPhrase() : nullptr;
    auto* sourceWave = phrase ? phrase->getSourceWaves()->getFirstObject<SXSourceWave>() : nullptr;
    // The phrase knows no row, so the file of its first sound leads back to the item in the
    // column.
    const ZKRef<ZKFilePath> path = sourceWave ? sourceWave->getSoundFilePath() : nullptr;
    if (!path)
        return redrawPhrases();
    // The selection moves along with what is heard.
    selectItemInLastColumn(path);
    ZKFilePath* next = getNextItem(path);
    // The voice has two mappings that take turns. While A sounds, B is free to be filled, and the
    // other way round; the one that sounds must not be replaced.
    OVKeyMapping* waiting =
        voice->getCurrentKeyMapping() == voice->getPhraseA() ? voice->getPhraseB() : voice->getPhraseA();
    // At the end of the folder the mapping is emptied, so that the phrase before isn't left
    // waiting there.
    waiting->setPhrase(next ? loadPhrase(next) : nullptr);
    redrawPhrases();
}

void OVBrowser::refreshAudition() {
    OVAuxVoice* voice = getAuditionVoice();
    if (!voice || !voice->isSounding())
        return;
    // Both, as the waiting phrase would otherwise come in with the old key or tempo. Either
    // mapping may be empty.
    for (OVKeyMapping* mapping : {voice->getPhraseA(), voice->getPhraseB()})
        if (SXArrangement* phrase = mapping->getPhrase())
            adaptPhrase(phrase);
    // Once, after both phrases are adapted, and not for each of them.
    SXWaveSegment::flushPendingTableUpdates();
}

bool OVBrowser::isAuditioned(ZKObject* item) {
    // Soundbanks or other items that aren't file paths are never looked up in the voice.
    OVAuxVoice* voice = ZKCast<ZKFilePath>(item) ? getAuditionVoice() : nullptr;
    SXArrangement* phrase = voice ? voice->getAuditionPhrase() : nullptr;
    return phrase && phrase->getSoundFilePaths()->containsObject(item);
}

void OVBrowser::redrawPhrases() {
    // Phrases are expected in the last column, so the others needn't be drawn again.
    if (ZKBrowserColumn* column = getLastColumn())
        column->setNeedsDisplay();
}
