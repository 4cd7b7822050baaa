#include "Common/Model/SXModelServices.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <optional>
#include <string_view>
#include <vector>

// Scala files: after a line of description and one with the number of notes, each line holds one note, as a ratio or in
// cents. Lines that begin with "!" are comments, and what follows a value on its line is a remark.

namespace {

constexpr size_t semitones = 12;
constexpr float centsPerNaturalOctave = 1731.234049f; // 1200 / ln 2

struct ScalaScale {
    std::array<float, semitones> cents;
    std::array<bool, semitones> isUsed;
};

/// Null when the file cannot be read. Many of these files are older than UTF-8, others begin with its mark.
ZKString* readText(ZKFilePath* path) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    if (!data)
        return nullptr;
    constexpr char16_t byteOrderMark = 0xFEFF;
    ZKString* text = ZKString::createWithDataAndEncoding(data, ZKStringEncodingUTF8);
    if (text->getLength() == 0)
        return ZKString::createWithDataAndEncoding(data, ZKStringEncodingWindowsLatin1);
    return text->getCharacterAtIndex(0) == byteOrderMark ? text->getSubstringFromIndex(1) : text;
}

std::string_view getFirstWord(std::string_view line) {
    constexpr std::string_view blanks = " \t";
    const size_t start = line.find_first_not_of(blanks);
    return start == line.npos ? std::string_view() : line.substr(start, line.find_first_of(blanks, start) - start);
}

/// The number that the text begins with, or 0.
double readNumber(std::string_view text) {
    double number = 0;
    if (text.find_first_of("0123456789.-") == 0)
        std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
    return number;
}

float readRatio(std::string_view word) {
    const size_t slash = word.find('/');
    const double numerator = std::trunc(readNumber(word));
    const double denominator = slash == word.npos ? 1 : std::trunc(readNumber(word.substr(slash + 1)));
    return static_cast<float>(denominator > 0 ? numerator / denominator : numerator);
}

float readCents(std::string_view word) {
    return word.find('.') != word.npos ? static_cast<float>(readNumber(word))
                                       : std::log(readRatio(word)) * centsPerNaturalOctave;
}

std::vector<std::string_view> getLines(ZKString* text) {
    std::vector<std::string_view> lines;
    if (text)
        for (ZKString* line : ZKEach<ZKString>(
                 text->getStringByReplacingLineBreaks("\n"_zk)->splitByString("\n"_zk, /*skipsEmptyParts*/ false)))
            if (!line->getCStringView().starts_with('!'))
                lines.push_back(line->getCStringView());
    return lines;
}

std::vector<float> readNotes(const std::vector<std::string_view>& lines) {
    std::vector<float> notes;
    for (size_t i = 2; i < lines.size(); ++i)
        if (const std::string_view word = getFirstWord(lines[i]); readNumber(word) != 0)
            notes.push_back(readCents(word));
    return notes;
}

/// Gives each note the free place that is nearest to it, and lets those before it move up where there is none.
class NotePlaces {
public:
    explicit NotePlaces(size_t count) : _count(count) {
        _scale.isUsed.fill(false);
        _scale.isUsed[0] = true;
        for (size_t i = 0; i < semitones; ++i)
            _scale.cents[i] = 100 * static_cast<float>(i);
    }

    /// False when all places are taken.
    bool placeNote(size_t index, float cents) {
        const size_t last = index + semitones - _count; // the notes that follow need the places behind it
        const int32_t nearest = ZKTruncate((cents + 50) / 100);
        size_t place = std::clamp<size_t>(static_cast<size_t>(std::max(nearest, 1)), 1, last);
        while (place < last && _scale.isUsed[place])
            ++place;
        if (_scale.isUsed[place] && !makeRoom(place))
            return false;
        _scale.isUsed[place] = true;
        _scale.cents[place] = cents;
        return true;
    }

    const ScalaScale& getScale() const { return _scale; }

private:
    bool makeRoom(size_t place) {
        size_t free = place - 1;
        while (free > 0 && _scale.isUsed[free])
            --free;
        if (free == 0)
            return false;
        _scale.isUsed[free] = true;
        std::copy(&_scale.cents[free + 1], &_scale.cents[place] + 1, &_scale.cents[free]);
        return true;
    }

    const size_t _count;
    ScalaScale _scale;
};

/// What the user is told of a file that cannot be used, or null.
const char* readScale(ZKString* text, std::optional<ScalaScale>& scale) {
    const std::vector<std::string_view> lines = getLines(text);
    if (lines.size() < 2)
        return "Cannot Read  File %s!";
    std::vector<float> notes = readNotes(lines);
    if (!std::ranges::all_of(notes, [](float cents) { return std::isfinite(cents); }) ||
        static_cast<double>(notes.size()) != std::trunc(readNumber(getFirstWord(lines[1]))))
        return "Cannot Read File %s!";
    if (notes.size() > semitones)
        return "Scala File %s has more than 12 Steps per Octave!";
    std::ranges::sort(notes);
    if (!notes.empty() && std::abs(notes.back() - 1200) > 0.001f)
        return "Scala File %s is not 2/1 Octave-Periodic!";
    NotePlaces places(notes.size());
    for (size_t i = 1; i < notes.size(); ++i)
        if (!places.placeNote(i, notes[i - 1]))
            return "Assign Error for Scala File %s!";
    scale = places.getScale();
    return nullptr;
}

ZTToneScale* createToneScale(const ScalaScale& scale, ZKString* name) {
    const ZTToneScale::Silence silence;
    ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>();
    toneScale->setNotesPerOctave(semitones);
    toneScale->_setScaleName(ZKString::createWithString(name));
    // A scale that uses all notes keeps the major key.
    const bool usesAllNotes = std::ranges::count(scale.isUsed, true) == semitones;
    for (int32_t i = 0; i < toneScale->getNotesPerOctave(); ++i) {
        toneScale->_setScaleNoteCentAtIndex(scale.cents[static_cast<size_t>(i)], i);
        if (!usesAllNotes)
            toneScale->_setScaleUsedNotesAtIndex(scale.isUsed[static_cast<size_t>(i)], i);
    }
    toneScale->applyScaleBaseNote(0);
    toneScale->setKeyFromScale(0);
    return toneScale.autorelease();
}

} // namespace

ZKFileType* ZTToneScale::getToneScaleFileType() {
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("Tone Scale File Format", "ToneScale"),
                                                  "org.orvo.tonescale"_zk, {"sts"_zk}, {"STSC"_zk});
    return type;
}

ZKList* ZTToneScale::getToneScaleFileTypes() {
    static ZKFileType* const scalaType = ZKNewFileType(ZKLocalizedString("Scala Scale File Format", "ToneScale"),
                                                       "private.huygensf.scala"_zk, {"scl"_zk});
    return ZKList::createWithObjects(getToneScaleFileType(), scalaType);
}

ZTToneScale* ZTToneScale::readScalaFile(ZKFilePath* path) {
    std::optional<ScalaScale> scale;
    if (const char* failure = readScale(readText(path), scale)) {
        ZKString* format = ZKLocalizedString(failure, "ToneScale");
        SXModelServices::get()->ask(ZKLocalizedString("Read Scala Format Scale", "ToneScale"),
                                    ZKString::createWithFormatString(format, path->getLastPathComponent()),
                                    ZKList::createWithObjects(ZKLocalizedString("OK", nullptr)));
        return nullptr;
    }
    return createToneScale(*scale, path->getLastPathComponentWithoutExtension());
}
