// A web server on this machine, for one request.
#pragma once

#include <string>
#include <thread>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

// Takes one connection, sends the reply, and then waits until the other side hangs up, or ends at once.
class LocalServer
{
public:
    explicit LocalServer(std::string reply, bool hangsUp = true) : m_socket(socket(AF_INET, SOCK_STREAM, 0))
    {
        sockaddr_in address{};
        socklen_t size = sizeof address;
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        const timeval patience{10, 0}; // for a client that gives up before it has connected
        setsockopt(m_socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        bind(m_socket, reinterpret_cast<sockaddr*>(&address), size);
        listen(m_socket, 1);
        getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &size);
        name = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
        m_thread = std::thread([=, this] {
            int peer = accept(m_socket, nullptr, nullptr);
            char piece[1000];
            ssize_t count;
            while (request.find("\r\n\r\n") == std::string::npos && (count = read(peer, piece, sizeof piece)) > 0)
                request.append(piece, size_t(count));
            send(peer, reply.data(), reply.size(), MSG_NOSIGNAL);
            while (!hangsUp && read(peer, piece, sizeof piece) > 0) {
            }
            close(peer);
        });
    }
    ~LocalServer() { wait(); }
    void wait()
    {
        if (!m_thread.joinable())
            return;
        m_thread.join();
        close(m_socket);
    }

    std::string name, request;

private:
    int m_socket;
    std::thread m_thread;
};
