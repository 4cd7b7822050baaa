#pragma once

#include "Common/Application/Surfaces/SXRemoteMixerMackie.h"

/// A Logic Control: a Mackie Control that lets a program in only when that knows the right answer.
class SXRemoteMixerLogic : public SXRemoteMixerMackie {
    ZK_OBJECT(SXRemoteMixerLogic, SXRemoteMixerMackie)
public:
    ZKString* getConfigurationControllerClassName() override;

protected:
    void setDefaults() override;
    void sendConnectionQuery() override;
    void handleSystemExclusive(std::span<const uint8_t> message) override;

private:
    void answerHostConnectionQuery(std::span<const uint8_t> query);
};
