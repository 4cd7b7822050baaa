#pragma once

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Collections/ZKStorage.h"

// Members that the classes of the mixer have in common, and how they come out of archives that may be damaged.

/// An empty row of floats: gains of outputs, or a track's sends.
inline ZKRef<ZKStorage> ZKAudioMakeGains() {
    ZKRef<ZKStorage> gains = ZKNew<ZKStorage>();
    gains->setEncoding(2);
    gains->setRefersToElements(false);
    gains->setElementSize(sizeof(float));
    return gains;
}

/// Where the archive has none, or something else, the member stays as it was.
template <class T>
void ZKAudioDecodeMember(ZKRef<T>& member, ZKCoder* coder) {
    if (T* object = ZKCast<T>(coder->decodeObject()))
        member = object;
}

/// An effect that is archived as what it is, or null. A mixer is none: it could be the one that the effect belongs to.
inline ZKAudioProcessor* ZKAudioDecodeEffect(ZKCoder* coder) {
    ZKObject* object = coder->decodeObject();
    return ZKCast<ZKAudioMixer>(object) ? nullptr : ZKCast<ZKAudioProcessor>(object);
}

// When all objects are there.

inline void ZKAudioCheckGains(ZKRef<ZKStorage>& gains) {
    if (gains->getElementSize() != sizeof(float))
        gains = ZKAudioMakeGains();
}

/// Keeps each object once.
template <class T>
void ZKAudioRemoveRepetitions(ZKListOf<T>& list) {
    const ZKRef<ZKList> objects = ZKNew<ZKList>();
    objects->addObjectsIfAbsentFromList(list);
    list->setList(objects);
}
