// A web server on this computer, for tests. It answers one request after the other.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <thread>

class TestServer {
public:
    // `answer` gets the request's lines and gives the whole answer; the connection then ends.
    explicit TestServer(std::function<std::string(const std::string& request)> answer)
        : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        if (bind(socket_, reinterpret_cast<sockaddr*>(&address), size) == 0 && listen(socket_, 8) == 0)
            getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
        url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
        thread_ = std::thread([this, answer = std::move(answer)] { serve(answer); });
    }
    TestServer(const TestServer&) = delete;
    ~TestServer() {
        shutdown(socket_, SHUT_RDWR);
        thread_.join();
        close(socket_);
    }

    std::string url;  // ends with "/"

    static std::string found(const std::string& body) {
        return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
    }

private:
    void serve(const std::function<std::string(const std::string&)>& answer) const {
        for (int client; (client = accept(socket_, nullptr, nullptr)) >= 0; close(client)) {
            std::string request;
            char bytes[4096];
            while (request.find("\r\n\r\n") == std::string::npos) {
                const ssize_t got = read(client, bytes, sizeof bytes);
                if (got <= 0) break;
                request.append(bytes, std::size_t(got));
            }
            const std::string all = answer(request);
            for (std::size_t sent = 0; sent < all.size();) {
                const ssize_t more = send(client, all.data() + sent, all.size() - sent, MSG_NOSIGNAL);
                if (more <= 0) break;
                sent += std::size_t(more);
            }
        }
    }

    int socket_;
    std::thread thread_;
};
