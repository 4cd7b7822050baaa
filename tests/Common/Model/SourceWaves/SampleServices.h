/*
 * Stands in for the user when model code asks questions, wants a file or reports progress.
 * Constructing it installs it as the model's services, so create it before the code under test
 * runs. Both kinds of question draw on one queue of answers, which must therefore be filled in the
 * order in which they will be asked.
 */
#pragma once

#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/ZKFoundation.h"

#include <deque>
#include <string>
#include <vector>

/// Answers questions from a list, as a user would, and keeps what was asked.
class SampleServices : public SXModelServices {
public:
    SampleServices() { install(this); }
    // Leaves no services installed, even if others were there before this object.
    ~SampleServices() override { install(nullptr); }

    std::deque<int32_t> answers; ///< 0 when there are no more
    std::string chosenFile;
    std::vector<std::string> questions;
    std::string lastTitle;

    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override {
        questions.push_back(message->getUTF8String());
        lastTitle = title ? title->getUTF8String() : std::string();
        return takeAnswer();
    }
    int32_t askToOpenNewerSXDFile(ZKFilePath* path) override {
        questions.push_back("newer");
        return takeAnswer();
    }
    // Takes nothing from the answers and records no question; the chosen file stays set for later
    // calls.
    ZKList* chooseFiles(ZKList* fileTypes) override {
        if (chosenFile.empty())
            return nullptr;
        return ZKList::createWithObjects(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(chosenFile)));
    }
    // Runs are joined without a separator: A and then B give "A ... doneB ... done".
    void beginProgress(ZKString* title) override { progress += title->getUTF8String() + " ... "; }
    void endProgress() override { progress += "done"; }
    std::string progress;

private:
    int32_t takeAnswer() {
        if (answers.empty())
            return 0;
        const int32_t answer = answers.front();
        answers.pop_front();
        return answer;
    }
};

inline SXSourceWavePool* pool() { return SXSourceWavePool::getSharedPool(); }
