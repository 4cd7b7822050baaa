#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <boost/archive/binary_iarchive.hpp>
#include <boost/archive/binary_oarchive.hpp>
#include <boost/serialization/vector.hpp>
#include <sstream>
#include <vector>

// A melody of small notes, each pointing at the one before it.

namespace {

constexpr int noteCount = 100'000;

class BenchmarkNote : public ZKObject {
    ZK_OBJECT(BenchmarkNote, ZKObject)
public:
    void encodeWithCoder(ZKCoder* coder) override {
        coder->setVersionForClassname("BenchmarkNote"_zk, 1);
        Inherited::encodeWithCoder(coder);
        coder->encodeInt(pitch);
        coder->encodeFloat(length);
        coder->encodeObject(previous);
    }
    void initWithCoder(ZKCoder* coder) override {
        const bool hasLength = coder->getVersionForClassname("BenchmarkNote"_zk) > 0;
        Inherited::initWithCoder(coder);
        pitch = coder->decodeInt();
        if (hasLength)
            length = coder->decodeFloat();
        previous = coder->decodeObjectOfKind<BenchmarkNote>();
    }

    int32_t pitch = 0;
    float length = 0;
    BenchmarkNote* previous = nullptr;
};

ZK_DESCRIBE(BenchmarkNote);

ZKRef<ZKList> createMelody() {
    ZKRef<ZKList> melody = ZKNew<ZKList>();
    BenchmarkNote* previous = nullptr;
    for (int number = 0; number < noteCount; ++number) {
        ZKRef<BenchmarkNote> note = ZKNew<BenchmarkNote>();
        note->pitch = number % 128;
        note->length = 0.5f;
        note->previous = previous;
        melody->addObject(note);
        previous = note;
    }
    return melody;
}

struct PeerNote {
    template <class Archive>
    void serialize(Archive& archive, unsigned) {
        archive& pitch& length& previous;
    }

    int32_t pitch = 0;
    float length = 0;
    PeerNote* previous = nullptr;
};

using PeerMelody = std::vector<PeerNote*>;

void deleteNotes(PeerMelody& melody) {
    for (PeerNote* note : melody)
        delete note;
    melody.clear();
}

PeerMelody createPeerMelody() {
    PeerMelody melody;
    for (int number = 0; number < noteCount; ++number)
        melody.push_back(new PeerNote{number % 128, 0.5f, melody.empty() ? nullptr : melody.back()});
    return melody;
}

std::string writePeerMelody(const PeerMelody& melody) {
    std::ostringstream stream;
    boost::archive::binary_oarchive archive(stream);
    archive << melody;
    return std::move(stream).str();
}

} // namespace

ZK_COMPARE("write a graph of 100,000 linked objects", 2) {
    ZKPoolScope pool;
    ZKRef<ZKList> melody = createMelody();
    PeerMelody peerMelody = createPeerMelody();
    compare(
        [&] {
            ZKPoolScope roundPool;
            return ZKNew<ZKArchiver>()->getDataForRootObject(melody)->getLength();
        },
        [&] { return writePeerMelody(peerMelody).size(); });
    deleteNotes(peerMelody);
}

ZK_COMPARE("read a graph of 100,000 linked objects", 2) {
    ZKPoolScope pool;
    ZKData* archive = ZKNew<ZKArchiver>()->getDataForRootObject(createMelody());
    PeerMelody peerMelody = createPeerMelody();
    const std::string peerArchive = writePeerMelody(peerMelody);
    deleteNotes(peerMelody);
    compare(
        [&] {
            ZKPoolScope roundPool;
            return ZKCast<ZKList>(ZKNew<ZKUnarchiver>()->getRootObjectForData(archive))->getCount();
        },
        [&] {
            std::istringstream stream(peerArchive);
            boost::archive::binary_iarchive(stream) >> peerMelody;
            const size_t count = peerMelody.size();
            deleteNotes(peerMelody);
            return count;
        });
}
