/*
 * Exchanges data with other programs through the selections of X, as for copying and dragging. To
 * give, offer() claims a selection and keeps the data, handleEvent() answers requests, and long
 * data goes out in pieces, each sent when the receiver has removed the last. To take, fetch() asks
 * for the list of types and then for the useful ones, waiting for each answer. Events of other
 * kinds that arrive meanwhile are set aside, and have to be collected with takeEventSetAside() or
 * they are lost.
 */
#include "Platform/UserInterface/linux/XTransfers.h"

#include "Platform/Clock.h"

#include <glib.h>
#include <poll.h>

#include <algorithm>
#include <array>

namespace platform {

namespace {

// In bytes. The core protocol allows requests of up to 262,140 bytes, so a piece fits with its
// header.
constexpr size_t longestPiece = 200'000;
// 268,435,456 bytes. receivePieces() gives up on anything longer.
constexpr size_t mostBytes = 256 << 20;
constexpr double patience = 2; // seconds that another program has for each answer
constexpr double rest = 1;     // seconds for which nothing more is asked of one that gave none

// The best one first. The last one is older than UTF-8.
constexpr std::string_view latinType = "STRING";
constexpr std::array<std::string_view, 4> textTypes = {"UTF8_STRING", "text/plain;charset=utf-8", "text/plain",
                                                       latinType};

bool isText(std::string_view name) { return std::ranges::find(textTypes, name) != textTypes.end(); }

/// What the new encoding lacks becomes a question mark.
TransferData::Bytes encodeAnew(const TransferData::Bytes& text, const char* encoding, const char* newEncoding) {
    gsize size = 0;
    const std::unique_ptr<gchar, decltype(&g_free)> converted(
        g_convert_with_fallback(reinterpret_cast<const gchar*>(text.data()), static_cast<gssize>(text.size()),
                                newEncoding, encoding, "?", nullptr, &size, nullptr),
        g_free);
    const auto* bytes = reinterpret_cast<const std::byte*>(converted.get());
    // When the conversion fails, the text is passed on as it was.
    return converted ? TransferData::Bytes(bytes, bytes + size) : text;
}

} // namespace

XTransfers::XTransfers(XConnection& connection)
    : _connection(connection), _window(xcb_generate_id(connection)), _property(connection.atom("_TRANSFER")) {
    // Pieces that arrive are noticed only by the change of a property on this window, so it must
    // hear of that.
    const uint32_t values[] = {XCB_EVENT_MASK_PROPERTY_CHANGE};
    xcb_create_window(connection, 0, _window, connection.root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, values);
}

// The first name is the one that most programs ask for.
std::vector<xcb_atom_t> XTransfers::typesOf(std::string_view format) {
    // Text has four names in X, other formats have just their own.
    if (format != TransferData::textFormat)
        return {_connection.atom(format)};
    std::vector<xcb_atom_t> types;
    for (const std::string_view name : textTypes)
        types.push_back(_connection.atom(name));
    return types;
}

std::vector<xcb_atom_t> XTransfers::typesOf(const TransferData& data) {
    std::vector<xcb_atom_t> types;
    for (const std::string& format : data.formats())
        std::ranges::copy(typesOf(format), std::back_inserter(types));
    return types;
}

std::string XTransfers::formatOf(xcb_atom_t type) {
    const std::string name = _connection.nameOf(type);
    // The way back from typesOf(): "STRING" and "UTF8_STRING" both lead to the text format.
    return isText(name) ? std::string(TransferData::textFormat) : name;
}

// -- Giving

void XTransfers::offer(xcb_atom_t selection, std::shared_ptr<const TransferData> data, xcb_timestamp_t time) {
    // Without data the selection is given up. The server ignores a time older than the selection's
    // last change, which the check below finds out.
    xcb_set_selection_owner(_connection, data ? _window : noWindow, selection, time);
    // Refused where another program has copied something since that event. What is copied last counts.
    if (data && ownerOf(selection) != _window)
        xcb_set_selection_owner(_connection, _window, selection, XCB_CURRENT_TIME);
    xcb_flush(_connection);
    // After giving up, the entry stays with null in it, so those who look up an offer must test
    // for that too.
    _offers[selection] = std::move(data);
}

bool XTransfers::handleEvent(const xcb_generic_event_t& event) {
    switch (event.response_type & 0x7F) {
    case XCB_SELECTION_REQUEST: answer(reinterpret_cast<const xcb_selection_request_event_t&>(event)); return true;
    case XCB_SELECTION_CLEAR: {
        const auto& cleared = reinterpret_cast<const xcb_selection_clear_event_t&>(event);
        if (ownerOf(cleared.selection) != _window) // else we have offered something new since
            _offers.erase(cleared.selection);
        return true;
    }
    case XCB_SELECTION_NOTIFY: return true; // too late
    case XCB_PROPERTY_NOTIFY: {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        // Window and property together name a transfer, as one window may take several at a time
        // through different properties.
        const auto sending = std::ranges::find_if(_sendings, [&](const Sending& candidate) {
            return candidate.receiver == change.window && candidate.property == change.atom;
        });
        if (sending == _sendings.end())
            return change.window == _window;
        // Our own writing of a piece is reported here too, as a new value, and must not bring on
        // the next one.
        if (change.state == XCB_PROPERTY_DELETE)
            sendNextPiece(*sending);
        return true;
    }
    default: return false;
    }
}

void XTransfers::answer(const xcb_selection_request_event_t& request) {
    // Old programs name no property and mean the type's.
    const xcb_atom_t property = request.property == noAtom ? request.target : request.property;
    xcb_selection_notify_event_t notice{};
    notice.response_type = XCB_SELECTION_NOTIFY;
    notice.time = request.time;
    notice.requestor = request.requestor;
    notice.selection = request.selection;
    notice.target = request.target;
    // The notice is sent in either case, since the other program waits for it. No property means a
    // refusal.
    notice.property = giveData(request, property) ? property : noAtom;
    xcb_send_event(_connection, false, request.requestor, 0, reinterpret_cast<const char*>(&notice));
    xcb_flush(_connection);
}

bool XTransfers::giveData(const xcb_selection_request_event_t& request, xcb_atom_t property) {
    // Who asks anew has given up what he was taking there before.
    std::erase_if(_sendings, [&](const Sending& sending) {
        return sending.receiver == request.requestor && sending.property == property;
    });
    const auto offer = _offers.find(request.selection);
    if (offer == _offers.end() || !offer->second)
        return false;
    const TransferData& data = *offer->second;
    if (request.target == _connection.atom("TARGETS")) {
        std::vector<xcb_atom_t> types = typesOf(data);
        // By convention the list also names itself as a type that can be asked for.
        types.insert(types.begin(), request.target);
        _connection.setProperty(request.requestor, property, XCB_ATOM_ATOM, types);
        return true;
    }
    const TransferData::Bytes* bytes = data.find(formatOf(request.target));
    if (!bytes)
        return false;
    // Declared out here because bytes may point to it until the end of the method.
    TransferData::Bytes latinText;
    if (request.target == _connection.atom(latinType)) {
        latinText = encodeAnew(*bytes, "UTF-8", "ISO-8859-1");
        bytes = &latinText;
    }
    if (bytes->size() <= longestPiece) {
        _connection.setProperty(request.requestor, property, request.target,
                                {reinterpret_cast<const char*>(bytes->data()), bytes->size()});
        return true;
    }
    // The receiver takes each piece away, and so tells us to send the next.
    const uint32_t wantsToKnow[] = {XCB_EVENT_MASK_PROPERTY_CHANGE};
    // Comes before the property is set. Otherwise the receiver could remove it before we listen,
    // and the transfer would stand still.
    xcb_change_window_attributes(_connection, request.requestor, XCB_CW_EVENT_MASK, wantsToKnow);
    const uint32_t size[] = {static_cast<uint32_t>(bytes->size())};
    // This announces pieces and tells the size. The data itself begins only once the receiver has
    // removed the announcement.
    _connection.setProperty(request.requestor, property, _connection.atom("INCR"), size);
    _sendings.push_back({request.requestor, property, request.target, *bytes, 0});
    return true;
}

void XTransfers::sendNextPiece(Sending& sending) {
    // 450,000 bytes go as 200,000, 200,000, 50,000 and then 0.
    const size_t size = std::min(longestPiece, sending.bytes.size() - sending.sentCount);
    _connection.setProperty(sending.receiver, sending.property, sending.type,
                            {reinterpret_cast<const char*>(sending.bytes.data()) + sending.sentCount, size});
    xcb_flush(_connection);
    sending.sentCount += size;
    // The place is calculated from the address, so the argument must be an element of _sendings.
    // It is gone afterwards, and the caller must not touch it again.
    if (size == 0) // an empty piece is the last one
        _sendings.erase(_sendings.begin() + (&sending - _sendings.data()));
}

// -- Taking

bool XTransfers::waitFor(const std::function<bool(const xcb_generic_event_t&)>& isExpected) {
    const double end = monotonicSeconds() + patience;
    xcb_flush(_connection);
    while (monotonicSeconds() < end && !xcb_connection_has_error(_connection)) {
        // All events that were already read are looked at before waiting, because poll() sees only
        // the socket and not the library's queue.
        while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(_connection)}) {
            if (isExpected(*event))
                return true;
            if ((event->response_type & 0x7F) == XCB_SELECTION_REQUEST)
                handleEvent(*event); // the other program may ask us for something first
            else
                _setAside.push_back(std::move(event));
        }
        pollfd line{xcb_get_file_descriptor(_connection), POLLIN, 0};
        // At most 20 milliseconds, so that the end of the patience and a lost connection are
        // noticed soon.
        poll(&line, 1, 20);
    }
    return false;
}

XReply<xcb_generic_event_t> XTransfers::takeEventSetAside() {
    if (_setAside.empty())
        return nullptr;
    // The oldest comes first, so events keep the order in which they arrived.
    XReply<xcb_generic_event_t> event = std::move(_setAside.front());
    _setAside.erase(_setAside.begin());
    return event;
}

xcb_window_t XTransfers::ownerOf(xcb_atom_t selection) {
    const XReply<xcb_get_selection_owner_reply_t> reply(
        xcb_get_selection_owner_reply(_connection, xcb_get_selection_owner(_connection, selection), nullptr));
    return reply ? reply->owner : noWindow;
}

// A menu asks for each of its items, and is not to wait as often for a program that hangs.
bool XTransfers::isSilent(xcb_atom_t selection) {
    // The time is compared first, which spares a question to the server in the usual case. A new
    // owner is not blamed for the silence of the former one.
    return monotonicSeconds() < _silentUntil && ownerOf(selection) == _silentOwner;
}

XConnection::Property XTransfers::ask(xcb_atom_t selection, xcb_atom_t type, xcb_timestamp_t time) {
    // A remainder of an earlier answer must not be taken for this one.
    xcb_delete_property(_connection, _window, _property);
    xcb_convert_selection(_connection, _window, selection, type, _property, time);
    bool isGiven = false;
    const bool isAnswered = waitFor([&](const xcb_generic_event_t& event) {
        const auto& notice = reinterpret_cast<const xcb_selection_notify_event_t&>(event);
        // A late answer about another type is passed over. It is set aside, and handleEvent() then
        // drops it.
        if ((event.response_type & 0x7F) != XCB_SELECTION_NOTIFY || notice.target != type)
            return false;
        isGiven = notice.property != noAtom;
        return true;
    });
    // A refusal is an answer too. Only one who says nothing for 2 seconds is left alone for the
    // next one.
    if (!isAnswered) {
        _silentOwner = ownerOf(selection);
        _silentUntil = monotonicSeconds() + rest;
    }
    if (!isGiven)
        return {};
    XConnection::Property property = _connection.property(_window, _property, true);
    // Data in one piece is there already. For longer data the property holds only the
    // announcement.
    return property.type == _connection.atom("INCR") ? receivePieces() : property;
}

XConnection::Property XTransfers::receivePieces() {
    XConnection::Property whole;
    // The patience starts anew with each piece, so a long transfer may take more than 2 seconds in
    // all.
    while (waitFor([&](const xcb_generic_event_t& event) {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        return (event.response_type & 0x7F) == XCB_PROPERTY_NOTIFY && change.window == _window &&
               change.atom == _property && change.state == XCB_PROPERTY_NEW_VALUE;
    })) {
        const XConnection::Property piece = _connection.property(_window, _property, true);
        // An empty piece is the regular end, and only then is the whole returned.
        if (piece.bytes.empty())
            return whole;
        whole.type = piece.type;
        whole.bytes.insert(whole.bytes.end(), piece.bytes.begin(), piece.bytes.end());
        if (whole.bytes.size() > mostBytes)
            return {};
    }
    // The sender fell silent or the connection broke. Half of the data is of no use, so what has
    // come is dropped.
    return {};
}

std::shared_ptr<const TransferData> XTransfers::fetch(xcb_atom_t selection, xcb_timestamp_t time) {
    // What we offer ourselves needs no way through the server.
    if (const auto offer = _offers.find(selection); offer != _offers.end() && offer->second)
        return offer->second;
    auto data = std::make_shared<TransferData>();
    // The caller gets an empty object and never null, here and wherever the other program gives
    // nothing.
    if (isSilent(selection))
        return data;
    const XConnection::Property offered = ask(selection, _connection.atom("TARGETS"), time);
    if (offered.type != XCB_ATOM_ATOM)
        return data;
    for (const xcb_atom_t type : usefulTypes(offered.numbers())) {
        const std::string format = formatOf(type);
        // One form of each format is enough: after UTF8_STRING the other names for text are
        // skipped. If a question goes unanswered, the remaining ones are skipped while the owner
        // counts as silent.
        if (data->find(format) || isSilent(selection))
            continue;
        XConnection::Property property = ask(selection, type, time);
        // Others are to find text in UTF-8, whichever way it came.
        if (type == _connection.atom(latinType))
            property.bytes = encodeAnew(property.bytes, "ISO-8859-1", "UTF-8");
        if (property.type != noAtom)
            data->set(format, std::move(property.bytes));
    }
    return data;
}

// Text comes first, in the best of its forms. Pictures and other programs' own things are many, and nobody here could
// use them.
std::vector<xcb_atom_t> XTransfers::usefulTypes(std::span<const uint32_t> offered) {
    std::vector<xcb_atom_t> types = typesOf(TransferData::textFormat);
    // Removing from our own list keeps our order of preference. If STRING and text/plain are
    // offered in that order, text/plain still comes first.
    std::erase_if(types, [&](xcb_atom_t type) { return std::ranges::find(offered, type) == offered.end(); });
    std::ranges::copy_if(offered, std::back_inserter(types), [&](xcb_atom_t type) {
        const std::string name = _connection.nameOf(type);
        return name == TransferData::filesFormat || name.starts_with("application/x-");
    });
    return types;
}

} // namespace platform
