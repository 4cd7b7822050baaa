#pragma once

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Export/SXAudioExport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "tests/Common/Application/Application/SampleProgram.h"
#include "tests/Common/Model/UndoWatch.h"
#include "tests/Platform/FreshProcess.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <cmath>

/// Somebody with the same files and settings, who opens songs in a program of his own. There before the test's program
/// is.
class Colleague {
public:
    explicit Colleague(const std::string& settingsFolder)
        : _settingsFolder(settingsFolder),
          _looking([=](const std::string& song) { writeDown(Visit(settingsFolder, song).getPhrase(), song + ".his"); }),
          _editing([=](const std::string& song) { Visit(settingsFolder, song).editAndSave(); }) {}

    /// Changes the song and the analyses of its recordings, and saves all. Answers whether he got that far.
    bool edit(const std::string& song) { return _editing.run(song); }

    /// Answers what he finds otherwise than it is here: what is stored of the song, or how it sounds.
    std::string compare(const std::string& song, SXArrangement* phrase) {
        if (!_looking.run(song))
            return "Nobody else can open the song.";
        writeDown(phrase, song + ".own");
        return UndoWatch::compare("Somebody else", readText(song + ".own"), readText(song + ".his")) +
               compareSounds(readSound(song + ".own.wav"), readSound(song + ".his.wav"));
    }

private:
    /// Whatever is asked, he presses Return.
    class Visit : public SampleProgram {
    public:
        Visit(const std::string& settingsFolder, const std::string& song) : SampleProgram(settingsFolder) {
            desktop.whenWaitedFor([this] {
                desktop.passTime(0.05);
                desktop.pressKey(platform::Key::Enter, u"\r");
            });
            launch();
            program->open({song});
        }
        SXArrangement* getPhrase() { return program->getApplication()->getCurrentArrangement(); }
        void editAndSave() {
            getPhrase()->addNewTrack();
            for (SXSourceWave* recording : ZKEach<SXSourceWave>(getPhrase()->getSourceWaves())) {
                recording->redetectNotePitches(recording->getNotes(), false, true, false); // an octave lower
                SXSourceWavePool::getSharedPool()->writeSXDFile(recording);
            }
            program->getApplication()->getCurrentDocument()->save();
        }

    private:
        SampleMidiDevices& _midiDevices = *new SampleMidiDevices; // somebody may still ask for them at the exit
    };

    /// Into two files of that name.
    static void writeDown(SXArrangement* phrase, const std::string& name) {
        constexpr double longest = 5;           // seconds
        std::filesystem::remove(name + ".wav"); // whose samples somebody may still be reading
        std::ofstream(name) << UndoWatch::describe(phrase);
        phrase->setAudibleTracks(nullptr);    // an editor in front lets only its own be heard
        phrase->updateTempoAdaptedMelodies(); // a slightly changed tempo reaches attacks when the song is opened
        const double start = phrase->getFirstNoteStartTime();
        const SXAudioExportRequest request{
            .mixerTracks = phrase->getAudioMixer()->getVisibleTracks(),
            .path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(name + ".wav")),
            .fileFormat = ZKSoundFileWAVE,
            .sampleFormat = ZKAudioFloat32,
            .isMixdown = true,
            .start = start,
            .end = std::min(phrase->getLastNoteEndTime(), start + longest)};
        SXAudioExport(phrase, request, false, [](float) { return true; }).run();
    }
    static std::string readText(const std::string& name) {
        std::ifstream file(name);
        return {std::istreambuf_iterator(file), {}};
    }
    static std::vector<float> readSound(const std::string& name) {
        ZKSoundFile* file =
            ZKSoundFile::soundFileWithPath(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(name)));
        std::vector<float> left(file ? static_cast<size_t>(file->getSampleCount()) : 0);
        std::vector<float> right(left.size());
        float* channels[] = {left.data(), right.data()};
        if (file)
            file->readSamples(channels, 0, static_cast<int32_t>(left.size()));
        left.insert(left.end(), right.begin(), right.end());
        return left;
    }
    static std::string compareSounds(const std::vector<float>& own, const std::vector<float>& his) {
        constexpr float leastHeard = 0.001f;
        if (own.size() != his.size())
            return "Somebody else hears " + std::to_string(his.size()) + " in place of " + std::to_string(own.size()) +
                   " samples.\n";
        for (size_t index = 0; index < own.size(); ++index)
            if (!(std::abs(own[index] - his[index]) < leastHeard))
                return "Somebody else hears " + std::to_string(his[index]) + " in place of " +
                       std::to_string(own[index]) + " at sample " + std::to_string(index) + " of " +
                       std::to_string(own.size()) + ".\n";
        return {};
    }

    const std::string _settingsFolder;
    FreshProcess _looking;
    FreshProcess _editing;
};
