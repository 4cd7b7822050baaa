#pragma once

#include "ZKFoundation/ZKFoundation.h"

class SampleSong;

/// Belongs to a song, and carries tags that other tracks carry too. Has fields and no accessors.
class SampleTrack : public ZKObject {
    ZK_OBJECT(SampleTrack, ZKObject)
public:
    static ZKRef<SampleTrack> newWithTitle(const char* title);
    void initObject() override;

    ZKRef<ZKString> _title;
    float _volume = 1;
    SampleSong* _song = nullptr;
    ZKRef<ZKList> _tags;
};

class SampleTag : public ZKObject {
    ZK_OBJECT(SampleTag, ZKObject)
public:
    void initObject() override;

    ZKRef<ZKList> _tracks;
};

class SampleSong : public ZKObject {
    ZK_OBJECT(SampleSong, ZKObject)
public:
    void initObject() override;

    void addTrack(SampleTrack* track) { addObjectToRelationshipWithKey(track, "tracks"_zk); }
    /// The titles of the tracks, in order, with a space between them.
    std::string getTrackTitles();

    ZKRef<ZKString> _title;
    ZKRef<ZKList> _tracks;
    ZKRef<SampleTrack> _leadTrack;
    SampleTrack* _soloTrack = nullptr;
};
