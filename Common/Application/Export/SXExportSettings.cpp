#include "Common/Application/Export/SXExportSettings.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/System/ZKNumberPreference.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

namespace {

void store(ZKNumber* number, ZKString* key) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(number, key);
}

template <class Test>
ZKNumber* findOrLast(ZKList* numbers, Test&& test) {
    for (ZKNumber* number : ZKEach<ZKNumber>(numbers))
        if (test(number))
            return number;
    return numbers->getLastObject<ZKNumber>();
}

} // namespace

void SXExportSettings::load() {
    _fileFormat = ZKGetIntPreference("SXExportFileFormat"_zk, 0);
    if (!ZKSoundFile::getFileFormatCodes()->containsObject(ZKNumber::createWithInt(_fileFormat)))
        _fileFormat = ZKSoundFileWAVE;
    ZKObject* sampleRate = ZKFindNumberPreference("SXExportSampleRate"_zk);
    _sampleRate = sampleRate ? ZKDoubleFromObject(sampleRate) : 0;
    _sampleFormat = ZKGetIntPreference("SXExportSampleFormat"_zk, 0);
    _layout = ZKGetIntPreference("SXExportSoundFileLayout"_zk, 0) == 1;
    _timeRange = ZKGetIntPreference("SXExportTimeRange"_zk, _timeRange);
    _writesAnalyses = ZKGetIntPreference("SXExportPanelIsWritingSXDs"_zk, 0) != 0;
    _spotsFiles = ZKGetIntPreference("SXExportPanelIsSpottingToProTools"_zk, 0) != 0;
    chooseWithinFormat();
}

// The best that the format has stands last.
void SXExportSettings::chooseWithinFormat() {
    if (ZKNumber* rate = findOrLast(getSampleRates(), [this](ZKNumber* number) {
            return std::trunc(number->getDoubleValue()) == std::trunc(_sampleRate);
        }))
        _sampleRate = rate->getDoubleValue();
    if (ZKNumber* format =
            findOrLast(getSampleFormats(), [this](ZKNumber* number) { return number->getIntValue() == _sampleFormat; }))
        _sampleFormat = format->getIntValue();
}

ZKList* SXExportSettings::getSampleRatesOf(int32_t fileFormat) {
    const double greatest = SXSonopticApplication::getApplication()->getMaximumSampleRate();
    ZKList* rates = ZKNew<ZKList>().autorelease();
    for (ZKNumber* rate : ZKEach<ZKNumber>(ZKSoundFile::getSampleRatesForFileFormat(fileFormat))) {
        if (rate->getDoubleValue() > greatest)
            break;
        rates->addObject(rate);
    }
    return rates;
}

ZKList* SXExportSettings::getSampleFormats() const {
    const int32_t mostBits = SXSonopticApplication::getApplication()->getMaximumBitsPerSample();
    ZKList* formats = ZKNew<ZKList>().autorelease();
    for (ZKNumber* format : ZKEach<ZKNumber>(ZKSoundFile::getSampleFormatsForFileFormat(_fileFormat)))
        if (ZKAudioGetBitsPerSample(format->getIntValue()) <= mostBits)
            formats->addObject(format);
    return formats;
}

void SXExportSettings::setFileFormat(int32_t fileFormat) {
    _fileFormat = fileFormat;
    store(ZKNumber::createWithInt(fileFormat), "SXExportFileFormat"_zk);
    chooseWithinFormat();
}

void SXExportSettings::setSampleRate(double sampleRate) {
    _sampleRate = sampleRate;
    store(ZKNumber::createWithDouble(sampleRate), "SXExportSampleRate"_zk);
}

void SXExportSettings::setSampleFormat(int32_t sampleFormat) {
    _sampleFormat = sampleFormat;
    store(ZKNumber::createWithInt(sampleFormat), "SXExportSampleFormat"_zk);
}

void SXExportSettings::setLayout(int32_t layout) {
    _layout = layout;
    store(ZKNumber::createWithInt(layout), "SXExportSoundFileLayout"_zk);
}

void SXExportSettings::setTimeRange(int32_t timeRange) {
    _timeRange = timeRange;
    store(ZKNumber::createWithInt(timeRange), "SXExportTimeRange"_zk);
}

void SXExportSettings::setWritesAnalyses(bool writes) {
    _writesAnalyses = writes;
    store(ZKNumber::createWithBool(writes), "SXExportPanelIsWritingSXDs"_zk);
}

void SXExportSettings::setSpotsFiles(bool spots) {
    _spotsFiles = spots;
    store(ZKNumber::createWithBool(spots), "SXExportPanelIsSpottingToProTools"_zk);
}
