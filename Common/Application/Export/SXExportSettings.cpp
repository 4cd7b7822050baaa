/*
 * Keeps the choices for an export and sees to it that sample rate and sample format are among
 * those that the file format and the application allow. load fills the object from the preferences
 * and then fits both values to the format; a change of the format fits them again. The functions
 * that set a value write it to its preference or, for the mixdown, to a variable of the process,
 * whereas a proposal stays in this object until the next load.
 */
#include "Common/Application/Export/SXExportSettings.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/System/ZKSetting.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

namespace {

namespace Settings {
constexpr ZKSetting<int32_t> fileFormat{"SXExportFileFormat"};
constexpr ZKSetting<double> sampleRate{"SXExportSampleRate"};
constexpr ZKSetting<int32_t> sampleFormat{"SXExportSampleFormat"};
constexpr ZKSetting<int32_t> layout{"SXExportSoundFileLayout"};
constexpr ZKSetting<int32_t> timeRange{"SXExportTimeRange"};
constexpr ZKSetting<bool> writesAnalyses{"SXExportPanelIsWritingSXDs"};
constexpr ZKSetting<bool> spotsFiles{"SXExportPanelIsSpottingToProTools"};
} // namespace Settings

bool prefersMixdown = true; ///< chosen since the application runs

// Gives the first number that passes the test, otherwise the last of the list. Callers check for
// null, and then leave their value as it is.
template <class Test>
ZKNumber* findOrLast(ZKList* numbers, Test&& test) {
    for (ZKNumber* number : ZKEach<ZKNumber>(numbers))
        if (test(number))
            return number;
    return numbers->getLastObject<ZKNumber>();
}

} // namespace

void SXExportSettings::load() {
    _fileFormat = Settings::fileFormat.get();
    // A stored format that is not on offer becomes WAVE. This must precede chooseWithinFormat,
    // whose lists depend on the format.
    if (!ZKSoundFile::getFileFormatCodes()->containsObject(ZKNumber::createWithInt(_fileFormat)))
        _fileFormat = ZKSoundFileWAVE;
    _sampleRate = Settings::sampleRate.get();
    _sampleFormat = Settings::sampleFormat.get();
    // Whatever is stored other than 1 becomes 0, so the value fits the two items of the layout
    // pop-up.
    _layout = Settings::layout.get() == 1;
    _isMixdown = prefersMixdown;
    _timeRange = Settings::timeRange.get();
    _isTimeRangeProposed = false;
    _writesAnalyses = Settings::writesAnalyses.get();
    _spotsFiles = Settings::spotsFiles.get();
    chooseWithinFormat();
}

// The best that the format has stands last.
void SXExportSettings::chooseWithinFormat() {
    // Whole hertz are compared, so 44100.4 finds 44100 and takes over its exact value. If 96000
    // meets a format that ends at 48000, it becomes 48000.
    if (ZKNumber* rate = findOrLast(getSampleRates(), [this](ZKNumber* number) {
            return std::trunc(number->getDoubleValue()) == std::trunc(_sampleRate);
        }))
        _sampleRate = rate->getDoubleValue();
    if (ZKNumber* format =
            findOrLast(getSampleFormats(), [this](ZKNumber* number) { return number->getIntValue() == _sampleFormat; }))
        _sampleFormat = format->getIntValue();
}

void SXExportSettings::proposeFormat(int32_t fileFormat, int32_t sampleFormat, double sampleRate) {
    _fileFormat = fileFormat;
    _sampleFormat = sampleFormat;
    _sampleRate = sampleRate;
    chooseWithinFormat();
}

ZKList* SXExportSettings::getSampleRatesOf(int32_t fileFormat) {
    const double greatest = SXSonopticApplication::getApplication()->getMaximumSampleRate();
    ZKList* rates = ZKNew<ZKList>().autorelease();
    for (ZKNumber* rate : ZKEach<ZKNumber>(ZKSoundFile::getSampleRatesForFileFormat(fileFormat))) {
        // Relies on ascending rates: the first above the maximum ends the list, while one equal to
        // it is still taken.
        if (rate->getDoubleValue() > greatest)
            break;
        rates->addObject(rate);
    }
    return rates;
}

ZKList* SXExportSettings::getSampleFormats() const {
    const int32_t mostBits = SXSonopticApplication::getApplication()->getMaximumBitsPerSample();
    ZKList* formats = ZKNew<ZKList>().autorelease();
    // Here no order by bits is assumed, so the loop goes on after a format that has too many.
    for (ZKNumber* format : ZKEach<ZKNumber>(ZKSoundFile::getSampleFormatsForFileFormat(_fileFormat)))
        if (ZKAudioGetBitsPerSample(format->getIntValue()) <= mostBits)
            formats->addObject(format);
    return formats;
}

void SXExportSettings::setFileFormat(int32_t fileFormat) {
    _fileFormat = fileFormat;
    Settings::fileFormat.set(fileFormat);
    // May change rate and sample format in this object, but does not store them; the preferences
    // keep what the user chose himself.
    chooseWithinFormat();
}

void SXExportSettings::setSampleRate(double sampleRate) {
    _sampleRate = sampleRate;
    Settings::sampleRate.set(sampleRate);
}

void SXExportSettings::setSampleFormat(int32_t sampleFormat) {
    _sampleFormat = sampleFormat;
    Settings::sampleFormat.set(sampleFormat);
}

// The second assignment lets the next load in this run of the application start with the same
// choice.
void SXExportSettings::setMixdown(bool isMixdown) { _isMixdown = prefersMixdown = isMixdown; }

void SXExportSettings::setLayout(int32_t layout) {
    _layout = layout;
    Settings::layout.set(layout);
}

void SXExportSettings::setTimeRange(int32_t timeRange) {
    _timeRange = timeRange;
    _isTimeRangeProposed = false;
    Settings::timeRange.set(timeRange);
}

void SXExportSettings::setWritesAnalyses(bool writes) {
    _writesAnalyses = writes;
    Settings::writesAnalyses.set(writes);
}

void SXExportSettings::setSpotsFiles(bool spots) {
    _spotsFiles = spots;
    Settings::spotsFiles.set(spots);
}
