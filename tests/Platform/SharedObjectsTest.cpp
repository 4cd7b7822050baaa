/*
 * Checks blocks, events and mutexes that processes share by name: who makes them, how long a name
 * lasts and what happens when a holder dies. Parent and child open the same names and signal each
 * other through events before one looks at what the other has done. The names contain the process
 * id taken once in run, so a child must use that string and not ask for its own id.
 */
#include "Platform/SharedObjects.h"

#include "Platform/Processes.h"
#include "Platform/Threads.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"

#include <cstring>
#include <gtest/gtest.h>

using namespace platform;

namespace {

constexpr Milliseconds long_(10'000);

// Names of this run, so that no other one is in the way.
const std::string run = " of test " + std::to_string(currentProcessId());

std::string nameFor(const std::string& purpose) { return purpose + run; }

char* textIn(const SharedBlock& block) { return static_cast<char*>(block.bytes()); }

TEST(SharedObjects, ANameLivesAsLongAsSomebodyHoldsIt) {
    const std::string name = nameFor("block");
    EXPECT_FALSE(SharedBlock::open(name, 100, Sharing::openExisting));
    {
        const SharedBlock first = SharedBlock::open(name, 100);
        ASSERT_TRUE(first && first.isNew());
        std::strcpy(textIn(first), "kept");
        {
            const SharedBlock second = SharedBlock::open(name, 50, Sharing::openExisting);
            ASSERT_TRUE(second && !second.isNew());
            EXPECT_STREQ(textIn(second), "kept");
            // Only 50 bytes were asked for, but the block keeps the 100 it was made with.
            EXPECT_EQ(second.size(), 100u);
            EXPECT_FALSE(SharedBlock::open(name, 101)) << "larger than it is";
        }
        EXPECT_TRUE(sharedNameExists(name));
    }
    EXPECT_FALSE(sharedNameExists(name));
    // The earlier text went with the last holder, and a new block starts with zeros. The temporary
    // lives until the comparison is done.
    EXPECT_STREQ(textIn(SharedBlock::open(name, 100)), "");
}

TEST(SharedObjects, ANameEndsWithACrash) {
    const std::string name = nameFor("crash");
    // Held by the parent all the while: the child's own event is a temporary that goes right after
    // the signal, and the name could end with it.
    const SharedEvent isReady = SharedEvent::open(nameFor("ready"));
    Child child([&] {
        const SharedBlock block = SharedBlock::open(name, 100);
        std::strcpy(textIn(block), "left over");
        SharedEvent::open(nameFor("ready")).signal();
        // Keeps the block open until the kill, so that no destructor gives the name back.
        sleepFor(long_);
        return true;
    });
    ASSERT_TRUE(SharedEvent::open(nameFor("ready")).wait(long_));
    EXPECT_STREQ(textIn(SharedBlock::open(name, 100, Sharing::openExisting)), "left over");
    child.kill();
    EXPECT_FALSE(sharedNameExists(name));
    const SharedBlock fresh = SharedBlock::open(name, 100);
    EXPECT_TRUE(fresh.isNew());
    EXPECT_STREQ(textIn(fresh), "");
}

TEST(SharedObjects, ALockGoesOnWhenItsOwnerDies) {
    SharedMutex mutex = SharedMutex::open(nameFor("mutex"));
    SharedEvent isLocked = SharedEvent::open(nameFor("locked"));
    Child child([&] {
        SharedMutex same = SharedMutex::open(nameFor("mutex"));
        // Locks twice in the same thread, so that the child's death has to free a nested lock.
        const bool isOwner = same.lock() && same.lock();
        isLocked.signal();
        sleepFor(long_);
        return isOwner;
    });
    ASSERT_TRUE(isLocked.wait(long_));
    EXPECT_FALSE(mutex.lock(Milliseconds(20)));
    child.kill();
    // With no time to wait, this succeeds only if the lock is already free.
    EXPECT_TRUE(mutex.lock(Milliseconds(0)));
    EXPECT_TRUE(mutex.unlock());
    EXPECT_FALSE(mutex.unlock()) << "not ours any more";
}

TEST(SharedObjects, ALockMayGoWhileAnotherThreadHasIt) {
    const std::string name = nameFor("left lock");
    SharedMutex other = SharedMutex::open(name);
    Event isLocked;
    Event mayGoOn;
    // Lies on the heap so that reset can destroy it while the other thread still has it locked.
    auto mutex = std::make_unique<SharedMutex>(SharedMutex::open(name));
    Thread owner = Thread::start([&] {
        EXPECT_TRUE(mutex->lock());
        isLocked.signal();
        mayGoOn.wait();
        Mutex another; // the system's list of this thread's locks still holds the first
        EXPECT_TRUE(another.lock());
        another.unlock();
    });
    isLocked.wait();
    mutex.reset();
    // Destroying the object has not unlocked it: the thread that locked it is still running.
    EXPECT_FALSE(other.lock(Milliseconds(0)));
    mayGoOn.signal();
    owner.join();
    // The owner ended without unlocking, and its end alone has freed the lock.
    EXPECT_TRUE(other.lock(Milliseconds(0)));
}

TEST(SharedObjects, RequestsAndRepliesCrossBetweenProcesses) {
    const SharedBlock block = SharedBlock::open(nameFor("exchange"), sizeof(int));
    SharedEvent request = SharedEvent::open(nameFor("request"));
    SharedEvent reply = SharedEvent::open(nameFor("reply"));
    // A plain int is enough without a lock, because the two events hand it back and forth and only
    // one side touches it at a time.
    int& number = *static_cast<int*>(block.bytes());
    Child server([&] {
        for (int turn = 0; turn < 2000; turn++) {
            // Gives up after a while, so that a parent that stopped early does not leave the child
            // waiting for good.
            if (!request.wait(long_))
                return false;
            number *= 2;
            reply.signal();
        }
        return true;
    });
    for (int turn = 0; turn < 2000; turn++) {
        number = turn;
        request.signal();
        ASSERT_TRUE(reply.wait(long_));
        ASSERT_EQ(number, 2 * turn);
    }
    EXPECT_TRUE(server.succeeds());
}

TEST(SharedObjects, NamesMayHoldAnythingAndAreForThisUserAlone) {
    const TestFolder folder;
    setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
    {
        // As file names these would climb out of the folder, be longer than the system allows, or
        // be none at all.
        const SharedBlock odd = SharedBlock::open("../a/\\\n%", 1);
        const SharedBlock longest = SharedBlock::open(std::string(5000, 'x'), 1);
        const SharedBlock empty = SharedBlock::open("", 1);
        EXPECT_TRUE(odd.isNew() && longest.isNew() && empty.isNew());
        // Three names are held, yet the folder has a single entry, so none has landed beside it.
        EXPECT_EQ(folder.count(), 1u);
        // The mask 0077 covers the rights of the group and of others; not one of them may be set.
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path()))
            EXPECT_EQ(entry.status().permissions() & std::filesystem::perms(0077), std::filesystem::perms::none);
    }
    // Gives all users access to that single entry, after which no name in it may be opened.
    std::filesystem::permissions(std::filesystem::directory_iterator(folder.path())->path(),
                                 std::filesystem::perms(0777));
    EXPECT_FALSE(SharedBlock::open("x", 1)) << "others could have put it there";
    unsetenv("XDG_RUNTIME_DIR");
}

} // namespace
