#pragma once

#include "Platform/UserInterface/Transfer.h"
#include "Platform/UserInterface/linux/XConnection.h"

#include <functional>
#include <map>

namespace platform {

/// Gives data to other programs and takes theirs, through the X server's selections: the clipboard is one, what is
/// dragged another. Large data go piece by piece.
class XTransfers {
public:
    explicit XTransfers(XConnection& connection);

    /// Offers the data under that selection; null takes the offer back.
    void offer(xcb_atom_t selection, std::shared_ptr<const TransferData> data, xcb_timestamp_t time);
    /// What is offered there, by us or by others. Waits for others for a moment. Never null.
    std::shared_ptr<const TransferData> fetch(xcb_atom_t selection, xcb_timestamp_t time);

    /// By which other programs ask for the data.
    std::vector<xcb_atom_t> typesOf(const TransferData& data);

    /// True when the event was about selections.
    bool handleEvent(const xcb_generic_event_t& event);

private:
    /// A piece-by-piece transfer to another program that has begun.
    struct Sending {
        xcb_window_t receiver;
        xcb_atom_t property;
        xcb_atom_t type;
        TransferData::Bytes bytes;
        size_t sentCount;
    };

    std::vector<xcb_atom_t> typesOf(std::string_view format);
    std::string formatOf(xcb_atom_t type);
    void answer(const xcb_selection_request_event_t& request);
    bool giveData(const xcb_selection_request_event_t& request, xcb_atom_t property);
    void sendNextPiece(Sending& sending);
    xcb_window_t ownerOf(xcb_atom_t selection);
    bool isSilent(xcb_atom_t selection);
    std::vector<xcb_atom_t> usefulTypes(std::span<const uint32_t> offered);
    XConnection::Property ask(xcb_atom_t selection, xcb_atom_t type, xcb_timestamp_t time);
    XConnection::Property receivePieces();
    bool waitFor(const std::function<bool(const xcb_generic_event_t&)>& isExpected);

    XConnection& _connection;
    xcb_window_t _window; ///< never seen: owns what we offer, and receives what others send
    xcb_atom_t _property;
    std::map<xcb_atom_t, std::shared_ptr<const TransferData>> _offers;
    std::vector<Sending> _sendings;
    xcb_window_t _silentOwner = noWindow; ///< of a selection, and did not answer
    double _silentUntil = 0;
    std::vector<XReply<xcb_generic_event_t>> _setAside; ///< events that came while we waited

public:
    /// Events that came while data were fetched, to be handled before any new one.
    XReply<xcb_generic_event_t> takeEventSetAside();
};

} // namespace platform
