/*
 * Keeps for each cell its own text, a temporary one and what was last handed out for sending. The
 * setters only store padded texts; takeChange compares one of them with the sent text and returns
 * the part that differs. setSize has to come first, since texts are stored by cell index without a
 * check.
 */
#include "Common/Application/Surfaces/SXSurfaceDisplay.h"

#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

void SXSurfaceDisplay::setSize(int32_t cellCount, int32_t cellWidth) {
    _cells.resize(cellCount);
    _cellWidth = cellWidth;
    reset();
}

void SXSurfaceDisplay::reset() {
    for (Cell& cell : _cells) {
        cell.text.assign(_cellWidth, ' ');
        cell.temporaryText.assign(_cellWidth, ' ');
        // A blank is not '\0', so the next takeChange returns the whole cell, even when its text
        // is blank.
        cell.sentText.assign(_cellWidth, '\0');
    }
}

// -- Texts

// Surfaces know the characters of ASCII only.
std::string SXSurfaceDisplay::format(ZKString* text) const {
    const int32_t length = std::min(text->getLength(), _cellWidth - 1);
    std::string characters(_cellWidth, ' ');
    // In a cell of 10, a text of 4 starts at 3, and one of 9 or more fills 0 to 8.
    const int32_t start = (_cellWidth - length) / 2;
    for (int32_t index = 0; index < length; ++index)
        if (const char16_t character = text->getCharacterAtIndex(index); character < 0x80)
            characters[start + index] = static_cast<char>(character);
    return characters;
}

void SXSurfaceDisplay::setText(ZKString* text, int32_t cell) {
    if (text)
        _cells[cell].text = format(text);
}

void SXSurfaceDisplay::setTemporaryText(ZKString* text, int32_t cell, double expiry) {
    _cells[cell].temporaryText = format(text);
    _cells[cell].expiry = expiry;
}

bool SXSurfaceDisplay::hasTemporaryTexts() const {
    return std::ranges::any_of(_cells, [](const Cell& cell) { return cell.expiry.has_value(); });
}

std::vector<int32_t> SXSurfaceDisplay::takeExpiredCells(double now) {
    std::vector<int32_t> expired;
    for (size_t index = 0; index < _cells.size(); ++index)
        if (std::optional<double>& expiry = _cells[index].expiry; expiry && *expiry <= now) {
            expiry.reset();
            expired.push_back(static_cast<int32_t>(index));
        }
    return expired;
}

// -- Sending

SXSurfaceDisplay::Change SXSurfaceDisplay::takeChange(int32_t cell, bool isTemporary) {
    const std::string& text = isTemporary ? _cells[cell].temporaryText : _cells[cell].text;
    std::string& sentText = _cells[cell].sentText;
    const auto start = std::ranges::mismatch(text, sentText).in1 - text.begin();
    if (start == _cellWidth)
        return {};
    // One past the last difference. When "Bass" at 3 becomes "Bush", start is 4 and end is 7, so
    // "ush" goes out, with the unchanged s.
    const auto end = text.rend() - std::mismatch(text.rbegin(), text.rend(), sentText.rbegin()).first;
    sentText = text;
    return {static_cast<int32_t>(start), text.substr(start, end - start)};
}
