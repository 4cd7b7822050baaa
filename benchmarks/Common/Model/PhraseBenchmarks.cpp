/*
 * Measures how fast melodies come back from an archive. The first comparison counts the objects
 * that such a read creates, then builds an archive of PlainRecord objects to match and reads both.
 * The second sets one long melody against ten short ones with as many notes in total, so a cost
 * that grows faster than the number of notes shows up in the ratio.
 */
#include "benchmarks/Support/Comparison.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <memory>
#include <vector>

// Phrases from their archive, beside a plain graph of as many objects and bytes.

namespace {

class PlainRecord : public ZKObject {
    ZK_OBJECT(PlainRecord, ZKObject)
public:
    void encodeWithCoder(ZKCoder* coder) override {
        Inherited::encodeWithCoder(coder);
        // The count goes first, because initWithCoder has to size the vector before it can read
        // the values. Both methods must keep the same order, with the inherited part ahead of it.
        coder->encodeInt(static_cast<int32_t>(values.size()));
        for (const int32_t value : values)
            coder->encodeInt(value);
    }
    void initWithCoder(ZKCoder* coder) override {
        Inherited::initWithCoder(coder);
        values.resize(static_cast<size_t>(coder->decodeInt()));
        for (int32_t& value : values)
            value = coder->decodeInt();
    }

    std::vector<int32_t> values;
};

ZK_DESCRIBE(PlainRecord);

ZKData* archiveRecords(int32_t recordCount, size_t valueCount) {
    ZKRef<ZKList> records = ZKNew<ZKList>();
    for (int32_t number = 0; number < recordCount; ++number) {
        ZKRef<PlainRecord> record = ZKNew<PlainRecord>();
        record->values.assign(valueCount, number);
        records->addObject(record);
    }
    return ZKNew<ZKArchiver>()->getDataForRootObject(records);
}

/// Records of one size, so that the archive is as long as the other.
ZKData* archiveRecordsOfLength(int32_t recordCount, int32_t length) {
    // Two trial archives give the length without values and the bytes that one more value in every
    // record adds. If 100 records take 2,000 bytes empty and 5,200 with eight values, one value
    // each costs 400, and a target of 10,000 bytes leads to 20 values per record.
    const double empty = archiveRecords(recordCount, 0)->getLength();
    const double valueLength = (archiveRecords(recordCount, 8)->getLength() - empty) / 8;
    // A target shorter than the empty records would give a negative count, so it stops at 0. The
    // cast rounds down, which leaves the archive slightly short rather than too long.
    return archiveRecords(recordCount, static_cast<size_t>(std::max(0.0, (length - empty) / valueLength)));
}

// Adds up the living instances of all classes, so only the difference between two calls says
// something about the code between them.
int32_t countObjects() {
    int32_t count = 0;
    for (const ZKClassTable* table = ZKClassTable::getFirst(); table; table = table->getNext())
        count += table->getDescription()->getInstanceCount();
    return count;
}

ZKList* readList(ZKData* archive) { return ZKCast<ZKList>(ZKNew<ZKUnarchiver>()->getRootObjectForData(archive)); }

} // namespace

ZK_COMPARE("read 50 phrases of 100 notes from their archive", 1.5) {
    ZKPoolScope pool;
    std::vector<std::unique_ptr<SampleMelody>> samples;
    ZKRef<ZKList> melodies = ZKNew<ZKList>();
    for (int32_t number = 0; number < 50; ++number) {
        samples.push_back(std::make_unique<SampleMelody>(5, 20));
        melodies->addObject(samples.back()->melody);
    }
    ZKData* archive = ZKNew<ZKArchiver>()->getDataForRootObject(melodies);

    // The monitor is on just for the counted read, and the timed ones run without it.
    ZKObject::setAllocationMonitorEnabled(true);
    const int32_t countBefore = countObjects();
    ZKList* phrases = readList(archive);
    const int32_t objectCount = countObjects() - countBefore;
    ZKObject::setAllocationMonitorEnabled(false);
    if (!phrases || phrases->getCount() != 50)
        std::abort();
    ZKData* records = archiveRecordsOfLength(objectCount, archive->getLength());

    // The count is taken before the pool of the round goes, and no round leaves its objects to the
    // next.
    const auto read = [](ZKData* data) {
        ZKPoolScope roundPool;
        return readList(data)->getCount();
    };
    compare([&] { return read(archive); }, [&] { return read(records); });
}

ZK_COMPARE("read a phrase of 20,000 notes, beside ten of 2,000", 1.5) {
    ZKPoolScope pool;
    const auto archive = [](int32_t noteCount) -> ZKRef<ZKData> { // the melody takes its own pool with it
        constexpr int32_t notesInEachSegment = 20;
        const SampleMelody sample(noteCount / notesInEachSegment, notesInEachSegment);
        return ZKNew<ZKArchiver>()->getDataForRootObject(sample.melody);
    };
    const ZKRef<ZKData> longPhrase = archive(20000);
    const ZKRef<ZKData> shortPhrase = archive(2000);
    const auto read = [](ZKData* data) {
        ZKPoolScope roundPool;
        const ZKRef<SXMelody> melody = ZKCast<SXMelody>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
        // Does the pending table updates within the round, so that each read bears the cost of its
        // own.
        SXWaveSegment::flushPendingTableUpdates();
        releaseNotes(melody);
    };
    compare([&] { read(longPhrase); },
            [&] {
                for (int32_t count = 0; count < 10; ++count)
                    read(shortPhrase);
            });
}
