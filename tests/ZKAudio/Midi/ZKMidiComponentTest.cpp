/*
 * Connects up to four stations, a to d, and checks which of them a packet reaches, and in what
 * order. Each Station adds its name to one shared text before it passes a packet or a flush on, so
 * the text shows the whole road. Connections are recorded by the undo manager that the fixture
 * puts in sharedUndoManager before the test and takes away after it. The list of active senders
 * outlives a test as well, so the fixture disconnects every station at the end.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>
#include <ranges>

namespace {

ZKUndoManager* sharedUndoManager = nullptr;

// Writes down what reaches it, and passes it on.
class Station : public ZKMidiSender {
    ZK_OBJECT(Station, ZKMidiSender)
public:
    static ZKRef<Station> newWithName(const char* name) {
        ZKRef<Station> station = ZKNew<Station>();
        station->_name = name;
        return station;
    }

    void receivePacket(ZKMidiEventPacket* packet) override {
        _heard += _name;
        Inherited::receivePacket(packet);
    }
    void flush() override {
        _heard += _name;
        Inherited::flush();
    }
    ZKUndoManager* getUndoManager() override { return sharedUndoManager; }

    std::string _name;
    // Shared by all stations, since the order between them is what counts.
    inline static std::string _heard;
};

ZK_DESCRIBE(Station);

class ZKMidiComponentTest : public testing::Test {
protected:
    ZKMidiComponentTest() { sharedUndoManager = undoManager; }
    ~ZKMidiComponentTest() override {
        undoManager->removeAllActions();
        for (Station* station : {a.get(), b.get(), c.get(), d.get()})
            station->disconnectAll();
        // The list belongs to the whole process; a sender left in it would show up in the next
        // test.
        EXPECT_EQ(describeActiveSenders(), "");
        // Cleared last, so that getUndoManager() still gives a live manager while the stations are
        // disconnected.
        sharedUndoManager = nullptr;
    }

    std::string send(Station* station) {
        Station::_heard.clear();
        // sendPacket() goes straight to the connections, so the sender's own name is missing here;
        // flush() on a station does write it.
        station->sendPacket(ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOn(0, 60, 100), 0));
        return Station::_heard;
    }

    // The last one first, as the time manager calls them.
    std::string describeActiveSenders() {
        std::string names;
        const auto senders = ZKMidiSender::getActiveSenders();
        for (ZKMidiSender* sender : std::views::reverse(*senders))
            names += ZKCast<Station>(sender)->_name;
        return names;
    }

    ZKPoolScope pool;
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
    ZKRef<Station> a = Station::newWithName("a");
    ZKRef<Station> b = Station::newWithName("b");
    ZKRef<Station> c = Station::newWithName("c");
    ZKRef<Station> d = Station::newWithName("d");
};

TEST_F(ZKMidiComponentTest, SendsEachPacketDownEveryRoad) {
    EXPECT_EQ(send(a), "");
    ZKMidiConnection::connect(a, b);
    ZKMidiConnection::connect(a, c);
    ZKMidiConnection::connect(b, d);
    ZKMidiConnection* again = ZKMidiConnection::connect(a, b);
    // Each road is followed to its end before the next, in the order of connecting: b and its d,
    // then c, then b and d again over the second connection.
    EXPECT_EQ(send(a), "bdcbd");
    EXPECT_EQ(send(b), "d");
    EXPECT_EQ(send(d), "");
    EXPECT_EQ(a->getOutgoingConnections()->getCount(), 3);
    EXPECT_EQ(b->getOutgoingConnections()->getCount(), 1);
    Station::_heard.clear();
    a->flush();
    EXPECT_EQ(Station::_heard, "abdcbd");

    again->disconnect();
    EXPECT_EQ(send(a), "bdc");
    // This cuts the incoming connection from a as well as the outgoing one to d.
    b->disconnectAll();
    EXPECT_EQ(send(a), "c");
}

TEST_F(ZKMidiComponentTest, TakesConnectionsBack) {
    ZKMidiConnection* connection = ZKMidiConnection::connect(a, b);
    // Closing the frame makes connecting and disconnecting two separate steps for undo.
    undoManager->closeCurrentFrame();
    connection->disconnect();
    undoManager->closeCurrentFrame();
    EXPECT_FALSE(connection->getSource());
    EXPECT_EQ(send(a), "");

    // Two undos lead back to before the connection, two redos to after its removal. That is the
    // state the loop began with, so the second turn shows that the steps can be repeated.
    for (int turn = 0; turn < 2; ++turn) {
        undoManager->undo();
        EXPECT_EQ(connection->getSource(), a);
        EXPECT_EQ(send(a), "b");
        EXPECT_EQ(describeActiveSenders(), "ab");
        undoManager->undo();
        EXPECT_EQ(send(a), "");
        undoManager->redo();
        EXPECT_EQ(send(a), "b");
        undoManager->redo();
        EXPECT_EQ(send(a), "");
    }
}

TEST_F(ZKMidiComponentTest, NeverSendsInACircle) {
    ZKMidiConnection::connect(a, b);
    ZKMidiConnection::connect(b, c);
    EXPECT_FALSE(ZKMidiConnection::connect(c, a));
    EXPECT_FALSE(ZKMidiConnection::connect(a, a));
    // A second road to c is no circle; c then hears the packet twice, once through b and once from
    // a.
    EXPECT_TRUE(ZKMidiConnection::connect(a, c));
    EXPECT_EQ(send(a), "bcc");
}

TEST_F(ZKMidiComponentTest, RefusesTheConnectionsOfOthers) {
    ZKMidiConnection* connection = ZKMidiConnection::connect(a, b);
    EXPECT_THROW(c->_removeConnection(connection), ZKException*);
    EXPECT_EQ(send(a), "b");
}

TEST_F(ZKMidiComponentTest, IsAnActiveSenderWhileItIsConnected) {
    ZKMidiConnection* first = ZKMidiConnection::connect(a, b);
    ZKMidiConnection* second = ZKMidiConnection::connect(a, c);
    // Both ends of a connection count, so b and c are listed although they send to nobody.
    EXPECT_EQ(describeActiveSenders(), "cba");
    first->disconnect();
    EXPECT_EQ(describeActiveSenders(), "ca");
    {
        const auto senders = ZKMidiSender::getActiveSenders();
        second->disconnect();
        // The list fetched before keeps a and c, while a list fetched afterwards is empty.
        EXPECT_EQ(senders->size(), 2u); // whoever calls them now does not lose them
    }
    EXPECT_EQ(describeActiveSenders(), "");
}

} // namespace
