/*
 * Feeds damaged analysis files to the program and requires that each is either refused or can be
 * used to the end. The fixture writes a short sound with its analysis once, and use() then
 * replaces the analysis file, opens the sound and runs the work that depends on the notes. One
 * test puts extreme values into the notes, the other changes or cuts the bytes of whole files.
 * Each run takes its wave out of the shared pool again, so that the next one reads its own file.
 */
#include "Common/Model/CommonModel.h"
#include "Common/Model/Curves/ZTBezierSegment.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "SampleAnalysis.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>
#include <limits>
#include <random>

// Analysis files come from anywhere. Whatever is in them, they are refused or can be worked with.

namespace {

class SXAnalysisFileDamage : public testing::Test {
protected:
    void SetUp() override {
        ZKLogOff();
        emptySharedPool();
        // Nobody is there to answer a question about a damaged file.
        SXSourceWavePool::getSharedPool()->setInteractive(false);
        analysis->setDuration(0.05);
        // The middle note is a silence, so that notes with and without a pitch go through the same
        // steps.
        analysis->notes = {{0, 0.02}, {0.02, 0.03, 6000, SXMelodyNote::Silence}, {0.03, 0.05}};
        analysis->write(folder, "Take.wav");
    }

    void TearDown() override { ZKLogOn(); }

    /// Opens the file and does all that is done with an analysis. False when it was refused.
    bool use(const std::string& bytes) {
        // Objects made during one run go at its end instead of piling up over hundreds of runs.
        const ZKPoolScope pool;
        folder.write("Take.wav.sxd", bytes);
        SXSourceWave* wave = openSampleWave(folder / "Take.wav");
        if (!wave) {
            // A refused wave must not be left behind in the pool.
            EXPECT_EQ(SXSourceWavePool::getSharedPool()->getSourceWaves()->getCount(), 0);
            return false;
        }
        double timeOffset = 0;
        wave->createMidiTracks(&timeOffset);
        wave->createPeriodMarksData();
        // The last grid is 0, the edge case for code that divides by the grid.
        for (const int32_t grid : {1536, 1024, 0})
            wave->findScoreNotePositionsForNotes(wave->getNotes(), nullptr, nullptr, grid, true);
        const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
        segment->initFromDetectedSourceWave(wave);
        // Writing replaces the damaged file with one made from what was read.
        EXPECT_TRUE(SXSourceWavePool::getSharedPool()->writeSXDFile(wave));
        SXSourceWavePool::getSharedPool()->removeSourceWave(wave);
        return true;
    }

    // Declared first and so destroyed last, after the folder and the analysis.
    ZKPoolScope _pool;
    TestFolder folder;
    ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
};

TEST_F(SXAnalysisFileDamage, OfNotesDoesNoHarm) {
    using Integers = std::numeric_limits<int32_t>;
    const std::pair<const char*, void (*)(SXMelodyNote*)> damages[] = {
        {"late in the score", [](SXMelodyNote* note) { note->_setOrigScorePositionQuanta(Integers::max()); }},
        {"early in the score", [](SXMelodyNote* note) { note->_setOrigScorePositionQuanta(Integers::min()); }},
        {"high", [](SXMelodyNote* note) { note->_setOrigPitchCenter(1e30f); }},
        {"played much later",
         [](SXMelodyNote* note) { note->getTimeHandle()->getBezierSegment()->_setEndPoint(1e9, 1e9); }},
        {"anchored nowhere",
         [](SXMelodyNote* note) { note->getTimeHandle()->getBezierSegment()->_setStartPoint(-1e9, 1e9); }},
        {"fading backwards",
         [](SXMelodyNote* note) {
             note->_setAmpTransition(-1e9f);
             note->_setFormantTransition(-1e9f);
         }},
    };
    // The count goes up by one with each writing, so it starts here at the largest value it can
    // have.
    analysis->saveCount = Integers::max();
    for (const auto& [name, damage] : damages) {
        analysis->damageNote = damage;
        // The file itself is well formed, so these notes must be accepted and not refused.
        EXPECT_TRUE(use(analysis->getBytes())) << name;
    }
}

TEST_F(SXAnalysisFileDamage, OfBytesDoesNoHarm) {
    std::vector<std::string> files = {analysis->getBytes()};
    ASSERT_TRUE(use(files.front()));
    // use() has just written this file, so it has the program's own form. The one before it came
    // from SampleAnalysis, and the one after it has an older version.
    files.push_back(folder.read("Take.wav.sxd"));
    analysis->version = 11;
    files.push_back(analysis->getBytes());

    // The fixed seed gives the same damages in each run, so a failing file can be made again.
    std::mt19937 random(1);
    int32_t refusedCount = 0;
    constexpr int32_t fileCount = 500;
    for (int32_t count = 0; count < fileCount; ++count) {
        std::string file = files[random() % files.size()];
        const size_t place = random() % file.size();
        // One file in ten is cut off at a random place, possibly down to nothing. The other nine
        // have one byte replaced, possibly by the same value.
        if (count % 10 == 0)
            file.resize(place);
        else
            file[place] = static_cast<char>(random());
        refusedCount += !use(file);
    }
    // Both outcomes must turn up. If all files were refused, the work after opening would go
    // untested, and if none were, the refusal would.
    EXPECT_GT(refusedCount, 0);
    EXPECT_LT(refusedCount, fileCount);
}

} // namespace
