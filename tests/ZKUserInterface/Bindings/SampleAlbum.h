#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

/// Has a title and a level of at most 10, and can be played.
class SamplePiece : public ZKObject {
    ZK_OBJECT(SamplePiece, ZKObject)
public:
    static ZKRef<SamplePiece> newWithTitle(const std::string& title, int32_t level = 0);

    bool validateValueForKey(ZKObject* value, ZKString* key, ZKDictionary** errorInfo) override;
    ZKObject* getGlobalID() override { return _title; }
    void play() { ++playCount; }

    ZKRef<ZKString> _title;
    int32_t _level = 0;
    float _length = 0;
    bool _isLoud = false;
    int playCount = 0;
};

class SampleAlbum : public ZKObject {
    ZK_OBJECT(SampleAlbum, ZKObject)
public:
    static ZKRef<SampleAlbum> newWithTitles(std::initializer_list<const char*> titles);
    SamplePiece* getPiece(int32_t index) const { return _pieces[index]; }

    ZKListOf<SamplePiece> _pieces;
    ZKRef<SamplePiece> _openingPiece;
};

/// Counts how often it is told that its subject has changed.
class SampleAssociation : public ZKAssociation {
    ZK_OBJECT(SampleAssociation, ZKAssociation)
public:
    ZKList* getAspects() override { return ZKList::createWithObjects("value"_zk, "enabled"_zk, "action"_zk); }
    bool isAffectedByKeyPath(ZKString* keyPath) override {
        return hasBindingForKeyPath(keyPath) || hasComplexBinding();
    }
    void subjectChanged() override { ++changeCount; }
    int takeChanges() { return std::exchange(changeCount, 0); }

    int changeCount = 0;
};

/// The titles of pieces, with a space between them.
std::string titlesOf(ZKList* pieces);
