#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"

#include "Common/Model/Playing/SXPlaySegment.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

#include <span>

ZK_DESCRIBE(SXPlayAlgorithmParams);

namespace {

using Params = SXPlayAlgorithmParams;

constexpr int32_t Params::*integerFields[] = {
    &Params::_playbackMode, &Params::_timeMode,       &Params::_plainVariation, &Params::_algorithmVariation,
    &Params::_setByUser,    &Params::_periodMultiple, &Params::_processingFlag, &Params::_fourierSize,
};
constexpr float Params::*floatFields[] = {
    &Params::_formantCorrection,  &Params::_stretchPositionRatio, &Params::_stretchScalePow,
    &Params::_overallDecayFactor, &Params::_releaseRampTime,      &Params::_attackValue,
    &Params::_formantResolution,
};

struct Algorithm {
    int32_t playbackMode;
    int32_t timeMode;
    int32_t plainVariation;
    int32_t algorithmVariation;
    float formantCorrection;
};

ZKRef<Params> makeParams(const Algorithm& algorithm) {
    ZKRef<Params> params = ZKNew<Params>();
    params->_playbackMode = algorithm.playbackMode;
    params->_timeMode = algorithm.timeMode;
    params->_plainVariation = algorithm.plainVariation;
    params->_algorithmVariation = algorithm.algorithmVariation;
    params->_formantCorrection = algorithm.formantCorrection;
    params->_periodMultiple = 1;
    params->_stretchPositionRatio = 0.5f;
    params->_stretchScalePow = 0;
    params->_overallDecayFactor = 0;
    params->_releaseRampTime = 0;
    params->_processingFlag = 2;
    params->_fourierSize = 2048;
    params->_attackValue = 1;
    params->_formantResolution = 0.5f;
    return params;
}

} // namespace

// -- New sets

SXPlayAlgorithmParams* SXPlayAlgorithmParams::createPlain() {
    ZKRef<SXPlayAlgorithmParams> params = makeParams({1, 1, 1, 1, 0});
    params->_releaseRampTime = 0.1f;
    return params.autorelease();
}

SXPlayAlgorithmParams* SXPlayAlgorithmParams::create() {
    ZKRef<SXPlayAlgorithmParams> params = makeParams({2, 2, 1, 1, 1});
    params->_releaseRampTime = 0.1f;
    params->_fourierSize = 4096;
    params->_attackValue = 0.5f;
    return params.autorelease();
}

SXPlayAlgorithmParams* SXPlayAlgorithmParams::createPercussive() {
    ZKRef<SXPlayAlgorithmParams> params = makeParams({2, 1, 1, 1, 1});
    params->_releaseRampTime = 0.1f;
    return params.autorelease();
}

SXPlayAlgorithmParams* SXPlayAlgorithmParams::createWithAlgorithmIndex(int32_t index) {
    switch (index) {
    case 0: return makeParams({1, 2, 2, 1, 0}).autorelease();
    case 1: return makeParams({2, 1, 1, 1, 0}).autorelease();
    case 2: return makeParams({2, 2, 2, 2, 0}).autorelease();
    case 3:
    case 4:
    case 13: return makeParams({2, 2, 2, 2, 1}).autorelease();
    default: return makeParams({2, 2, 2, 1, 1}).autorelease();
    }
}

SXPlayAlgorithmParams* SXPlayAlgorithmParams::copy() { return copyFilledFrom(this); }

SXPlayAlgorithmParams* SXPlayAlgorithmParams::copyFilledFrom(const SXPlayAlgorithmParams* other) {
    ZKRef<SXPlayAlgorithmParams> result = ZKNew<SXPlayAlgorithmParams>();
    const auto copyFields = [&](const auto& fields) {
        for (auto field : fields)
            result.get()->*field = isUnset(this->*field) ? other->*field : this->*field;
    };
    copyFields(integerFields);
    copyFields(floatFields);
    return result.autorelease();
}

void SXPlayAlgorithmParams::leaveOutWhatDiffersFrom(const SXPlayAlgorithmParams* other) {
    const auto compareFields = [&](const auto& fields, auto unsetValue) {
        for (auto field : fields)
            if (this->*field != other->*field)
                this->*field = unsetValue;
    };
    compareFields(integerFields, 0);
    compareFields(floatFields, unsetFloat);
}

// -- Play modes

int32_t SXPlayAlgorithmParams::getPlayMode() const {
    if (_playbackMode == 1)
        return _plainVariation == 2 ? SXPlaySegment::TimeMap : SXPlaySegment::SourceSpeed;
    if (_playbackMode != 2)
        return SXPlaySegment::SourceSpeed;
    if (_timeMode == 1)
        return SXPlaySegment::PhaseVocoder;
    const bool isMelodic = _timeMode == 2;
    if (_algorithmVariation < (isMelodic ? 1 : 3) || _algorithmVariation > 7)
        return SXPlaySegment::SourceSpeed;
    return SXPlaySegment::PeriodSmooth + _algorithmVariation - 1;
}

// -- Archives

void SXPlayAlgorithmParams::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("SXPlayAlgorithmParams"_zk, 7);
    coder->encodeInt(_playbackMode);
    coder->encodeInt(_timeMode);
    coder->encodeFloat(_formantCorrection);
    coder->encodeInt(_algorithmVariation);
    coder->encodeInt(_setByUser);
    coder->encodeInt(_plainVariation);
    coder->encodeInt(_periodMultiple);
    coder->encodeFloat(_stretchPositionRatio);
    coder->encodeFloat(_stretchScalePow);
    coder->encodeFloat(_overallDecayFactor);
    coder->encodeFloat(_releaseRampTime);
    coder->encodeInt(_processingFlag);
    coder->encodeInt(_fourierSize);
    coder->encodeFloat(_attackValue);
    coder->encodeFloat(_formantResolution);
}

void SXPlayAlgorithmParams::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXPlayAlgorithmParams"_zk);
    _playbackMode = coder->decodeInt();
    _timeMode = coder->decodeInt();
    if (version >= 1)
        _formantCorrection = coder->decodeFloat();
    else
        _formantCorrection = coder->decodeInt() == 1 ? 0.0f : 1.0f;
    _algorithmVariation = coder->decodeInt();
    _setByUser = coder->decodeInt();
    if (version < 6)
        coder->decodeFloat();
    _plainVariation = version >= 1 ? coder->decodeInt() : _timeMode;
    _periodMultiple = version >= 2 ? coder->decodeInt() : 1;

    const bool hasStretch = version >= 3;
    _stretchPositionRatio = hasStretch ? coder->decodeFloat() : 0.5f;
    _stretchScalePow = hasStretch ? coder->decodeFloat() : 0.0f;
    _overallDecayFactor = hasStretch ? coder->decodeFloat() : 0.0f;
    _releaseRampTime = hasStretch ? coder->decodeFloat() : 0.0f;
    _processingFlag = hasStretch ? coder->decodeInt() : 2;

    const bool hasVocoder = version >= 5;
    _fourierSize = hasVocoder ? coder->decodeInt() : 2048;
    _attackValue = hasVocoder ? coder->decodeFloat() : 1.0f;
    _formantResolution = version >= 7 ? coder->decodeFloat() : 0.5f;
}
