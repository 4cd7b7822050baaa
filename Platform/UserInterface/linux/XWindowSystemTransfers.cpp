// The clipboard and drags.

#include "Platform/UserInterface/linux/XDragSource.h"
#include "Platform/UserInterface/linux/XWindow.h"
#include "Platform/UserInterface/linux/XWindowSystem.h"

namespace platform {

// Passes the clipboard and drags through the same transfers, each under its own selection and with
// the time of the last event. drag() returns only when the drag is over: until then it processes
// input itself, and handle() shows events to _dragSource first.
void XWindowSystem::setClipboard(std::shared_ptr<const TransferData> data) {
    _transfers.offer(_connection.atom("CLIPBOARD"), std::move(data), _lastEventTime);
}

std::shared_ptr<const TransferData> XWindowSystem::clipboard() {
    return _transfers.fetch(_connection.atom("CLIPBOARD"), _lastEventTime);
}

uint8_t XWindowSystem::dragOperationOf(xcb_atom_t action) {
    if (action == _connection.atom("XdndActionMove"))
        return MoveDragOperation;
    if (action == _connection.atom("XdndActionLink"))
        return LinkDragOperation;
    // An action that is neither move nor link counts as a copy, unknown ones too.
    return action == noAtom ? NoDragOperation : CopyDragOperation;
}

xcb_atom_t XWindowSystem::dragActionOf(uint8_t operations) {
    // One action must stand for the whole mask, so copy goes before move, and move before link:
    // copy and move together give XdndActionCopy.
    if (operations & CopyDragOperation)
        return _connection.atom("XdndActionCopy");
    if (operations & MoveDragOperation)
        return _connection.atom("XdndActionMove");
    return operations & LinkDragOperation ? _connection.atom("XdndActionLink") : noAtom;
}

uint8_t XWindowSystem::operationsOffered(xcb_window_t source, xcb_atom_t action) {
    // A drag of our own has its full mask at hand. From elsewhere, a move gives move and copy, and
    // no action still gives copy.
    if (_dragSource && _dragSource->source() == source)
        return _dragSource->allowedOperations();
    return dragOperationOf(action) | CopyDragOperation; // which a target may always do instead
}

DragOperation XWindowSystem::drag(Window& source, std::shared_ptr<const TransferData> data, uint8_t allowedOperations,
                                  const Surface* image, PixelPoint hotSpot,
                                  const std::function<void()>& whileDragging) {
    const xcb_atom_t selection = _connection.atom("XdndSelection");
    // Has to come before the data is moved away in the next line.
    std::vector<xcb_atom_t> types = _transfers.typesOf(*data);
    _transfers.offer(selection, std::move(data), _lastEventTime);
    XDragSource running(*this, static_cast<XWindow&>(source), std::move(types), allowedOperations, image, hotSpot);
    // Declared after the source and so destroyed before it: _dragSource never points to a source
    // that is gone, even if an exception ends the loop.
    struct End {
        XWindowSystem& system;
        xcb_atom_t selection;
        ~End() {
            system._dragSource = nullptr;
            system._transfers.offer(selection, nullptr, system._lastEventTime);
        }
    } end{*this, selection};
    _dragSource = &running;
    while (!running.isOver() && _connection.isOpen()) {
        // Without input for 20 ms the source gets an empty event, so that it has its turn while
        // the pointer rests.
        if (!processInput(Milliseconds(20)))
            running.handleEvent(xcb_generic_event_t{});
        if (whileDragging)
            whileDragging();
    }
    return running.result();
}

void XWindowSystem::endDrag() {
    // Cleared first, so that later events pass the source by, and a second call does nothing.
    if (XDragSource* running = std::exchange(_dragSource, nullptr))
        running->end();
}

} // namespace platform
