/*
 * Lets threads pass numbered values through the three hand-over types and checks that the numbers
 * arrive whole and in order. In the first test and the mailbox tests a second thread plays the
 * audio side while the test's own thread writes; with the ring, three threads write and the test's
 * thread reads. Loops between threads end by an atomic flag or a count, and each thread is joined
 * before what it refers to is destroyed.
 */
#include "ZKAudio/Processing/ZKHandOver.h"

#include <array>
#include <gtest/gtest.h>
#include <numeric>
#include <thread>

namespace {

// Counts its instances and knows whether it was freed too early.
struct Version {
    static inline std::atomic<int> alive{0};

    // All 64 numbers are equal, so a reader that saw parts of two versions would find a sum other
    // than 64 times the first one.
    explicit Version(int number = 0) : numbers(64, number) { ++alive; }
    Version(const Version& other) : numbers(other.numbers) { ++alive; }
    // A moved-from version still runs its destructor, so a move has to count up as well or the
    // balance would fall below the truth.
    Version(Version&& other) noexcept : numbers(std::move(other.numbers)) { ++alive; }
    ~Version() { --alive; }

    std::vector<int> numbers;
};

TEST(ZKPublished, ShowsReadersOneWholeVersionAtATime) {
    std::atomic<bool> isDone{false};
    {
        ZKPublished<Version> published;
        std::thread audio([&] {
            int last = 0;
            while (!isDone) {
                auto version = published.read();
                const int first = version->numbers.front();
                // The reader may miss versions or see one twice, but may not go back to an older
                // one.
                EXPECT_GE(first, last);
                EXPECT_EQ(std::accumulate(version->numbers.begin(), version->numbers.end(), 0), 64 * first);
                last = first;
            }
        });
        for (int number = 1; number <= 20000; ++number)
            published.set(Version(number));
        isDone = true;
        audio.join();
        // With the reader joined, nothing holds an old version any more, so that only the current
        // one survives.
        published.collect();
        EXPECT_EQ(Version::alive, 1);
    }
    EXPECT_EQ(Version::alive, 0);
}

TEST(ZKPublished, KeepsWhatIsBeingRead) {
    ZKPublished<Version> published;
    {
        auto version = published.read();
        published.set(Version(1));
        EXPECT_TRUE(published.hasRetired());
        // The handle from read() still shows version 0 after version 1 has replaced it; collect()
        // can free it once the handle's scope has ended.
        EXPECT_EQ(version->numbers.front(), 0);
    }
    published.collect();
    EXPECT_FALSE(published.hasRetired());
}

TEST(ZKMailbox, DeliversEveryLetterInOrderAndFreesThemOnTheSendersSide) {
    constexpr int count = 50000;
    ZKMailbox<std::unique_ptr<int>> mailbox;
    std::atomic<int> received{0};
    std::thread audio([&] {
        while (received < count)
            mailbox.receive([&](const std::unique_ptr<int>& letter) {
                // The count of letters received so far is also the number expected next, which
                // reveals a lost, doubled or overtaken letter.
                EXPECT_EQ(*letter, received.load());
                ++received;
            });
    });
    for (int i = 0; i < count; ++i)
        mailbox.send(std::make_unique<int>(i));
    audio.join();
    EXPECT_TRUE(mailbox.isEmpty());
}

TEST(ZKMailbox, LetsLettersGoToAndFroWithAnswers) {
    constexpr int questionCount = 3;
    constexpr int answerCount = 3000;
    struct Question {
        int number = 0;
        int answer = 0;
    };
    ZKMailbox<Question> mailbox;
    for (int i = 0; i < questionCount; ++i)
        mailbox.send({i});
    std::atomic<bool> isDone{false};
    std::thread audio([&] {
        // Kept across rounds, because each round gives back one letter only and the rest must wait
        // here.
        ZKMailbox<Question>::Letters letters;
        while (!isDone) {
            if (letters.isEmpty())
                letters = mailbox.take();
            // Letters still held are answered again in each round, which changes nothing as their
            // number stays the same meanwhile.
            for (Question& question : letters)
                question.answer = question.number + 1;
            if (!letters.isEmpty())
                letters.giveBackFirst();
            std::this_thread::yield();
        }
    });
    int answered = 0;
    while (answered < answerCount)
        mailbox.collect([&](Question& question) {
            EXPECT_EQ(question.answer, question.number + 1);
            EXPECT_EQ(question.number, answered++); // none is lost or overtaken
            // Three letters carry the whole sequence: 0, 1 and 2 come back as 3, 4 and 5, so the
            // numbers run on without a gap.
            question.number += questionCount;
            return true;
        });
    isDone = true;
    audio.join();
}

TEST(ZKRing, GivesWholeContentsInOrderWhileItOverflows) {
    struct Entry {
        size_t sender = 0;
        std::array<int, 8> numbers{};
    };
    constexpr size_t senderCount = 3;
    ZKRing<Entry, 64> ring;
    std::atomic<size_t> finishedCount{0};
    std::vector<std::thread> senders;
    for (size_t sender = 0; sender < senderCount; ++sender)
        senders.emplace_back([&, sender] {
            for (int number = 1; number <= 50000; ++number)
                ring.put([&](Entry& entry) {
                    entry.sender = sender;
                    entry.numbers.fill(number);
                });
            ++finishedCount;
        });

    std::array<int, senderCount> lastNumbers{};
    while (finishedCount < senderCount)
        while (const auto entry = ring.take()) {
            const int number = entry->numbers.front();
            EXPECT_EQ(std::accumulate(entry->numbers.begin(), entry->numbers.end(), 0), 8 * number);
            // Gaps are allowed, since the ring overflows, but each sender's numbers must rise. The
            // first one passes because numbers start at 1 and the array at 0.
            EXPECT_GT(number, std::exchange(lastNumbers[entry->sender], number));
        }
    for (std::thread& sender : senders)
        sender.join();
}

} // namespace
