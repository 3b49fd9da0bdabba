#include "qt/console/executor.h"

#include "qt/console/commandline.h"
#include "rpc/client.h"
#include "rpc/json/write.h"
#include "rpc/server.h"
#include "util/shutdown.h"

#include <stdexcept>
#include <utility>

namespace
{
UniValue Parameters(const std::vector<std::string>& words, bool secret)
{
    try {
        return RPCConvertValues(words.front(), {words.begin() + 1, words.end()});
    } catch (const std::runtime_error&) {
        // The error quotes the parameter.
        if (secret) throw std::runtime_error("Error parsing JSON:");
        throw;
    }
}

std::string ResultText(const UniValue& result)
{
    if (result.isNull()) return "";
    return result.isStr() ? result.get_str() : IndentJSON(WriteJSON(result));
}

std::string ErrorText(const UniValue& error)
{
    try {
        const int code = error["code"].get_int();
        return error["message"].get_str() + " (code " + std::to_string(code) + ")";
    } catch (const std::runtime_error&) {
        return error.write();
    }
}

ConsoleMessage Failure(const std::string& text)
{
    return {ConsoleCategory::Error, QString::fromStdString(text)};
}
}  // namespace

std::optional<ConsoleMessage> RunCommandLine(const QString& line)
{
    const std::string bytes = line.toStdString();
    std::vector<std::string> words;
    if (!parseCommandLine(words, bytes)) return Failure("Parse error: unbalanced ' or \"");
    if (words.empty()) return std::nullopt;
    if (AltersNewPassphrase(bytes)) {
        return Failure(
            "The new passphrase would lose a backslash or a quotation mark, so nothing "
            "was done. Put the whole passphrase between single quotes, or between "
            "double ones if it contains a single one.");
    }
    try {
        const UniValue parameters = Parameters(words, ConcealedCommand(bytes).has_value());
        const CRPCCommand* const command = tableRPC[words.front()];
        const std::string text = ResultText(tableRPC.execute(words.front(), parameters));
        return ConsoleMessage{ConsoleCategory::Reply, QString::fromStdString(text),
                              command->RevealsSecrets(parameters)};
    } catch (const UniValue& error) {
        return Failure(ErrorText(error));
    } catch (const std::exception& error) {
        return Failure(std::string("Error: ") + error.what());
    }
}

RPCExecutor::RPCExecutor()
{
    commandThread.setObjectName("kova-console");
    onCommandThread.moveToThread(&commandThread);
    commandThread.start();
}

RPCExecutor::~RPCExecutor()
{
    commandThread.quit();
    commandThread.wait();
}

void RPCExecutor::request(const QString& line)
{
    QMetaObject::invokeMethod(&onCommandThread, [this, line] {
        if (ShutdownRequested()) return;
        if (const auto message = RunCommandLine(line)) {
            QMetaObject::invokeMethod(this, [this, message] { Q_EMIT reply(*message); });
        }
    });
}
