/*
 * Fills, chooses and archives the values by which a sound file is analysed. The presets build on
 * each other: automatic resets everything, melodic starts from it, percussive from melodic and
 * polyphonic from percussive, so a change to one reaches those after it. createForSoundFile copies
 * the set selected in the preferences, or takes the automatic values, and may then read a tempo
 * from the file's name. Pitch limits are kept in hertz and converted to notes of the default tone
 * scale on demand. encodeWithCoder and initWithCoder must go through the values in the same order.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"

#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

using Parameters = SXDetectSoundfileParameters;

// The compiler checks the member pointers but not the strings beside them, so a renamed member
// needs its string looked at by hand.
ZK_DESCRIBE(SXDetectSoundfileParameters)
    .field<&Parameters::_lowPitchLimit>("_lowPitchLimit")
    .field<&Parameters::_highPitchLimit>("_highPitchLimit")
    .field<&Parameters::_notesHaveTonalMeaning>("_notesHaveTonalMeaning")
    .field<&Parameters::_wantsEventBasedPlayAlgorithm>("_wantsEventBasedPlayAlgorithm")
    .field<&Parameters::_shouldAdaptPitchTransition>("_shouldAdaptPitchTransition")
    .field<&Parameters::_separationPeakLimit>("_separationPeakLimit")
    .field<&Parameters::_silenceNoteLimit>("_silenceNoteLimit")
    .field<&Parameters::_userDefinedTempo>("_userDefinedTempo")
    .field<&Parameters::_noteSeparationMode>("_noteSeparationMode")
    .field<&Parameters::_tempoDefinitionMode>("_tempoDefinitionMode")
    .field<&Parameters::_tempoFromNameDigitOffset>("_tempoFromNameDigitOffset")
    .toOne<&Parameters::_title>("_title", "ZKString")
    .method<&Parameters::getLowPitchLimit>("getLowPitchLimit")
    .method<&Parameters::setLowPitchLimit>("setLowPitchLimit")
    .method<&Parameters::getHighPitchLimit>("getHighPitchLimit")
    .method<&Parameters::setHighPitchLimit>("setHighPitchLimit")
    .method<&Parameters::getLowPitchLimitNoteNumber>("getLowPitchLimitNoteNumber")
    .method<&Parameters::setLowPitchLimitNoteNumber>("setLowPitchLimitNoteNumber")
    .method<&Parameters::getHighPitchLimitNoteNumber>("getHighPitchLimitNoteNumber")
    .method<&Parameters::setHighPitchLimitNoteNumber>("setHighPitchLimitNoteNumber")
    .method<&Parameters::getSeparationPeakLimit>("getSeparationPeakLimit")
    .method<&Parameters::setSeparationPeakLimit>("setSeparationPeakLimit")
    .method<&Parameters::getSilenceNoteLimit>("getSilenceNoteLimit")
    .method<&Parameters::setSilenceNoteLimit>("setSilenceNoteLimit")
    .method<&Parameters::getMaxSlopeForPitchTransition>("getMaxSlopeForPitchTransition")
    .method<&Parameters::setMaxSlopeForPitchTransition>("setMaxSlopeForPitchTransition")
    .method<&Parameters::getPitchDetectionSensitivity>("getPitchDetectionSensitivity")
    .method<&Parameters::setPitchDetectionSensitivity>("setPitchDetectionSensitivity")
    .method<&Parameters::notesHaveTonalMeaning>("notesHaveTonalMeaning")
    .method<&Parameters::setNotesHaveTonalMeaning>("setNotesHaveTonalMeaning")
    .method<&Parameters::wantsEventBasedPlayAlgorithm>("wantsEventBasedPlayAlgorithm")
    .method<&Parameters::setWantsEventBasedPlayAlgorithm>("setWantsEventBasedPlayAlgorithm")
    .method<&Parameters::shouldAdaptPitchTransition>("shouldAdaptPitchTransition")
    .method<&Parameters::setShouldAdaptPitchTransition>("setShouldAdaptPitchTransition")
    .method<&Parameters::getUserDefinedTempo>("getUserDefinedTempo")
    .method<&Parameters::setUserDefinedTempo>("setUserDefinedTempo")
    .method<&Parameters::setForwardHandleRatio>("setForwardHandleRatio")
    .method<&Parameters::setBackwardHandleRatio>("setBackwardHandleRatio")
    .method<&Parameters::setForwardHandleLimit>("setForwardHandleLimit")
    .method<&Parameters::setBackwardHandleLimit>("setBackwardHandleLimit")
    .method<&Parameters::setShouldSetMargins>("setShouldSetMargins")
    .method<&Parameters::setShouldSetTempoZeroToSoundZero>("setShouldSetTempoZeroToSoundZero")
    .method<&Parameters::setNeedsChecking>("setNeedsChecking")
    .method<&Parameters::getTitle>("getTitle")
    .method<&Parameters::setTitle>("setTitle");

namespace {

constexpr int32_t lowestNote = 12; // C0
constexpr double slowestTempo = 15;
constexpr double fastestTempo = 960;

float getFrequencyOfNote(int32_t note) {
    return ZTToneScale::centsToHertz(ZTToneScale::getDefaultToneScale()->getCentsForNote(note));
}

int32_t getNoteOfFrequency(float hertz) {
    return ZTToneScale::getDefaultToneScale()->getNearestKeyNote(static_cast<float>(ZTToneScale::hertzToCents(hertz)));
}

/// The first number in the text from an index on; 0 without one. Long ones stop growing where no tempo lies any more.
int32_t readNumber(ZKString* text, int32_t start) {
    const auto isDigit = [text](int32_t index) {
        return index < text->getLength() && text->getCharacterAtIndex(index) >= '0' &&
               text->getCharacterAtIndex(index) <= '9';
    };
    int32_t index = std::max(start, 0);
    while (index < text->getLength() && !isDigit(index))
        ++index;
    // The bound is tested before each digit, so 1234567 ends as 1234 and the result cannot exceed
    // 9609. That is far from overflow and still fails the range test in takeTempoFromName.
    int32_t number = 0;
    for (; isDigit(index) && number <= fastestTempo; ++index)
        number = number * 10 + text->getCharacterAtIndex(index) - '0';
    return number;
}

} // namespace

// -- Sets

void SXDetectSoundfileParameters::initObject() {
    Inherited::initObject();
    // A set starts out melodic here, not with the automatic values that the fields are initialised
    // with.
    setMelodicPreset();
}

void SXDetectSoundfileParameters::setMelodicPreset() {
    // Has to come first, as it resets every value and the title. What is not set below, such as
    // the tempo of 120 and the handle ratios, keeps its default.
    setAutomaticPreset();
    setTitle(ZKLocalizedString("Melodic", "Detection"));
    _lowPitchLimit = getFrequencyOfNote(lowestNote);
    _highPitchLimit = getFrequencyOfNote(108);
    _notesHaveTonalMeaning = 1;
    _wantsEventBasedPlayAlgorithm = 0;
    _shouldAdaptPitchTransition = 1;
    _separationPeakLimit = 1;
    _silenceNoteLimit = 0.02f;
    _pitchDetectionSensitivity = 0.4f;
    _noteSeparationMode = Melodic;
    _shouldSetMargins = 1;
}

void SXDetectSoundfileParameters::setPercussivePreset() {
    // Values not changed here stay melodic, among them the low pitch limit, the silence limit and
    // the margins.
    setMelodicPreset();
    setTitle(ZKLocalizedString("Percussive", "Detection"));
    _highPitchLimit = getFrequencyOfNote(84);
    _notesHaveTonalMeaning = 0;
    _wantsEventBasedPlayAlgorithm = 1;
    _shouldAdaptPitchTransition = 0;
    _pitchDetectionSensitivity = 1;
    _noteSeparationMode = Percussive;
}

void SXDetectSoundfileParameters::setPolyphonicPreset() {
    // Differs from the percussive set only in title and separation mode.
    setPercussivePreset();
    setTitle(ZKLocalizedString("Polyphonic", "Detection"));
    _noteSeparationMode = Polyphonic;
}

void SXDetectSoundfileParameters::setAutomaticPreset() {
    // Assigning fresh values resets those of the arrangement in _song too, and drops the title,
    // which is why it is set afterwards.
    SXDetectSoundfileValues::operator=({});
    setTitle("SXAutomaticSoundfileParameters"_zk);
}

void SXDetectSoundfileParameters::takeValuesFromParameters(SXDetectSoundfileParameters* other) {
    // Copies the title and _song as well, but nothing of the ZKModelObject part. The time tracks
    // in _song are then shared by both sets, as only the references are copied.
    SXDetectSoundfileValues::operator=(*other);
}

SXDetectSoundfileParameters* SXDetectSoundfileParameters::createForSoundFile(ZKFilePath* path) {
    const ZKRef<Parameters> parameters = ZKNew<Parameters>();
    // The values are copied so that a tempo from the name does not get into the user's stored set.
    // Without a selection the automatic values must be asked for, since initObject leaves the
    // melodic ones.
    if (Parameters* chosen = findSelectedSet())
        parameters->takeValuesFromParameters(chosen);
    else
        parameters->setAutomaticPreset();
    if (path && parameters->_tempoDefinitionMode == TempoFromName)
        parameters->takeTempoFromName(path->getPosixPath()->getLastPathComponent());
    return ZKRef(parameters).autorelease();
}

SXDetectSoundfileParameters* SXDetectSoundfileParameters::findSelectedSet() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return nullptr;
    auto* title = ZKCast<ZKString>(preferences->getObjectForKey("SXSelectedDetectSoundFileParameterSetTitle"_zk));
    auto* sets = ZKCast<ZKList>(preferences->getObjectForKey("SXDetectSoundFileParameterSets"_zk));
    // Without a title or a list the loop does not run and null is returned. With equal titles the
    // first set wins; it is the stored object itself, not a copy.
    for (int32_t i = 0; title && sets && i < sets->getCount(); ++i) {
        auto* set = ZKCast<Parameters>(sets->getObjectAtIndex(i));
        if (set && set->_title && set->_title->isEqual(title))
            return set;
    }
    return nullptr;
}

void SXDetectSoundfileParameters::takeTempoFromName(ZKString* name) {
    // The offset counts from 1, readNumber from 0. For Beat2_140 offset 1 finds 2, which is no
    // tempo, while offset 6 starts at the underscore and finds 140.
    const int32_t tempo = readNumber(name, _tempoFromNameDigitOffset - 1);
    const bool isTempo = slowestTempo <= tempo && tempo <= fastestTempo;
    // TempoFromName is replaced either way: a tempo that was found counts as the user's, otherwise
    // the mode becomes TempoFromLength and the stored tempo stays as it was.
    _tempoDefinitionMode = isTempo ? TempoFromUser : TempoFromLength;
    if (isTempo)
        _userDefinedTempo = tempo;
}

// -- Values

void SXDetectSoundfileParameters::setTitle(ZKString* title) { _title = title; }

int32_t SXDetectSoundfileParameters::getLowPitchLimitNoteNumber() const { return getNoteOfFrequency(_lowPitchLimit); }

int32_t SXDetectSoundfileParameters::getHighPitchLimitNoteNumber() const { return getNoteOfFrequency(_highPitchLimit); }

void SXDetectSoundfileParameters::setLowPitchLimitNoteNumber(int32_t note) {
    _lowPitchLimit = getFrequencyOfNote(note);
    // The limits are compared as notes, so both may lie on the same one. With the high limit at
    // 60, a low limit of 72 moves it to 73.
    if (getHighPitchLimitNoteNumber() < getLowPitchLimitNoteNumber())
        _highPitchLimit = getFrequencyOfNote(note + 1);
}

void SXDetectSoundfileParameters::setHighPitchLimitNoteNumber(int32_t note) {
    _highPitchLimit = getFrequencyOfNote(note);
    if (getHighPitchLimitNoteNumber() < getLowPitchLimitNoteNumber())
        _lowPitchLimit = getFrequencyOfNote(note - 1);
}

// -- Archives

void SXDetectSoundfileParameters::encodeWithCoder(ZKCoder* coder) {
    // The number tells initWithCoder which values to expect, so a value added or dropped needs a
    // higher one and a branch there.
    coder->setVersionForClassname("SXDetectSoundfileParameters"_zk, 4);
    Inherited::encodeWithCoder(coder);
    for (const float value :
         {_lowPitchLimit, _highPitchLimit, _separationPeakLimit, _silenceNoteLimit, _pitchDetectionSensitivity,
          _forwardHandleRatio, _backwardHandleRatio, _forwardHandleLimit, _backwardHandleLimit})
        coder->encodeFloat(value);
    for (const int8_t value :
         {_notesHaveTonalMeaning, _wantsEventBasedPlayAlgorithm, _shouldAdaptPitchTransition, _shouldSetMargins})
        coder->encodeBool(value != 0);
    coder->encodeBool(_shouldSetTempoZeroToSoundZero);
    coder->encodeBool(_needsChecking);
    coder->encodeDouble(_userDefinedTempo);
    coder->encodeObject(_title);
    coder->encodeFloat(_maxSlopeForPitchTransition);
    coder->encodeInt(_noteSeparationMode);
    coder->encodeInt(_tempoDefinitionMode);
    coder->encodeInt(_tempoFromNameDigitOffset);
}

void SXDetectSoundfileParameters::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXDetectSoundfileParameters"_zk);
    Inherited::initWithCoder(coder);
    for (float* value :
         {&_lowPitchLimit, &_highPitchLimit, &_separationPeakLimit, &_silenceNoteLimit, &_pitchDetectionSensitivity,
          &_forwardHandleRatio, &_backwardHandleRatio, &_forwardHandleLimit, &_backwardHandleLimit})
        *value = coder->decodeFloat();

    _notesHaveTonalMeaning = coder->decodeBool();
    // Archives below version 4 hold this flag between the others. For version 4 the test on the
    // left keeps decodeBool from being called, so nothing is read that was not written.
    const bool separatesByPitch = version < 4 && coder->decodeBool();
    _wantsEventBasedPlayAlgorithm = coder->decodeBool();
    _shouldAdaptPitchTransition = coder->decodeBool();
    if (version < 4) {
        // Read only to get past a value that is not used.
        coder->decodeBool();
        const bool separatesNotes = coder->decodeBool();
        // Two flags make one mode: no separation gives SingleNote, otherwise pitch decides between
        // Melodic and Percussive.
        _noteSeparationMode = !separatesNotes ? SingleNote : separatesByPitch ? Melodic : Percussive;
        _tempoDefinitionMode = TempoFromSound;
    }
    _shouldSetMargins = coder->decodeBool();
    _shouldSetTempoZeroToSoundZero = coder->decodeBool();
    _needsChecking = coder->decodeBool();

    // Values of later versions stand at the end; with an older archive these fields keep what they
    // had.
    if (version >= 1)
        _userDefinedTempo = coder->decodeDouble();
    if (version >= 2)
        _title = coder->decodeObjectOfKind<ZKString>();
    if (version >= 3)
        _maxSlopeForPitchTransition = coder->decodeFloat();
    if (version >= 4) {
        _noteSeparationMode = coder->decodeInt();
        _tempoDefinitionMode = coder->decodeInt();
        _tempoFromNameDigitOffset = coder->decodeInt();
    }

    _separationPeakLimit = std::clamp(_separationPeakLimit, 0.0f, 2.0f);
    // Written as a negation so that NaN is replaced too. A tempo of 10 becomes 120.
    if (!(_userDefinedTempo >= slowestTempo))
        _userDefinedTempo = 120;
    // Catches NaN likewise, while -1, the automatic value, passes.
    if (!(_silenceNoteLimit <= 0.9f))
        _silenceNoteLimit = 0.02f;
}
