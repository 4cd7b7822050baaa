#include "Common/Model/Time/ZTToneScaleCatalogue.h"

#include "ZKFoundation/ZKFoundation.h"

#include <array>
#include <cmath>

ZK_DESCRIBE(ZTToneScaleCatalogue)
    .toMany<&ZTToneScaleCatalogue::_tunings>("_tunings", "ZTToneScale")
    .toMany<&ZTToneScaleCatalogue::_scaleTemplates>("_scaleTemplates", "ZTToneScale");

ZTToneScaleCatalogue* ZTToneScaleCatalogue::getSharedCatalogue() {
    static ZTToneScaleCatalogue* const catalogue = ZKNew<ZTToneScaleCatalogue>().detach();
    return catalogue;
}

void ZTToneScaleCatalogue::initObject() {
    Inherited::initObject();
    const ZTToneScale::Silence silence;
    buildTunings();
    buildScaleTemplates();
}

// -- The built-in tunings

namespace {

constexpr int32_t stepCount = 12;
using Steps = std::array<float, stepCount>;

float getCentsOfRatio(float ratio) {
    const auto logarithm = static_cast<float>(std::log(static_cast<double>(ratio)));
    return static_cast<float>(logarithm * 1731.234049);
}

/// Fifth upon fifth, brought back into the octave.
Steps makeChainOfFifths(float fifth) {
    Steps steps{};
    float ratio = 1;
    for (size_t count = 0, step = 0; count < steps.size(); ++count, step = (step + 7) % steps.size()) {
        steps[step] = getCentsOfRatio(ratio);
        ratio *= fifth;
        while (ratio > 2)
            ratio *= 0.5f;
    }
    return steps;
}

Steps makePureRatios() {
    constexpr Steps ratios = {1,          16.0f / 15, 9.0f / 8, 6.0f / 5, 5.0f / 4,  4.0f / 3,
                              45.0f / 32, 3.0f / 2,   8.0f / 5, 5.0f / 3, 16.0f / 9, 15.0f / 8};
    Steps steps{};
    for (size_t step = 0; step < steps.size(); ++step)
        steps[step] = getCentsOfRatio(ratios[step]);
    return steps;
}

ZKRef<ZTToneScale> makeTuning(const char* name, const Steps& steps, int32_t baseNote) {
    ZKRef<ZTToneScale> tuning = ZKNew<ZTToneScale>();
    tuning->setNotesPerOctave(stepCount);
    for (int32_t step = 0; step < stepCount; ++step)
        tuning->_setScaleNoteCentAtIndex(steps[static_cast<size_t>(step)], step);
    tuning->applyScaleBaseNote(baseNote);
    tuning->_setScaleName(ZKLocalizedString(name, "ToneScale"));
    tuning->_setShouldChangeKeyNotes(false);
    return tuning;
}

} // namespace

// A chain of fifths has one that is not in tune. From the sixth step on it lies where it is heard least.
void ZTToneScaleCatalogue::buildTunings() {
    constexpr float pureFifth = 3; // and an octave
    const auto meantoneFifth = static_cast<float>(std::pow(5, 0.25));
    constexpr Steps equalSteps = {0, 100, 200, 300, 400, 500, 600, 700, 800, 900, 1000, 1100};
    _tunings.add(makeTuning("Equal Temperament", equalSteps, 0));
    _tunings.add(makeTuning("Pythagorean", makeChainOfFifths(pureFifth), 6));
    _tunings.add(makeTuning("Meantone", makeChainOfFifths(meantoneFifth), 6));
    _tunings.add(makeTuning("Pure Ratios", makePureRatios(), 0));
}

// -- Tunings

bool ZTToneScaleCatalogue::hasTuningNamed(ZKString* name) const {
    for (ZTToneScale* tuning : _tunings)
        if (name && tuning->getScaleName() && tuning->getScaleName()->isEqual(name))
            return true;
    return false;
}

ZKString* ZTToneScaleCatalogue::makeUniqueTuningName(ZKString* name) const {
    const ZKRef<ZKString> wanted = name ? name : ZKString::getEmptyString();
    ZKString* candidate = ZKString::createWithString(wanted);
    for (int32_t number = 1; hasTuningNamed(candidate); ++number)
        candidate = ZKString::createWithFormat("%@_%d", wanted, number);
    return candidate;
}

ZTToneScale* ZTToneScaleCatalogue::addTuning(ZTToneScale* toneScale) {
    const bool isNameTaken = hasTuningNamed(toneScale->getScaleName());
    if (isNameTaken)
        for (ZTToneScale* tuning : _tunings)
            if (tuning->hasSameTuningAs(toneScale))
                return nullptr;
    ZTToneScale* tuning = toneScale->copy();
    if (isNameTaken)
        tuning->_setScaleName(makeUniqueTuningName(toneScale->getScaleName()));
    tuning->_setShouldChangeKeyNotes(false);
    _tunings.add(tuning);
    return tuning;
}

void ZTToneScaleCatalogue::applyTuning(ZTToneScale* tuning, ZTToneScale* toneScale, bool appliesAll) {
    const int32_t count = toneScale->getNotesPerOctave();
    if (!tuning || tuning->getNotesPerOctave() != count)
        return;
    for (int32_t step = 0; step < count; ++step)
        toneScale->_setScaleNoteCentAtIndex(tuning->getScaleNoteCentAtIndex(step), step);
    toneScale->applyScaleBaseNote(tuning->getScaleBaseNote());
    toneScale->_setScaleName(tuning->getScaleName() ? ZKString::createWithString(tuning->getScaleName()) : nullptr);
    if (!appliesAll && !tuning->shouldChangeKeyNotes())
        return;
    toneScale->setKeyFromScale(tuning->getKeyBaseNote());
    for (int32_t step = 0; step < count; ++step) {
        toneScale->_setScaleUsedNotesAtIndex(tuning->isScaleNoteUsedAtIndex(step), step);
        toneScale->_setKeyUsedNotesAtIndex(tuning->isKeyNoteUsedAtIndex(step), step);
    }
    toneScale->_setTuningOffset(tuning->getTuningOffset());
}

void ZTToneScaleCatalogue::setScaleStepCents(ZTToneScale* toneScale, int32_t step, float cents) {
    constexpr float octave = 1200;
    constexpr float leastDistance = 10;
    const int32_t last = toneScale->getNotesPerOctave() - 1;
    const float below =
        step == 0 ? toneScale->getScaleNoteCentAtIndex(last) - octave : toneScale->getScaleNoteCentAtIndex(step - 1);
    const float above =
        step == last ? toneScale->getScaleNoteCentAtIndex(0) + octave : toneScale->getScaleNoteCentAtIndex(step + 1);
    if (!(cents >= below + leastDistance && cents <= above - leastDistance))
        return;
    toneScale->_setScaleNoteCentAtIndex(cents, step);
    toneScale->applyScaleBaseNote(toneScale->getScaleBaseNote());
}

// -- Scales

void ZTToneScaleCatalogue::buildScaleTemplates() {
    struct Scale {
        const char* name;
        const char* steps;
    };
    constexpr Scale scales[] = {
        {"Major", "101011010101"},
        {"Minor (natural)", "101101011010"},
        {"Minor (harmonic)", "101101011001"},
        {"Minor (melodic)", "101101010101"},
        {"Ionian (Major)", "101011010101"},
        {"Dorian", "101101010110"},
        {"Phrygian", "110101011010"},
        {"Lydian", "101010110101"},
        {"Mixolydian", "101011010110"},
        {"Aeolian (nat. Minor)", "101101011010"},
        {"Locrian", "110101101010"},
        {"Major Pentatonic", "101010010100"},
        {"Minor Pentatonic", "100101010010"},
        {"Blues", "100101110010"},
        {"Bop", "101011010111"},
        {"Augmented", "100110011001"},
        {"Diminished", "101101101101"},
        {"Whole Tone", "101010101010"},
        {"Hungarian Major", "100110110110"},
        {"Hungarian Minor", "101100111001"},
        {"Neapolitan Major", "110101010101"},
        {"Neapolitan Minor", "110101011001"},
        {"Spanish", "110011011010"},
        {"Arabian", "101011101010"},
        {"Persian", "110011101001"},
        {"Hindu", "101011011010"},
        {"Oriental", "110011100110"},
        {"Japanese", "110001011000"},
    };
    for (const auto& [name, steps] : scales)
        _scaleTemplates.add(ZTToneScale::createWithNameAndScaleSteps(ZKLocalizedString(name, "ToneScale"),
                                                                     ZKString::createStaticWithConstCString(steps)));
}

void ZTToneScaleCatalogue::applyScaleTemplate(ZTToneScale* scaleTemplate, ZTToneScale* toneScale) {
    if (!scaleTemplate || scaleTemplate->getNotesPerOctave() != toneScale->getNotesPerOctave())
        return;
    for (int32_t step = 0; step < scaleTemplate->getNotesPerOctave(); ++step)
        toneScale->_setScaleUsedNotesAtIndex(scaleTemplate->isScaleNoteUsedAtIndex(step), step);
    toneScale->setKeyFromScale(toneScale->getKeyBaseNote());
}

ZTToneScale* ZTToneScaleCatalogue::findMatchingTemplate(ZTToneScale* toneScale) const {
    for (ZTToneScale* scaleTemplate : _scaleTemplates)
        if (scaleTemplate->hasSameScaleUsedNotes(toneScale))
            return scaleTemplate;
    return nullptr;
}

int32_t ZTToneScaleCatalogue::findTemplateIndex(ZTToneScale* toneScale, int32_t chosenIndex) const {
    const bool isChosen = chosenIndex >= 0 && chosenIndex < _scaleTemplates.getCount();
    if (isChosen && _scaleTemplates[chosenIndex]->hasSameScaleUsedNotes(toneScale))
        return chosenIndex;
    ZTToneScale* match = findMatchingTemplate(toneScale);
    return match ? _scaleTemplates.indexOf(match) : -1;
}
