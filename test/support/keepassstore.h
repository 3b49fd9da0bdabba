// A KeePass password store that answers as the test says.
#pragma once

#include "util/args.h"
#include "util/strencodings.h"
#include "wallet/keys/crypter.h"
#include "wallet/keys/keepass.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>
#include <univalue.h>

#include <functional>
#include <list>
#include <string>
#include <thread>
#include <utility>
#include <vector>

namespace keepasstest
{

// The shared key, and the start value of each reply.
inline const SecureString KEY(32, 'k');
inline const std::string NONCE(16, 'n');

inline std::string Encrypted(const std::string& text)
{
    std::string cipher;
    EXPECT_TRUE(EncryptAES256(KEY, SecureString(text), NONCE, cipher));
    return EncodeBase64(cipher);
}

inline std::string Reply(const std::string& more = "", bool success = true)
{
    return std::string("{\"Success\":") + (success ? "true" : "false") +
           ",\"RequestType\":\"x\",\"Nonce\":\"" + EncodeBase64(NONCE) + "\"" + more + "}";
}

inline std::string Entry(const std::string& password, const std::string& login = "kova")
{
    return "{\"Uuid\":\"" + Encrypted("id of " + password) + "\",\"Name\":\"" +
           Encrypted("wallet") + "\",\"Login\":\"" + Encrypted(login) + "\",\"Password\":\"" +
           Encrypted(password) + "\"}";
}

inline std::string Entries(const std::vector<std::string>& entries)
{
    std::string list;
    for (const std::string& entry : entries) list += (list.empty() ? "" : ",") + entry;
    return Reply(",\"Entries\":[" + list + "]");
}

inline std::string Logins(const std::vector<std::string>& passwords)
{
    std::vector<std::string> entries;
    for (const std::string& password : passwords) entries.push_back(Entry(password));
    return Entries(entries);
}

// Answers one connection after the other as it is told, and keeps what it was asked.
class Store
{
public:
    struct Answer {
        std::string body;
        int status = 200;
        // Takes the place of the body when it depends on what was asked so far.
        std::function<std::string(const std::vector<std::string>& requests)> make = nullptr;
    };

    // Before each answer it calls the function.
    explicit Store(
        std::list<Answer> answers, const std::function<void()>& whenAsked = [] {})
        : listener(socket(AF_INET, SOCK_STREAM, 0)),
          answers(std::move(answers)),
          whenAsked(whenAsked)
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
        EXPECT_EQ(listen(listener, 5), 0);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
        SetArg("-keepassport", std::to_string(ntohs(address.sin_port)));
        thread = std::thread([this] {
            for (const Answer& answer : this->answers) Serve(answer);
        });
    }
    ~Store() { Finish(); }

    // Everything that was asked, once the last answer is given.
    const std::vector<std::string>& Finish()
    {
        if (thread.joinable()) thread.join();
        close(std::exchange(listener, -1));
        return requests;
    }

    // A member of a request; those that are encrypted in the clear.
    std::string Member(size_t request, const std::string& name)
    {
        const std::string& text = Finish().at(request);
        UniValue json;
        EXPECT_TRUE(json.read(text.substr(text.find("\r\n\r\n") + 4)));
        const std::string value = json[name].isNull() ? "missing" : json[name].get_str();
        // It is sent as it is, and one random key in 256 would pass for a cipher text.
        if (name == "Key") return value;
        SecureString plain;
        if (DecryptAES256(KEY, DecodeBase64(value), DecodeBase64(json["Nonce"].get_str()), plain)) {
            return std::string(plain.view());
        }
        return value;
    }

private:
    void Serve(const Answer& answer)
    {
        const int connection = accept(listener, nullptr, nullptr);
        std::string request;
        char part[4096];
        size_t expected = std::string::npos;
        while (request.size() < expected) {
            const ssize_t size = recv(connection, part, sizeof(part), 0);
            if (size <= 0) break;
            request.append(part, size);
            const size_t end = request.find("\r\n\r\n");
            const size_t length = request.find("Content-Length: ");
            if (end != std::string::npos && length != std::string::npos) {
                expected = end + 4 + atoi(request.substr(length + 16));
            }
        }
        requests.push_back(request);
        whenAsked();
        const std::string body = answer.make ? answer.make(requests) : answer.body;
        const std::string reply = "HTTP/1.1 " + std::to_string(answer.status) +
                                  " X\r\nContent-Length: " + std::to_string(body.size()) +
                                  "\r\n\r\n" + body;
        send(connection, reply.data(), reply.size(), MSG_NOSIGNAL);
        close(connection);
    }

    int listener;
    const std::list<Answer> answers;
    const std::function<void()> whenAsked;
    std::vector<std::string> requests;
    std::thread thread;
};

// What the program needs to ask the store.
class Options
{
public:
    Options()
    {
        SetArg("-keepasskey", std::string(EncodeBase64Secure(KEY).view()));
        SetArg("-keepassid", "association");
        SetArg("-keepassname", "entry");
    }
    ~Options()
    {
        for (const char* name : {"-keepasskey", "-keepassid", "-keepassname", "-keepassport"}) {
            EraseArg(name);
        }
    }
    Options(const Options&) = delete;
    Options& operator=(const Options&) = delete;
};

}  // namespace keepasstest
