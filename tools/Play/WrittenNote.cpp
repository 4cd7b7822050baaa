/*
 * Reads a line of music word by word, with one step for each word. Words part at spaces and the
 * notes of a chord at plus signs, and parseKey turns each name into a key number.
 */
#include "tools/Play/WrittenNote.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace {

// Separators in a row, or at either end, make no empty words, so extra spaces in a line do not
// move the notes after them.
std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> words;
    while (!text.empty()) {
        const size_t end = std::min(text.find(separator), text.size());
        if (end > 0)
            words.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return words;
}

} // namespace

std::vector<WrittenNote> WrittenNote::parse(std::string_view line) {
    std::vector<WrittenNote> notes;
    // The notes from here on are those of the latest step, which "-" lengthens. A rest moves it
    // past the last note, so that "-" after "." holds nothing but still takes a step.
    size_t firstHeld = 0;
    int32_t step = 0;
    for (const std::string_view word : split(line, ' ')) {
        if (word == "-") {
            for (size_t index = firstHeld; index < notes.size(); ++index)
                ++notes[index].length;
        } else {
            firstHeld = notes.size();
            if (word != ".")
                for (const std::string_view name : split(word, '+'))
                    notes.push_back({step, 1, parseKey(name)});
        }
        ++step;
    }
    return notes;
}

int32_t WrittenNote::countSteps(std::string_view line) { return static_cast<int32_t>(split(line, ' ').size()); }

int32_t WrittenNote::parseKey(std::string_view name) {
    // The place of a letter is its distance from C in semitones, and the spaces stand for the
    // black keys.
    constexpr std::string_view names = "C D EF G A B";
    const size_t nameLength = name.size() == 3 && name[1] == '#' ? 2 : 1;
    // A space has to be refused first, as it would be found among the names.
    const size_t place = name.empty() || name[0] == ' ' ? std::string_view::npos : names.find(name[0]);
    if (place == std::string_view::npos || name.size() != nameLength + 1 || name.back() < '0' || name.back() > '9')
        throw std::invalid_argument("No note is called \"" + std::string(name) + "\".");
    // "A1" gives 9 + 12 * 2 = 33, and "C#4" gives 0 + 1 + 12 * 5 = 61.
    return static_cast<int32_t>(place + nameLength - 1) + 12 * (name.back() - '0' + 1);
}
