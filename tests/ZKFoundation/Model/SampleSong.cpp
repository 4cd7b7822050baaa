/*
 * Describes a small model of songs, tracks and tags to the runtime, so that tests can change it by
 * key. Inverse keys join a song with its tracks and a track with its tags. Each initObject makes
 * the lists its object needs before anything is added.
 */
#include "tests/ZKFoundation/Model/SampleSong.h"

ZK_DESCRIBE(SampleTrack)
    .field<&SampleTrack::_title>("_title")
    .field<&SampleTrack::_volume>("_volume")
    .toOne<&SampleTrack::_song>("_song", "SampleSong")
    .inverse("tracks")
    .toMany<&SampleTrack::_tags>("_tags", "SampleTag")
    .notOwned()
    .inverse("tracks");

ZK_DESCRIBE(SampleTag).toMany<&SampleTag::_tracks>("_tracks", "SampleTrack").notOwned().inverse("tags");

ZK_DESCRIBE(SampleSong)
    .field<&SampleSong::_title>("_title")
    .toMany<&SampleSong::_tracks>("_tracks", "SampleTrack")
    .inverse("song")
    .toOne<&SampleSong::_leadTrack>("_leadTrack", "SampleTrack")
    .toOne<&SampleSong::_soloTrack>("_soloTrack", "SampleTrack");

ZKRef<SampleTrack> SampleTrack::newWithTitle(const char* title) {
    ZKRef<SampleTrack> track = ZKNew<SampleTrack>();
    track->_title = ZKString::createWithCString(title);
    return track;
}

void SampleTrack::initObject() {
    Inherited::initObject();
    _tags = ZKNew<ZKList>();
}

void SampleTag::initObject() {
    Inherited::initObject();
    _tracks = ZKNew<ZKList>();
    // A track's own list retains its tags, so a retaining list here would close a cycle and
    // neither side would ever be freed.
    _tracks->setDoesNotRetainObjects();
}

void SampleSong::initObject() {
    Inherited::initObject();
    _tracks = ZKNew<ZKList>();
}

std::string SampleSong::getTrackTitles() {
    std::string titles;
    for (SampleTrack* track : ZKEach<SampleTrack>(_tracks)) {
        // The space goes before a title, not after it, so "a" and "b" give "a b".
        if (!titles.empty())
            titles += ' ';
        titles += track->_title->getCString();
    }
    return titles;
}
