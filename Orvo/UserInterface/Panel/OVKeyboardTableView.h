#pragma once

#include "ZKUserInterface/Tables/ZKTableView.h"

#include <array>
#include <span>

/// The keys of the instrument from top to bottom, each with its phrase. The first column is a keyboard: it shows which
/// keys are held and plays those that the user presses, the others are a table like any other.
///
/// Keys are played by whoever performs "OVKeyboardTableViewNoteOnAction" and "OVKeyboardTableViewNoteOffAction", whose
/// user information has the "row". A double click on a phrase posts "OVKeyboardTableViewInitsEdit".
class OVKeyboardTableView : public ZKTableView {
    ZK_OBJECT(OVKeyboardTableView, ZKTableView)
public:
    void initObject() override;

    /// Lights the keys that are down: a byte each, beginning with the key in the last row.
    void setKeyStates(std::span<const uint8_t> keys);
    /// Lights these and no others. What lies outside the table is left out.
    void highlightRows(int32_t first, int32_t count);
    virtual bool isRowHighlighted(int32_t row);

    void drawRect(ZKRect rect) override;
    void setNeedsDisplayInRect(ZKRect rect) override;
    void drawCell(ZKControl* cell, ZKRect rect, int32_t columnIndex, int32_t row) override;
    void handleEvent(ZKEvent* event) override;
    int32_t dragEntered(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    /// Things are dropped on a key, not between two.
    int32_t getDropRowAtPoint(ZKPoint point) const override;
    void viewWillLeaveRootView() override;
    void pointerWasTaken() override { endNote(); }

private:
    void redrawKeyboard();
    void drawKeyboard(ZKGraphicsContext* context);
    void drawOctaveName(ZKGraphicsContext* context, int32_t row);
    void playKey(int32_t row);
    void endNote();

    std::array<uint8_t, 128> _highlights{};  ///< by row
    std::array<uint8_t, 128> _pressedRows{}; ///< which are lit again after a drag
    int32_t _rowBeforeDrag = -1;

    // While the user presses a key.
    int32_t _playedRow = -1;
    ZKRef<ZKResponder> _player; ///< null when no key is pressed
};
