#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <unordered_map>

/// Questions that come up while a document is read, such as where a missing sound is. They wait until the reading has
/// ended, and it begins anew with the answers: whatever happens while the user thinks meets no half-read notes.
///
///     questions.read([&] { song = decode(path); }); // calls questions.ask(...) somewhere inside
class SXReadingQuestions {
public:
    /// Calls `read` until no question is left. A reading that lacks an answer ends with "SXUserCancelException", which
    /// `read` catches.
    void read(const std::function<void()>& read);
    /// The answer that `question` gives; at once where no document is read. Questions are told apart by their keys.
    int32_t ask(const std::string& key, const std::function<int32_t()>& question);
    bool isReading() const { return _isReading; }
    /// What was found out without asking the user, for `isAnswered`. Forgotten at once where no document is read.
    void note(const std::string& key);
    /// During this reading, or before it began anew.
    bool isAnswered(const std::string& key) const { return _answers.contains(key); }

private:
    bool _isReading = false;
    std::function<void()> _openQuestion;
    std::unordered_map<std::string, int32_t> _answers;
};
