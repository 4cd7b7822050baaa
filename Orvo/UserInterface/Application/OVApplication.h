#pragma once

#include "ZKUserInterface/Application/ZKApplication.h"

#include <memory>

class OVLaunch;

/// The instrument as a guest in a host: its name, its resources and its look, and how it speaks to the user. The host's
/// process goes on whatever goes wrong here.
class OVApplication : public ZKApplication {
    ZK_OBJECT(OVApplication, ZKApplication)
public:
    OVApplication();
    ~OVApplication() override;
    void launch() override;
    /// Everything that waits for the end of the process ends here.
    void shutDown();

    ZKString* getCreatorTypeString() override;
    ZKDictionary* getInfoDictionary() override;

    void reportFatalError(ZKString* message) override { showInternalError(message); }
    void reportRunLoopError(ZKException* exception) override;

private:
    void showInternalError(ZKString* details);
    void tellProgress(ZKDictionary* progress);
    void setUpLocale();
    static void registerEditActions();
    static void setUpControls();
    static void buildPreferencePanel();

    ZKRef<ZKDictionary> _infoDictionary;
    std::unique_ptr<OVLaunch> _launch;
};
