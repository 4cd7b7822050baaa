/*
 * Writes a note's pitch into two text fields, as the name of the nearest key and as a frequency in
 * hertz. setFields must come first, since it stores the fields and makes the formatters that the
 * other methods use. After that, showNote does the work for the pitch it is given, and
 * showDetectedPitch only works out another pitch for it.
 */
#include "Common/Application/Inspectors/SXNotePitchFields.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Formatters/SXNoteNameFormatter.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <cmath>

namespace {

float getFrequency(float cents) {
    // The frequency at 0 cents. 1200 cents double it, so 6900 cents give 8.1758 * 2^5.75, or 440
    // Hz.
    constexpr float frequencyOfFirstNote = 8.1757989f;
    return frequencyOfFirstNote * std::exp2(cents / 1200);
}

ZKRef<ZKNumberFormatter> newFrequencyFormatter() {
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(0);
    formatter->setMinValue(16);
    formatter->setUnit("Hz");
    return formatter;
}

} // namespace

void SXNotePitchFields::setFields(ZKTextField* noteField, ZKTextField* frequencyField, int32_t dragDivisor) {
    _noteField = noteField;
    _frequencyField = frequencyField;
    _noteFormatter = ZKNew<SXNoteNameFormatter>();
    _noteFormatter->setDragDivisor(dragDivisor);
    _noteField->setFormatter(_noteFormatter);
    // Kept here but not yet given to the field: showNote sets it for a note and takes it away for
    // the dashes.
    _frequencyFormatter = newFrequencyFormatter();
    _frequencyField->setDragAndEditEnabled(false);
    _frequencyField->setBordered(false);
}

void SXNotePitchFields::removeFrequencyField() {
    _frequencyField->removeFromSuperview();
    // From here on the null field tells the other methods to leave the frequency out.
    _frequencyField = nullptr;
}

void SXNotePitchFields::setEnabled(bool isEnabled) {
    _noteField->setIsEnabled(isEnabled);
    if (_frequencyField)
        _frequencyField->setIsEnabled(false); // it only tells
}

void SXNotePitchFields::setReadOnly() {
    setEnabled(false);
    // Taking the border away also makes colorTexts colour the name, as it skips bordered fields.
    _noteField->setBordered(false);
}

void SXNotePitchFields::showNote(SXMelodyNote* note, float pitch) {
    _noteFormatter->setRelative(!note);
    if (note) {
        ZTToneScale* toneScale = getToneScaleOfNote(note);
        // Only the name is rounded to a key; the frequency below comes from the exact pitch. At
        // 6930 cents it reads 448 Hz, whatever key is nearest.
        const int32_t key = toneScale->getNearestKeyNote(pitch);
        _noteFormatter->setToneScale(toneScale);
        _noteFormatter->setLastNote(key);
        _noteField->setIntValue(key);
    } else {
        _noteField->setIntValue(0);
    }
    colorTexts(note != nullptr);
    if (!_frequencyField)
        return;
    // The dashes are no number, so the formatter goes before they are set.
    _frequencyField->setFormatter(note ? _frequencyFormatter.get() : nullptr);
    if (note)
        _frequencyField->setFloatValue(getFrequency(pitch));
    else
        _frequencyField->setTitle("---"_zk);
}

void SXNotePitchFields::showDetectedPitch(SXMelodyNote* note) {
    // The correction is relative to the note's present pitch, so the sum is the detected one.
    // Without a note the 0 isn't shown as a pitch.
    showNote(note, note ? note->getPitchDetectCorrection() + note->getPitch() : 0);
}

// Though they are disabled, they say something.
void SXNotePitchFields::colorTexts(bool hasNote) {
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    const auto color = [&](ZKTextField* field, ZKColor* ink) {
        if (field && !field->isBordered())
            field->setForegroundColor(hasNote ? ink : appearance->getDarkGrayColor());
    };
    color(_noteField, appearance->getBlackColor());
    color(_frequencyField, appearance->getTextColor(ZKAppearance::Label, true, false));
}

ZTToneScale* SXNotePitchFields::getToneScaleOfNote(SXMelodyNote* note) {
    // A note may have no melody, and a melody no track; both end at the default scale.
    SXMelodyTrack* track = note->getMelody() ? note->getMelody()->getTrack() : nullptr;
    ZTToneScale* toneScale = track ? track->getToneScale() : nullptr;
    return toneScale ? toneScale : ZTToneScale::getDefaultToneScale();
}
