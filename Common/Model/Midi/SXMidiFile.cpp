/*
 * Leads an SXMidiWriteState through a list of tracks, with a begin, the events and an end for
 * each, and asks it for the result at the end. Writing to a path and writing to memory differ only
 * in how the ZKFile is set up.
 */
#include "Common/Model/Midi/SXMidiFile.h"

#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Midi/SXMidiWriteState.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Values/ZKData.h"

ZK_DESCRIBE(SXMidiFile);

bool SXMidiFile::writeTracksToPath(ZKList* tracks, ZKFilePath* path) {
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    file->initForReplacing(path);
    // After a failed write close is skipped, and the old file stays.
    return writeTracks(file, tracks) && file->close();
}

bool SXMidiFile::writeTracks(ZKFile* file, ZKList* tracks) {
    // A file has one track at least.
    const int32_t trackCount = tracks ? tracks->getCount() : 0;
    SXMidiWriteState state(file, std::max(trackCount, 1));
    // An empty or null list still makes one pass, which writes a track with nothing but its end,
    // to match the count given to the state.
    for (int32_t index = 0; index < std::max(trackCount, 1); ++index) {
        state.beginTrack();
        if (index < trackCount) {
            for (SXMidiEvent* event : ZKEach<SXMidiEvent>(tracks->getObjectAtIndex<ZKList>(index)))
                state.writeEvent(event);
        }
        state.endTrack();
    }
    return state.finish();
}

ZKData* SXMidiFile::createDataWithTracks(ZKList* tracks) {
    if (!tracks)
        return nullptr;
    ZKRef<ZKData> data = ZKNew<ZKData>();
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    file->setData(data);
    const bool isWritten = writeTracks(file, tracks);
    // close stands first so that it also runs when writing has failed.
    return file->close() && isWritten ? data.autorelease() : nullptr;
}
