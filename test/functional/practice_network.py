"""What scripts/run starts: the tests' masternode network on the real clock, and a wallet on it.

    practice_network.py kova-qt | kovad

Everything lives in a temporary folder and ends with the wallet, with Ctrl+C or with SIGTERM.
"""
import contextlib
import json
import os
import pathlib
import shlex
import signal
import sys
import tempfile
import time

import framework
from desktop import KOVA_QT_LOWHEIGHTS
from framework import wait_until
from masternode_network import SLOT, MasternodeNetwork, Stage

STEPS = {Stage.FUNDED: "Mining the first coins and paying six collaterals",
         Stage.SYNCED: "Starting the other nodes",
         Stage.ENABLED: "Starting the masternodes",
         Stage.PRODUCING: "Mining up to the height from which the masternodes produce"}
CONFIRMATIONS = 30  # that Quicklock asks of a coin, in produced blocks
# The steps take 2,100 s of the network's clock at most, and those blocks follow.
HEAD_START = 2100 + (CONFIRMATIONS + 6) * SLOT
COINS = [500] * 10
ENDINGS = (signal.SIGINT, signal.SIGTERM, signal.SIGHUP)


def processes_naming(path):
    """Found by their arguments, since a window that restarts itself is no child of ours."""
    found = []
    for process in pathlib.Path("/proc").glob("[0-9]*"):
        with contextlib.suppress(OSError):
            if b"\0-datadir=" + os.fsencode(path) in (process / "cmdline").read_bytes():
                found.append(int(process.name))
    return found


def end_processes(root):
    for ending in ENDINGS:
        signal.signal(ending, signal.SIG_IGN)
    while processes := processes_naming(root):
        for process in processes:
            with contextlib.suppress(ProcessLookupError):
                os.kill(process, signal.SIGKILL)
        time.sleep(0.05)


def build_network(host):
    """Gives the network and the user's node."""
    net = MasternodeNetwork(host, start_time=int(time.time()) - HEAD_START,
                            args=["-rpcallowip=127.0.0.1", "-rpcbind=127.0.0.1", "-upnp=0"])
    user = net.add_node("-server", "-keypool=200", "-createwalletbackups=1", start=False)
    for stage, text in STEPS.items():
        print(text)
        net.bring_to(stage)

    print("Filling your wallet and producing blocks up to the present")
    payments = {user.getnewaddress("Practice coins"): amount for amount in COINS}
    net.wait_for_transaction(net.controller.sendmany("", payments))
    net.produce(CONFIRMATIONS)
    while net.time + 2 * SLOT < time.time():
        net.produce()
    net.use_real_clock()
    return net, user


def open_window(net, user):
    print("Opening the window")
    user.stop()
    settings = net.host.root / "settings"
    (settings / "Kova").mkdir(parents=True)
    (settings / "Kova/Kova-Qt-testnet.conf").write_text("[General]\nfShowMasternodesTab=true\n")
    # A window that is killed leaves its socket for kova: links in TMPDIR.
    user.env.update(XDG_CONFIG_HOME=str(settings), TMPDIR=str(net.host.root))
    user.args[0] = KOVA_QT_LOWHEIGHTS
    user.launch()

    def synchronised():
        assert user.process.poll() is None, f"the window ended: {user.stderr()}"
        with contextlib.suppress(OSError, ValueError, framework.RPCError):
            return user.mnsync("status")["IsSynced"]

    wait_until(synchronised, "the window")


def introduce(net, user):
    friend = net.controller.getnewaddress()
    cookie = shlex.quote(str(user.chaindir / ".cookie"))
    request = json.dumps({"method": "sendtoaddress", "params": [friend, 1.5]})
    print(f"""
This is a practice network on this machine alone. Its coins are worth nothing, and all of it is gone
when you close the window or press Ctrl+C. Six masternodes produce a block every {SLOT} seconds.
Your wallet holds {sum(COINS):,} tKOVA.

Somebody else's address, to pay to:
  {friend}

To pay it from a terminal:
  curl --noproxy '*' -K <(sed 's/.*/user = "&"/' {cookie}) --data '{request}' http://127.0.0.1:{user.rpcport}/
""")


def main(program):
    for ending in ENDINGS:
        signal.signal(ending, lambda *_: sys.exit(0))
    with contextlib.ExitStack() as resources:
        root = resources.enter_context(tempfile.TemporaryDirectory(prefix="kova-practice-"))
        resources.callback(end_processes, root)
        host = framework.Host()
        host.settle(root, resources)
        net, user = build_network(host)
        if program == "kova-qt":
            open_window(net, user)
        introduce(net, user)
        user.process.wait()
        while processes_naming(user.datadir):
            time.sleep(0.5)


if __name__ == "__main__":
    main(sys.argv[1])
