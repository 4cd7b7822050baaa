#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

/// How the user exports sound. Kept in the preferences, each choice at once.
class SXExportSettings {
public:
    void load();

    // For this export only: it is not the user who has chosen them.
    void proposeFormat(int32_t fileFormat, int32_t sampleFormat, double sampleRate);
    void proposeTimeRange(int32_t timeRange) { _timeRange = timeRange; }

    /// A kind of ZKSoundFileFormat.
    void setFileFormat(int32_t fileFormat);
    int32_t getFileFormat() const { return _fileFormat; }
    void setSampleRate(double sampleRate);
    double getSampleRate() const { return _sampleRate; }
    void setSampleFormat(int32_t sampleFormat);
    int32_t getSampleFormat() const { return _sampleFormat; }
    /// 1 writes one file a channel.
    void setLayout(int32_t layout);
    int32_t getLayout() const { return _layout; }
    void setTimeRange(int32_t timeRange);
    int32_t getTimeRange() const { return _timeRange; }
    void setWritesAnalyses(bool writes);
    bool writesAnalyses() const { return _writesAnalyses; }
    /// Whether an editor of sound gets the files.
    void setSpotsFiles(bool spots);
    bool spotsFiles() const { return _spotsFiles; }

    // What the file format can hold, and the application: numbers, in the order in which they are offered.
    ZKList* getSampleRates() const { return getSampleRatesOf(_fileFormat); }
    ZKList* getSampleFormats() const;
    static ZKList* getSampleRatesOf(int32_t fileFormat);

private:
    void chooseWithinFormat();

    int32_t _fileFormat = 0;
    double _sampleRate = 0;
    int32_t _sampleFormat = 0;
    int32_t _layout = 0;
    int32_t _timeRange = 0;
    bool _writesAnalyses = false;
    bool _spotsFiles = false;
};
