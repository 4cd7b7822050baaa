/*
 * Repeats a reading until it ends without an open question. An unknown key makes ask throw out of
 * the reading; read then puts the question and starts over, and ask finds the answer.
 */
#include "Common/Model/SourceWaves/SXReadingQuestions.h"

#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

void SXReadingQuestions::read(const std::function<void()>& read) {
    const ZKScopeExit end([this] {
        _isReading = false;
        _openQuestion = nullptr;
        _answers.clear();
    });
    for (;;) {
        _isReading = true;
        read();
        _isReading = false;
        if (!_openQuestion)
            return;
        // Emptied before the call, or the next pass would take the old question for a new one.
        std::exchange(_openQuestion, nullptr)();
    }
}

void SXReadingQuestions::note(const std::string& key) {
    if (_isReading)
        _answers[key] = 0;
}

int32_t SXReadingQuestions::ask(const std::string& key, const std::function<int32_t()>& question) {
    if (!_isReading)
        return question();
    const auto known = _answers.find(key);
    if (known != _answers.end())
        return known->second;
    _openQuestion = [this, key, question] { _answers[key] = question(); };
    ZKRaiseExceptionWithName("SXUserCancelException");
}
