#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <optional>
#include <string>
#include <vector>

class ZKString;

/// The characters on the display of a control surface, in cells. It knows what the surface was sent, so that only
/// changes need to be sent.
///
/// A cell has a text of its own, and for a while another one in its place.
class SXSurfaceDisplay {
public:
    void setSize(int32_t cellCount, int32_t cellWidth);
    /// Blank; nothing is known of what the surface shows.
    void reset();

    // -- Texts stand in the middle of their cells, with at least one blank at the right

    void setText(ZKString* text, int32_t cell);
    bool hasText(int32_t cell) const { return _cells[cell].text.find_first_not_of(' ') != std::string::npos; }
    void setTemporaryText(ZKString* text, int32_t cell, double expiry);
    bool hasTemporaryTexts() const;
    /// The cells that go back to their own texts.
    std::vector<int32_t> takeExpiredCells(double now);

    // -- Sending

    struct Change {
        int32_t start = 0;      ///< in the cell
        std::string characters; ///< from the first one that is different to the last; empty when there is none
    };
    /// The caller sends it.
    Change takeChange(int32_t cell, bool isTemporary);

private:
    struct Cell {
        std::string text;
        std::string temporaryText;
        std::string sentText;
        std::optional<double> expiry; ///< of the temporary text
    };

    std::string format(ZKString* text) const;

    std::vector<Cell> _cells;
    int32_t _cellWidth = 0;
};
