// One HTTP request within a fixed time.
#include "platform/own.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <ctime>
#include <memory>
#include <netdb.h>
#include <poll.h>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace
{

class Deadline
{
public:
    explicit Deadline(int ms) : m_end(Clock::now() + std::chrono::milliseconds(ms)) {}
    int left() const // milliseconds, 0 when it has passed
    {
        auto left = std::chrono::ceil<std::chrono::milliseconds>(m_end - Clock::now()).count();
        return int(std::max<int64_t>(left, 0));
    }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point m_end;
};

// A name being looked up. The lookup can't be broken off: one that outlives its limit ends by itself and needs its
// record until then.
struct Lookup {
    std::string host, port;
    addrinfo hints{};
    gaicb request{};
    ~Lookup()
    {
        if (request.ar_result)
            freeaddrinfo(request.ar_result);
    }
};

int lookUp(Lookup& lookup, const Deadline& deadline)
{
    lookup.hints.ai_socktype = SOCK_STREAM;
    lookup.request.ar_name = lookup.host.c_str();
    lookup.request.ar_service = lookup.port.c_str();
    lookup.request.ar_request = &lookup.hints;
    gaicb* list[] = {&lookup.request};
    if (getaddrinfo_a(GAI_NOWAIT, list, 1, nullptr))
        return EAGAIN;
    while (gai_error(&lookup.request) == EAI_INPROGRESS) {
        int left = deadline.left();
        if (!left)
            return ETIMEDOUT;
        timespec wait = {left / 1000, left % 1000 * 1000000L};
        gai_suspend(list, 1, &wait);
    }
    return gai_error(&lookup.request) ? EHOSTUNREACH : 0;
}

class Connection
{
public:
    ~Connection() { disconnect(); }

    int connect(const addrinfo& address, const Deadline& deadline)
    {
        disconnect();
        m_socket = socket(address.ai_family, address.ai_socktype | SOCK_NONBLOCK | SOCK_CLOEXEC, address.ai_protocol);
        if (m_socket < 0)
            return errno;
        if (!::connect(m_socket, address.ai_addr, address.ai_addrlen))
            return 0;
        int error = errno == EINPROGRESS ? wait(POLLOUT, deadline) : errno;
        socklen_t size = sizeof error;
        if (!error)
            getsockopt(m_socket, SOL_SOCKET, SO_ERROR, &error, &size);
        return error;
    }

    int send(std::string_view data, const Deadline& deadline)
    {
        while (!data.empty()) {
            if (int error = wait(POLLOUT, deadline))
                return error;
            ssize_t sent = ::send(m_socket, data.data(), data.size(), MSG_NOSIGNAL);
            if (sent < 0 && errno != EAGAIN && errno != EINTR)
                return errno;
            data.remove_prefix(std::max<ssize_t>(sent, 0));
        }
        return 0;
    }

    // Reads until the other side has ended, or `limit` bytes are there.
    int receive(std::string& out, size_t limit, const Deadline& deadline)
    {
        char piece[4096];
        while (out.size() < limit) {
            if (int error = wait(POLLIN, deadline))
                return error;
            ssize_t got = recv(m_socket, piece, std::min(sizeof piece, limit - out.size()), 0);
            if (!got)
                return 0;
            if (got < 0 && errno != EAGAIN && errno != EINTR)
                return errno;
            out.append(piece, std::max<ssize_t>(got, 0));
        }
        return 0;
    }

private:
    int wait(short event, const Deadline& deadline)
    {
        for (;;) {
            pollfd watched = {m_socket, event, 0};
            int left = deadline.left();
            int ready = left ? poll(&watched, 1, left) : 0;
            if (ready > 0)
                return 0;
            if (!left)
                return ETIMEDOUT;
            if (ready < 0 && errno != EINTR)
                return errno;
        }
    }
    void disconnect()
    {
        if (m_socket >= 0)
            close(m_socket);
        m_socket = -1;
    }

    int m_socket = -1;
};

}

int plat::httpGet(const char* server, const char* path, const char* agent, int timeoutMs, char* out, int size,
                  int* length)
{
    static const size_t longestHeader = 16384;
    static auto& abandoned = *new std::vector<std::unique_ptr<Lookup>>;
    Deadline deadline(timeoutMs);
    *length = 0;

    auto lookup = std::make_unique<Lookup>();
    lookup->host = server;
    size_t colon = lookup->host.find(':');
    lookup->port = colon == std::string::npos ? "80" : lookup->host.substr(colon + 1);
    lookup->host.resize(std::min(colon, lookup->host.size()));
    int error = lookup->host.empty() ? EINVAL : lookUp(*lookup, deadline);
    if (error) {
        if (error == ETIMEDOUT)
            abandoned.push_back(std::move(lookup));
        return error;
    }

    Connection connection;
    error = EHOSTUNREACH;
    for (const addrinfo* address = lookup->request.ar_result; address && error; address = address->ai_next)
        error = connection.connect(*address, deadline);
    if (!error)
        error = connection.send(std::string("GET ") + path + " HTTP/1.0\r\nHost: " + server +
                                    "\r\nUser-Agent: " + agent + "\r\n\r\n",
                                deadline);
    if (error)
        return error;

    // The header first, then as much of the body as there is room for.
    std::string reply;
    error = connection.receive(reply, longestHeader, deadline);
    size_t headerEnd = reply.find("\r\n\r\n");
    if (headerEnd == std::string::npos || reply.compare(0, 5, "HTTP/") || reply.find(" 200") != 8)
        return error;
    reply.erase(0, headerEnd + 4);
    size_t room = size_t(std::max(size - 1, 0));
    if (!error && reply.size() < room)
        error = connection.receive(reply, room, deadline);
    *length = int(std::min(reply.size(), room));
    memcpy(out, reply.data(), *length);
    return error;
}
