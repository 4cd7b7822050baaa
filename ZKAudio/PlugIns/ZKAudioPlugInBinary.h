#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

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

private:
    int32_t _kind = VST;
    ZKRef<ZKString> _identifier;
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _version;
};
