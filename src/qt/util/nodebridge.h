// Carries the signals of node and wallet, which any thread emits, to the window thread.
#pragma once

#include <boost/signals2/connection.hpp>

#include <functional>
#include <memory>
#include <vector>

// A member of the object that listens, declared last so that it goes first. Made and closed on the
// thread that is to receive.
//
// Once it is closed no handler is running on another thread, none starts, and what was still on
// its way is dropped: handlers may capture `this`.
class NodeBridge
{
public:
    NodeBridge();
    ~NodeBridge() { close(); }
    NodeBridge(const NodeBridge&) = delete;
    NodeBridge& operator=(const NodeBridge&) = delete;

    // The handler runs later on the receiving thread, with copies of the arguments.
    template <typename Signal, typename Handler>
    void forward(Signal& signal, Handler handler)
    {
        listen(signal, [this, handler](const auto&... args) {
            post([handler, args...] { handler(args...); });
        });
    }

    // The handler runs on the emitting thread, which may hold locks: it waits for nothing, touches
    // no widget, and hands on with post().
    template <typename Signal, typename Handler>
    void listen(Signal& signal, Handler handler)
    {
        connections.push_back(signal.connect([gate = gate, handler](const auto&... args) {
            whileOpen(*gate, [&] { handler(args...); });
        }));
    }

    // For a signal with an answer. The handler runs on the receiving thread. The emitter waits for
    // it when mustWait(arguments) says so; otherwise, and once the bridge closes, it gets false.
    template <typename Signal, typename MustWait, typename Handler>
    void answer(Signal& signal, MustWait mustWait, Handler handler)
    {
        connections.push_back(signal.connect([gate = gate, mustWait, handler](const auto&... args) {
            return ask(
                *gate, [handler, args...] { return handler(args...); }, mustWait(args...));
        }));
    }

    // Queues work for the receiving thread. For handlers, and for threads that the owner joins
    // before it closes the bridge.
    void post(std::function<void()> work);

    // For good; waits for the handlers that other threads are in.
    void close();

private:
    struct Gate;

    static void whileOpen(Gate& gate, const std::function<void()>& work);
    static bool ask(Gate& gate, std::function<bool()> question, bool wait);

    // Shared with the connected functions: disconnecting does not wait for a call in progress.
    std::shared_ptr<Gate> gate;
    std::vector<boost::signals2::connection> connections;
};
