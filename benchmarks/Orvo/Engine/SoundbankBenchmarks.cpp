/*
 * Times how long it takes to open a soundbank and give one of its phrases to a key, against
 * opening the same archive and reading that phrase's two files. The bank holds one melody under
 * 500 paths, so each phrase costs the same to read. Both jobs step the shared counter on, so a run
 * asks for another path than the run before it.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/Orvo/Engine/SampleInstrument.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <stdexcept>

namespace {

constexpr int32_t phraseCount = 500;

ZKString* getPlace(int32_t phrase) {
    // Twenty phrases share a folder: phrase 45 lies at "/Folder 2/Phrase 45.wav", and the last
    // one, 499, in folder 24.
    return ZKString::createWithFormat("/Folder %i/Phrase %i.wav", phrase / 20, phrase);
}

/// The same phrase again and again, with its analysis.
ZKFilePath* writeSoundbank(const TestFolder& folder) {
    const SampleRecordings recordings;
    ZKFilePath* melody = recordings.write("melody.wav", {45, 48, 50, 45, 52, 47, 50, 43});
    // Comes before the analysis file is read below, which must exist by then.
    SXSourceWavePool::getSharedPool()->ensureDetected(nullptr, melody);
    ZKData* sound = ZKData::createWithContentsOfFile(melody);
    ZKData* analysis = ZKData::createWithContentsOfFile(SXSourceWavePool::getSharedPool()->getSXDFilePath(melody));

    const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(pathOf(folder / "draft"));
    archive->createFileData("/Info.plist"_zk, dataOf(R"({ identifier = "org.bank"; })"));
    for (int32_t phrase = 0; phrase < phraseCount; ++phrase) {
        archive->createFileData(getPlace(phrase), sound);
        // The analysis lies beside its sound, with ".sxd" added to the whole name, as in "Phrase
        // 45.wav.sxd".
        archive->createFileData(ZKString::createWithFormat("%@.sxd", getPlace(phrase)), analysis);
    }
    ZKFilePath* path = pathOf(folder / "Bank.vaspen");
    archive->writeCompactCopyToFilePath(path);
    return path;
}

} // namespace

ZK_COMPARE("open a soundbank of 500 phrases until one can sound, and read its directory and that phrase", 2) {
    const ZKPoolScope pool;
    const TestFolder folder;
    ZKFilePath* path = writeSoundbank(folder);
    SampleInstrument instrument;
    int32_t phrase = 0;
    const auto open = [&] {
        // A pool for each run releases its temporary objects within the measured time and keeps
        // them from piling up over many runs.
        const ZKPoolScope jobPool;
        OVSoundbank* soundbank = OVSoundbank::createSoundbankWithPath(path);
        ZKFileArchive* archive = soundbank->openFileArchive();
        SXSourceWavePool::getSharedPool()->resetArchiveEntry(archive, soundbank->getIdentifier());
        // Wraps from 499 to 0, so the counter stays a valid phrase number however many runs there
        // are.
        phrase = (phrase + 1) % phraseCount;
        instrument.getProgram()->setPhraseForKey(
            OVNewPhraseWithFilePath(archive->getFilePathForPosixPath(getPlace(phrase))), 60);
        instrument->updateWhileIdle();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    };
    // One run outside the timing shows that the job really leads to a phrase that sounds.
    open();
    instrument.noteOn(60);
    if (std::ranges::max(instrument.playLeft(512)) == 0)
        throw std::runtime_error("The phrase is silent.");
    instrument.noteOff(60);
    instrument.play(512);

    compare(open, [&] {
        const ZKPoolScope jobPool;
        ZKFileArchive* archive = ZKFileArchive::createWithFilePath(path);
        phrase = (phrase + 1) % phraseCount;
        ZKData* sound = ZKData::createWithContentsOfFile(archive->getFilePathForPosixPath(getPlace(phrase)));
        ZKData* analysis = ZKData::createWithContentsOfFile(
            archive->getFilePathForPosixPath(ZKString::createWithFormat("%@.sxd", getPlace(phrase))));
        // The returned sum counts as used, which keeps the reading from being optimized away.
        return sound->getLength() + analysis->getLength();
    });
}
