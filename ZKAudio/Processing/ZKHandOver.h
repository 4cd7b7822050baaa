#pragma once

#include <atomic>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

// How the editing side and the audio thread meet: the only way by which anything passes from one to the other.
//
// The audio thread never waits, allocates or frees here. What it no longer needs goes back to the editing side, which
// frees it at its next call. The editing side is one thread at a time.

/// A value that the editing side replaces whole while the audio thread reads it.
///
///     struct Routing { std::vector<ZKRef<ZKAudioMixerTrack>> tracks; };
///     ZKPublished<Routing> _routing;
///
///     _routing.change([&](Routing& next) { next.tracks.push_back(track); });   // editing side
///     auto routing = _routing.read();                                          // audio thread, for one buffer
///
/// What may only happen when nobody reads a version any more, such as stopping a processor that was taken out, is the
/// work of the version's destructor. It runs on the editing side.
template <class T>
class ZKPublished {
public:
    explicit ZKPublished(T first = T()) : _current(new T(std::move(first))) {}
    ~ZKPublished() { delete _current.load(); }
    ZKPublished(const ZKPublished&) = delete;
    ZKPublished& operator=(const ZKPublished&) = delete;

    // -- Editing side

    const T& get() const { return *_current.load(std::memory_order_relaxed); }

    void set(T next) {
        _retired.emplace_back(_current.exchange(new T(std::move(next))));
        collect();
    }

    /// Publishes a copy with the changes that the function makes.
    template <class Change>
    void change(Change&& change) {
        T next = get();
        change(next);
        set(std::move(next));
    }

    /// Frees the versions that nobody reads any more. Worth a call where old versions hold much memory.
    void collect() {
        // A reader that comes after this test finds the present version.
        if (_readerCount.load() == 0)
            _retired.clear();
    }

    /// True while a version that was replaced may still be read.
    bool hasRetired() const { return !_retired.empty(); }

    // -- Audio thread

    /// Keeps one version in place for as long as it lives.
    class Reader {
    public:
        ~Reader() { _published._readerCount.fetch_sub(1); }
        Reader(const Reader&) = delete;
        Reader& operator=(const Reader&) = delete;

        const T& operator*() const noexcept { return *_version; }
        const T* operator->() const noexcept { return _version; }

    private:
        friend class ZKPublished;
        explicit Reader(const ZKPublished& published) noexcept : _published(published) {
            _published._readerCount.fetch_add(1);
            _version = _published._current.load();
        }

        const ZKPublished& _published;
        const T* _version;
    };

    Reader read() const noexcept { return Reader(*this); }

private:
    std::atomic<T*> _current;
    mutable std::atomic<int32_t> _readerCount{0};
    std::vector<std::unique_ptr<T>> _retired;
};

/// Letters from the editing side to the audio thread, which takes them in the order in which they were sent. Any thread
/// but the audio thread may send.
///
/// A letter goes back when the audio thread has done with it, and so it can bring an answer: the audio thread writes
/// into the content, and the sender reads it in `collect`. Recorded sound travels so, in buffers that were sent empty.
template <class T>
class ZKMailbox {
    struct Letter {
        T content;
        Letter* next;
    };

public:
    ZKMailbox() = default;
    ~ZKMailbox() {
        freeAll(_sent.exchange(nullptr));
        freeAll(_read.exchange(nullptr));
    }
    ZKMailbox(const ZKMailbox&) = delete;
    ZKMailbox& operator=(const ZKMailbox&) = delete;

    // -- Editing side

    void send(T content) {
        collect();
        sendMore(std::move(content));
    }

    /// While there are letters whose answers somebody waits for.
    void sendMore(T content) { push(_sent, new Letter{std::move(content), nullptr}); }

    /// Frees the letters that have come back.
    void collect() { freeAll(_read.exchange(nullptr, std::memory_order_acquire)); }

    /// Hands the function the contents of the letters that have come back, in the order in which they came. Those for
    /// which it answers true are sent once more; the others, and all if it answers nothing, are freed.
    ///
    /// `send` frees letters unread: whoever waits for answers lets his letters go to and fro, and uses `sendMore`.
    template <class Receive>
    void collect(Receive&& receive) {
        Letter* letters = reverse(_read.exchange(nullptr, std::memory_order_acquire));
        try {
            while (letters) {
                const bool isSentAgain = answersTrue(receive, letters->content);
                Letter* letter = std::exchange(letters, letters->next);
                if (isSentAgain)
                    push(_sent, letter);
                else
                    delete letter;
            }
        } catch (...) {
            freeAll(letters);
            throw;
        }
    }

    // -- Audio thread

    /// Letters that the audio thread holds on to, for one buffer perhaps. They go back when this object ends or is
    /// given others. The mailbox must live longer.
    class Letters {
    public:
        class Iterator {
        public:
            using value_type = T;
            using difference_type = std::ptrdiff_t;

            Iterator() = default;
            explicit Iterator(Letter* letter) noexcept : _letter(letter) {}

            T& operator*() const noexcept { return _letter->content; }
            Iterator& operator++() noexcept {
                _letter = _letter->next;
                return *this;
            }
            void operator++(int) noexcept { ++*this; }
            bool operator==(std::default_sentinel_t) const noexcept { return !_letter; }

        private:
            Letter* _letter = nullptr;
        };

        Letters() = default;
        Letters(Letters&& other) noexcept : _mailbox(other._mailbox), _first(std::exchange(other._first, nullptr)) {}
        Letters& operator=(Letters&& other) noexcept {
            if (this != &other) {
                giveBack();
                _mailbox = other._mailbox;
                _first = std::exchange(other._first, nullptr);
            }
            return *this;
        }
        ~Letters() { giveBack(); }

        Iterator begin() const noexcept { return Iterator(_first); }
        std::default_sentinel_t end() const noexcept { return {}; }
        bool isEmpty() const noexcept { return !_first; }

        /// The first one goes back, and the next one is the first.
        void giveBackFirst() noexcept { push(_mailbox->_read, std::exchange(_first, _first->next)); }

    private:
        friend class ZKMailbox;
        Letters(ZKMailbox* mailbox, Letter* first) noexcept : _mailbox(mailbox), _first(first) {}

        void giveBack() noexcept {
            while (_first)
                giveBackFirst();
        }

        ZKMailbox* _mailbox = nullptr;
        Letter* _first = nullptr;
    };

    /// All letters that have come since the last call.
    Letters take() noexcept {
        if (isEmpty())
            return Letters();
        return Letters(this, reverse(_sent.exchange(nullptr, std::memory_order_acquire)));
    }

    /// Hands every letter to the function, which must not keep the content beyond the call unless it copies it.
    template <class Receive>
    void receive(Receive&& receive) noexcept {
        for (T& content : take())
            receive(content);
    }

    bool isEmpty() const noexcept { return !_sent.load(std::memory_order_relaxed); }

private:
    static void push(std::atomic<Letter*>& pile, Letter* letter) noexcept {
        letter->next = pile.load(std::memory_order_relaxed);
        while (
            !pile.compare_exchange_weak(letter->next, letter, std::memory_order_release, std::memory_order_relaxed)) {
        }
    }

    static Letter* reverse(Letter* pile) noexcept {
        Letter* reversed = nullptr;
        while (pile) {
            Letter* next = pile->next;
            pile->next = reversed;
            reversed = pile;
            pile = next;
        }
        return reversed;
    }

    template <class Receive>
    static bool answersTrue(Receive& receive, T& content) {
        if constexpr (std::is_void_v<std::invoke_result_t<Receive&, T&>>) {
            receive(content);
            return false;
        } else {
            return receive(content);
        }
    }

    static void freeAll(Letter* pile) {
        while (pile)
            delete std::exchange(pile, pile->next);
    }

    std::atomic<Letter*> _sent{nullptr};
    std::atomic<Letter*> _read{nullptr};
};

/// Places, made beforehand, in which contents wait until one thread takes them. The mailbox cannot do this: here the
/// audio thread may send as well as take, and so nobody makes or frees anything.
///
/// When so many wait that the ring is full, the oldest goes for each new one.
template <class T, uint32_t capacity>
class ZKRing {
    /// The turn tells whose the place is. With the number of a content it is free for that one, and with one more that
    /// content is there. Who counts a content as put or taken has its place to himself, until he moves the turn on.
    struct Place {
        std::atomic<uint32_t> turn;
        T content;
    };

public:
    /// There is a second place for each content that may wait, so that nobody needs one which is still being read.
    static constexpr uint32_t placeCount = 2 * capacity;
    static_assert(std::has_single_bit(placeCount), "or the places get out of step when the numbers wrap");

    ZKRing() : _places(placeCount) {
        for (uint32_t number = 0; number < placeCount; ++number)
            _places[number].turn = number;
    }

    // -- Any thread

    /// Lets the function fill the next place, where it finds an older content. It is not called, and nothing is sent,
    /// if somebody has been busy at that place for a whole round.
    template <class Fill>
    void put(Fill&& fill) noexcept {
        put(fill, [](const T&) {});
    }
    /// The second function is told of each content that goes.
    template <class Fill, class Drop>
    void put(Fill&& fill, Drop&& drop) noexcept {
        while (isFull()) {
            const Taken oldest = take();
            if (!oldest)
                break;
            drop(*oldest);
        }
        if (Place* place = claim(_putCount, 0)) {
            fill(place->content);
            place->turn.fetch_add(1, std::memory_order_release);
        }
    }

    // -- The thread that takes

    /// A content that was taken, or none. Its place is free again when this object ends. The ring must live longer.
    class Taken {
    public:
        Taken(Taken&& other) noexcept : _place(std::exchange(other._place, nullptr)) {}
        Taken& operator=(Taken&& other) noexcept {
            std::swap(_place, other._place);
            return *this;
        }
        ~Taken() {
            if (_place)
                _place->turn.fetch_add(placeCount - 1, std::memory_order_release);
        }

        explicit operator bool() const noexcept { return _place; }
        T& operator*() const noexcept { return _place->content; }
        T* operator->() const noexcept { return &_place->content; }

    private:
        friend class ZKRing;
        explicit Taken(Place* place) noexcept : _place(place) {}

        Place* _place;
    };

    /// The oldest content.
    Taken take() noexcept { return Taken(claim(_takenCount, 1)); }

private:
    // Signed, since others go on while the two are read.
    bool isFull() const noexcept {
        return static_cast<int32_t>(_putCount - _takenCount) >= static_cast<int32_t>(capacity);
    }

    /// Counts the next content and answers its place; null when it is not that content's turn yet.
    Place* claim(std::atomic<uint32_t>& count, uint32_t turnAhead) noexcept {
        uint32_t number = count.load(std::memory_order_relaxed);
        while (true) {
            Place& place = _places[number % placeCount];
            const uint32_t turn = place.turn.load(std::memory_order_acquire);
            const int32_t lead = static_cast<int32_t>(turn - (number + turnAhead));
            if (lead < 0)
                return nullptr;
            if (lead > 0) // another thread has just counted this one
                number = count.load(std::memory_order_relaxed);
            else if (count.compare_exchange_weak(number, number + 1, std::memory_order_relaxed))
                return &place;
        }
    }

    std::vector<Place> _places;
    std::atomic<uint32_t> _putCount{0};
    std::atomic<uint32_t> _takenCount{0};
};
