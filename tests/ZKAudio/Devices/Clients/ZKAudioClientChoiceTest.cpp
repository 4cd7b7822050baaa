/*
 * Checks which device connects this application to a host, and when the user is asked about it.
 * Sample hosts take the part of the other application, while a Dialogs object gives a fixed answer
 * and keeps the questions. A test first states both permissions, then has a device chosen and
 * looks at its class. Hosts and dialogs last as long as their scope, so the end of a block is also
 * the end of a host.
 */
#include "ZKAudio/Devices/Clients/ZKAudioClientChoice.h"

#include "SampleHosts.h"
#include "ZKAudio/Devices/Clients/ZKBridgeAudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKReWireAudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKVstPipeAudioDevice.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A user who has made up his mind.
class Dialogs : public ZKAudioClientDialogs {
public:
    // The destructor installs null rather than the previous dialogs, so two of these must not
    // overlap in one test.
    explicit Dialogs(int32_t answer) : _answer(answer) { install(this); }
    ~Dialogs() override { install(nullptr); }
    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override {
        questions.push_back(title->getUTF8String() + ": " + message->getUTF8String());
        buttonCount = buttonTitles->getCount();
        return _answer;
    }
    ZKString* getApplicationTitle() override { return "Sonoptic"_zk; }

    std::vector<std::string> questions;
    int32_t buttonCount = 0;

private:
    const int32_t _answer;
};

class ZKAudioClientChoiceTest : public ClientDeviceTest {
protected:
    static void allow(bool reWire, bool bridge) {
        ZKAudioClientChoice::setAllowsReWireClient(reWire);
        ZKAudioClientChoice::setAllowsBridgeClient(bridge);
    }
    static std::string choose() {
        const ZKRef<ZKAudioDevice> device = ZKAudioClientChoice::chooseDevice();
        return device ? device->getClassDescription()->getClassname()->getUTF8String() : "none";
    }
};

TEST_F(ZKAudioClientChoiceTest, AsksOnlyWhereAHostRuns) {
    const Dialogs dialogs(0);
    // An open client device of our own must not count as a host: with both permissions given, the
    // choice is still "none".
    const ZKRef<ZKReWireAudioDevice> ours = ZKNew<ZKReWireAudioDevice>(); // which is no host
    ours->open();
    allow(true, true);
    EXPECT_EQ(choose(), "none");
    const SampleStreamHost host("rwrx", "rwtx");
    allow(false, true);
    EXPECT_EQ(choose(), "none");
    EXPECT_THAT(dialogs.questions, IsEmpty());
    allow(true, false);
    EXPECT_EQ(choose(), "ZKReWireAudioDevice");
    EXPECT_THAT(dialogs.questions, ElementsAre("Sonoptic: Running as ReWire Client"));
}

TEST_F(ZKAudioClientChoiceTest, LetsTheUserChooseTheConnection) {
    const SamplePortHost host("ZKReWire2AudioDeviceHost8_0");
    allow(true, true);
    // The answer decides the connection: 0 gives the bridge, 1 ReWire 2, and 2 no device.
    const std::pair<int32_t, const char*> choices[] = {
        {0, "ZKBridgeAudioDevice"}, {1, "ZKReWire2AudioDevice"}, {2, "none"}};
    for (const auto& [answer, device] : choices) {
        const Dialogs dialogs(answer);
        EXPECT_EQ(choose(), device);
        EXPECT_EQ(dialogs.buttonCount, 3);
        EXPECT_THAT(dialogs.questions, ElementsAre("Audio IO: How would you like to connect Sonoptic to the running "
                                                   "host application."));
    }
    const Dialogs dialogs(2);
    // The answer 2 would mean no device, so getting the bridge shows that a start by the host
    // settles the matter before anyone is asked.
    ZKAudioClientChoice::setStartedByHost(true);
    EXPECT_EQ(choose(), "ZKBridgeAudioDevice");
    EXPECT_THAT(dialogs.questions, IsEmpty());
}

TEST_F(ZKAudioClientChoiceTest, ConnectsToTheBridgeThatIsThere) {
    const Dialogs dialogs(0);
    const SampleStreamHost host("vprx", "vptx");
    allow(false, true);
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    EXPECT_TRUE(ZKCast<ZKVstPipeAudioDevice>(device));
    EXPECT_TRUE(device->isOpen());
    device->close();
}

TEST_F(ZKAudioClientChoiceTest, GoesOnWithoutAHostThatIsGone) {
    const Dialogs dialogs(1);
    allow(true, true);
    {
        // The host lives in this block alone. Afterwards the answer 1 could only lead to a port
        // that is gone, so the default device must be no client and the transport must stay on its
        // own.
        const SamplePortHost host("ZKReWire2AudioDeviceHost8_0");
        EXPECT_TRUE(ZKAudioClientChoice::isAnyHostRunning());
    }
    EXPECT_FALSE(ZKCast<ZKAudioClientDevice>(ZKAudioDevice::getDefaultDevice()));
    EXPECT_EQ(transport->getClientMode(), ZKAudioTimeManager::StandAlone);
}

} // namespace
