#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/Platform/TestFolder.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace {

constexpr int32_t playerCount = 64;
constexpr int32_t bufferSize = 512;
constexpr int32_t ringCapacity = 32768;
constexpr int32_t sampleRate = 44100;
constexpr int32_t sampleCount = 60 * sampleRate;

ZKSoundFile* makeSoundFile(const std::string& path, const std::vector<float>& samples) {
    ZKFilePath* filePath = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
    ZKSoundFile* file =
        ZKSoundFile::soundFileForWriting(filePath, ZKSoundFileWAVE, ZKAudioMono, sampleRate, ZKAudioFloat32);
    std::vector<float> content = samples;
    float* buffers[] = {content.data()};
    file->appendSamples(buffers, sampleCount);
    file->close();
    return ZKSoundFile::soundFileWithPath(filePath);
}

// Each plays from another place on, and from the beginning when it has come to the end.
struct Player {
    ZKSoundFileClient* client = nullptr;
    ZKAudioSampleRing ring{ringCapacity};
    int32_t position = 0;

    void advance() { position = position + 2 * bufferSize <= sampleCount ? position + bufferSize : 0; }
};

std::vector<Player> makePlayers() {
    std::vector<Player> players(playerCount);
    for (size_t i = 0; i < players.size(); ++i)
        players[i].position = static_cast<int32_t>(i) * (sampleCount / playerCount);
    return players;
}

} // namespace

ZK_COMPARE("stream a buffer of 512 samples to 64 players", 2.0) {
    ZKPoolScope pool;
    const TestFolder folder;
    std::vector<float> samples(sampleCount);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<float>(i % 1000) / 1000;

    ZKSoundFile* file = makeSoundFile(folder / "file.wav", samples);
    const double secondsBefore = ZKSoundFile::getCachePrefetchDuration();
    const double secondsAfter = ZKSoundFile::getCacheBufferDuration();
    std::vector<Player> players = makePlayers();
    for (Player& player : players) {
        player.client = file->addClient();
        player.client->requestRange(player.position, ringCapacity, secondsBefore, secondsAfter);
    }
    std::vector<Player> copyingPlayers = makePlayers();

    int32_t framesSinceRefill = 0;
    compare(
        [&] {
            for (Player& player : players) {
                if (!player.client->fillSampleRing(&player.ring, 0, player.position, bufferSize, secondsBefore,
                                                   secondsAfter))
                    throw std::runtime_error("A player heard silence.");
                player.advance();
            }
            // As often as the timer does it.
            if ((framesSinceRefill += bufferSize) >= sampleRate / 5) {
                framesSinceRefill = 0;
                file->refillCache();
            }
        },
        [&] {
            for (Player& player : copyingPlayers) {
                const int32_t place = player.position & player.ring.mask;
                std::copy_n(&samples[static_cast<size_t>(player.position)], std::min(bufferSize, ringCapacity - place),
                            &player.ring.storage[static_cast<size_t>(place)]);
                player.advance();
            }
        });
    for (const Player& player : players)
        file->removeClient(player.client);
}
