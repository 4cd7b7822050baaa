#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string>

/// What holds plug-ins: a library's file, or a class of our own.
class ZKAudioPlugInBinary : public ZKObject {
    ZK_OBJECT(ZKAudioPlugInBinary, ZKObject)
public:
    enum Kind : int32_t { VST, AudioUnit, DirectX, Internal, RTAS };

    static ZKAudioPlugInBinary* createWithKindIdentifierTitleAndVersion(int32_t kind, ZKString* identifier,
                                                                        ZKString* title, ZKString* version);

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    int32_t getKind() const { return _kind; }
    /// The path of the library, or the name of the class.
    ZKString* getIdentifier() const { return _identifier; }
    ZKString* getTitle() const { return _title; }
    /// Another one stands for another content.
    ZKString* getVersion() const { return _version; }

    /// Tries the library out in another process, where it can do no harm. False when it has failed; the descriptions
    /// are null when it did not come so far, and stay as they were when the user cancels. What needs no test passes.
    bool testPlugIn(ZKRef<ZKList>& descriptions, bool showsProgress, bool& isCancelled);
    /// What the last test has printed. Not stored.
    ZKString* getTestLog() const { return _testLog; }

private:
    bool isShellLibrary() const;
    ZKRef<ZKList> readDescriptions(const std::string& output, const std::string& errors);

    int32_t _kind = VST;
    ZKRef<ZKString> _identifier;
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _version;
    ZKRef<ZKString> _testLog;
};
