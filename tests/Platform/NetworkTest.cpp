/*
 * Runs readUrl against a small HTTP server on the loopback interface and checks the status, bytes
 * and errors that come back. A test hands Server its raw replies, reads from the server's url and
 * may then look at the requests that the server's thread has collected. Replies go out in the
 * order of the list, one for each connection, so the calls of readUrl must come in that same
 * order.
 */
#include "Platform/Network.h"

#include "Platform/Threads.h"
#include "tests/Platform/TestFolder.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>

using namespace platform;
using namespace testing;

namespace {

// Answers each request on this machine with the next of the given replies, and keeps the requests.
class Server {
public:
    explicit Server(std::vector<std::string> replies) : _replies(std::move(replies)) {
        sockaddr_in address = {.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        bind(_socket, reinterpret_cast<sockaddr*>(&address), size);
        listen(_socket, 8);
        // The address was bound with port 0, which lets the system choose a free one; only
        // getsockname tells which.
        getsockname(_socket, reinterpret_cast<sockaddr*>(&address), &size);
        _port = ntohs(address.sin_port);
        _thread = Thread::start([this] { serve(); });
    }
    ~Server() {
        // Wakes a thread that still waits in accept because a test made fewer requests than there
        // are replies; accept then fails, serve returns and join can end.
        shutdown(_socket, SHUT_RDWR);
        _thread.join();
        close(_socket);
    }

    std::string url(const std::string& path = "/") const { return "http://127.0.0.1:" + std::to_string(_port) + path; }
    // Waits for the thread first, since it writes to _requests until it ends. With fewer requests
    // made than replies given, this would not return.
    const std::string& requests() {
        _thread.join();
        return _requests;
    }

private:
    void serve() {
        for (const std::string& reply : _replies) {
            const int client = accept(_socket, nullptr, nullptr);
            if (client < 0)
                return;
            char bytes[4096];
            const ssize_t length = recv(client, bytes, sizeof bytes, 0);
            // recv gives -1 on failure, which would be a huge number as a size, so it counts as no
            // bytes.
            _requests.append(bytes, static_cast<size_t>(std::max<ssize_t>(length, 0)));
            // The client may have hung up already, as over a reply that is too large; without the
            // flag SIGPIPE could end the whole test program.
            send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
            if (reply.empty())
                recv(client, bytes, sizeof bytes, 0); // says nothing until the other side gives up
            close(client);
        }
    }

    std::vector<std::string> _replies;
    std::string _requests;
    int _socket = socket(AF_INET, SOCK_STREAM, 0);
    int _port = 0;
    Thread _thread;
};

std::string page(const std::string& content, const std::string& status = "200 OK") {
    return "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(content.size()) + "\r\n\r\n" + content;
}

TEST(Network, APageComesFromItsSource) {
    Server server({page(std::string("a\0b", 3))});
    const NetworkReply reply = readUrl({.url = server.url("/news?a=b"), .agentText = "Orvo 1.0"});
    EXPECT_EQ(reply.error, 0) << reply.errorText;
    EXPECT_EQ(reply.status, 200);
    EXPECT_EQ(reply.bytes, std::string("a\0b", 3));
    EXPECT_THAT(server.requests(), AllOf(HasSubstr("GET /news?a=b "), HasSubstr("User-Agent: Orvo 1.0\r\n"),
                                         HasSubstr("Cache-Control: no-cache\r\n")));
}

TEST(Network, ARefusalComesWithItsPage) {
    Server server({page("not here", "404 Not Found")});
    const NetworkReply reply = readUrl({.url = server.url()});
    EXPECT_EQ(reply.error, 0);
    EXPECT_EQ(reply.status, 404);
    EXPECT_EQ(reply.bytes, "not here");
}

TEST(Network, WhatDoesNotComeWholeIsAnError) {
    // The header still promises 9 bytes, but only 8 follow before the connection closes.
    const std::string cut = page("123456789").substr(0, page("123456789").size() - 1);
    Server server({cut, page("123456789"), page("123456789"), ""});
    const NetworkReply replies[] = {
        readUrl({.url = server.url()}),
        readUrl({.url = server.url(), .largestReply = 8}),
        readUrl({.url = server.url(), .largestReply = 9}),
        readUrl({.url = server.url(), .timeout = Milliseconds(50)}),
    };
    // Index 2 is left out because it succeeds: 9 bytes just fit a largestReply of 9, while a limit
    // of 8 refuses them.
    for (const int index : {0, 1, 3}) {
        EXPECT_NE(replies[index].error, 0) << index;
        EXPECT_NE(replies[index].errorText, "") << index;
        EXPECT_EQ(replies[index].bytes, "") << index;
    }
    EXPECT_EQ(replies[2].bytes, "123456789");
}

TEST(Network, OnlyTheUserMayNameAFile) {
    const TestFolder folder;
    const std::string url = "file://" + folder.write("secret", "x");
    EXPECT_EQ(readUrl({.url = url}).bytes, "x");
    // The file that could be read when named directly must not be reached through a server's
    // redirection.
    Server server({"HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + url + "\r\n\r\n"});
    EXPECT_NE(readUrl({.url = server.url()}).error, 0);
    for (const char* other : {"ftp://127.0.0.1/", "gopher://127.0.0.1/", "", "file:///missing"})
        EXPECT_NE(readUrl({.url = other}).error, 0) << other;
}

} // namespace
