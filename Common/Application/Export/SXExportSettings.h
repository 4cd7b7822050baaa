#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

/// How the user exports sound. What he chooses is kept at once, for the next song; what is proposed is for this one.
class SXExportSettings {
public:
    void load();

    void proposeFormat(int32_t fileFormat, int32_t sampleFormat, double sampleRate);
    void proposeMixdown(bool isMixdown) { _isMixdown = isMixdown; }
    void proposeTimeRange(int32_t timeRange) { _timeRange = timeRange; }
    /// Until the user chooses one for this song, which may grow from export to export.
    void keepProposingTimeRange() { _isTimeRangeProposed = true; }
    bool isTimeRangeProposed() const { return _isTimeRangeProposed; }

    /// A kind of ZKSoundFileFormat.
    void setFileFormat(int32_t fileFormat);
    int32_t getFileFormat() const { return _fileFormat; }
    void setSampleRate(double sampleRate);
    double getSampleRate() const { return _sampleRate; }
    void setSampleFormat(int32_t sampleFormat);
    int32_t getSampleFormat() const { return _sampleFormat; }
    /// All tracks into one file.
    void setMixdown(bool isMixdown);
    bool isMixdown() const { return _isMixdown; }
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
    bool _isMixdown = true;
    int32_t _layout = 0;
    int32_t _timeRange = 0;
    bool _isTimeRangeProposed = false;
    bool _writesAnalyses = false;
    bool _spotsFiles = false;
};
