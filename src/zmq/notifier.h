// Publishers of single kinds of events. The notification interface owns and guards them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

class CBlockIndex;
class CTransaction;

// Logs a failure of the ZeroMQ library with its reason.
void zmqError(const char* message);

class CZMQAbstractNotifier
{
public:
    // Destroyed only after Shutdown.
    virtual ~CZMQAbstractNotifier() = default;

    template <typename Notifier>
    static std::unique_ptr<CZMQAbstractNotifier> Create()
    {
        return std::make_unique<Notifier>();
    }

    const std::string& GetType() const { return type; }
    void SetType(const std::string& value) { type = value; }
    const std::string& GetAddress() const { return address; }
    void SetAddress(const std::string& value) { address = value; }

    // After a failure errno has the reason.
    virtual bool Initialize(void* context) = 0;
    virtual void Shutdown() = 0;

    // False when the publisher no longer works. Callers of NotifyBlock hold cs_main.
    virtual bool NotifyBlock(const CBlockIndex*) { return true; }
    virtual bool NotifyTransaction(const CTransaction&) { return true; }
    virtual bool NotifyTransactionLock(const CTransaction&) { return true; }

protected:
    void* psocket = nullptr;
    std::string type;     // the option without "-zmq"
    std::string address;  // the endpoint
};

// Publishers with the same address share one socket, which the last of them closes.
class CZMQAbstractPublishNotifier : public CZMQAbstractNotifier
{
public:
    bool Initialize(void* context) override;
    void Shutdown() override;

protected:
    // Sends the topic, the body and the sequence number as one message.
    bool SendMessage(const char* command, const void* data, size_t size);

private:
    uint32_t nSequenceNumber = 0;  // messages sent so far
};

// Block and transaction hashes, sent in the byte order of their text.
class CZMQPublishHashBlockNotifier final : public CZMQAbstractPublishNotifier
{
public:
    bool NotifyBlock(const CBlockIndex* index) override;
};

class CZMQPublishHashTransactionNotifier final : public CZMQAbstractPublishNotifier
{
public:
    bool NotifyTransaction(const CTransaction& tx) override;
};

class CZMQPublishHashTransactionLockNotifier final : public CZMQAbstractPublishNotifier
{
public:
    bool NotifyTransactionLock(const CTransaction& tx) override;
};

// Whole blocks and transactions in their network form.
class CZMQPublishRawBlockNotifier final : public CZMQAbstractPublishNotifier
{
public:
    bool NotifyBlock(const CBlockIndex* index) override;
};

class CZMQPublishRawTransactionNotifier final : public CZMQAbstractPublishNotifier
{
public:
    bool NotifyTransaction(const CTransaction& tx) override;
};

class CZMQPublishRawTransactionLockNotifier final : public CZMQAbstractPublishNotifier
{
public:
    bool NotifyTransactionLock(const CTransaction& tx) override;
};
