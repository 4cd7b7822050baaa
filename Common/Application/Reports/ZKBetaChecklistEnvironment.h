#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// What a tester works with: the program under test, its host, the computer and what is built into it. There is one
/// record, which the preferences keep; reports and checklists take its text.
class ZKBetaChecklistEnvironment : public ZKObject {
    ZK_OBJECT(ZKBetaChecklistEnvironment, ZKObject)
public:
    static ZKBetaChecklistEnvironment* getSharedEnvironment();
    /// Keeps a record in the preferences, at once.
    static void storeEnvironment(ZKObject* environment);

    /// One line for each thing that is known.
    ZKString* getEnvironmentDescription();
    /// Asks the computer for what nobody has entered.
    void fillInMachine();

private:
    ZKRef<ZKString> _tester;
    ZKRef<ZKString> _product;
    ZKRef<ZKString> _host;
    ZKRef<ZKString> _computer;
    ZKRef<ZKString> _operatingSystem;
    ZKRef<ZKString> _cpu;
    ZKRef<ZKString> _ram;
    ZKRef<ZKString> _audioHardware;
    ZKRef<ZKString> _audioHardwareDriver;
    ZKRef<ZKString> _videoCard;
    ZKRef<ZKString> _hardDiskInterface;
};
