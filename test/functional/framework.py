"""Starts real nodes for the tests of this folder.

A file NAME_test.py holds unittest classes derived from NodeTest and ends with framework.main(). All
files run in parallel, so every node has a directory and ports of its own. Needs the standard library
only. With KOVA_KEEP=DIR a test that fails leaves a copy of its nodes' files there.
"""
import base64
import contextlib
import functools
import http.client
import itertools
import json
import os
import pathlib
import random
import re
import shutil
import signal
import socket
import subprocess
import sys
import tempfile
import time
import unittest

BUILD = pathlib.Path(__file__).resolve().parents[2] / "build"
KOVAD = os.environ.get("KOVAD", str(BUILD / "bin/kovad"))
# The same program with switch heights that a test chain reaches.
KOVAD_LOWHEIGHTS = os.environ.get("KOVAD_LOWHEIGHTS", str(BUILD / "bin/kovad-lowheights"))

CRASHES = (signal.SIGABRT, signal.SIGSEGV, signal.SIGBUS, signal.SIGFPE, signal.SIGILL)
SANITIZED = "LSAN_OPTIONS" in os.environ or "TSAN_OPTIONS" in os.environ
# Seconds in which a healthy node answers even on a busy machine.
TIMEOUT = 300 if SANITIZED else 60
os.environ["no_proxy"] = "127.0.0.1"  # urllib asks the user's proxy otherwise
IDLE = 10  # seconds after which a connection is not used again


def assert_no_reports(outputs):
    """Fails when a sanitizer has written to one of the files."""
    for output in outputs:
        text = output.read_text(errors="replace")
        assert not re.search("Sanitizer:|: runtime error: ", text), f"{output.name}: {text}"


def wait_until(condition, what, timeout=TIMEOUT, step=0.05):
    """Waits for the condition and gives its value."""
    deadline = time.monotonic() + timeout
    while not (value := condition()):
        if time.monotonic() > deadline:
            raise TimeoutError(f"waited {timeout} seconds for {what}")
        time.sleep(step)
    return value


def reserve_port(reservations):
    """A free port. The UDP socket of the same number tells other tests that it is taken, and the TCP
    socket keeps the system from using it for an outgoing connection. It does not listen, so a
    program can.
    """
    while True:
        port = random.randrange(20000, 32000)
        with contextlib.ExitStack() as sockets, contextlib.suppress(OSError):
            for kind in (socket.SOCK_DGRAM, socket.SOCK_STREAM):
                mark = sockets.enter_context(socket.socket(socket.AF_INET, kind))
                if kind == socket.SOCK_STREAM:
                    mark.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
                mark.bind(("127.0.0.1", port))
            reservations.push(sockets.pop_all())
            return port


def files_with(folder, data):
    """Those below the folder that hold these bytes. A node that runs there may remove some."""
    found = []
    for path in folder.rglob("*"):
        with contextlib.suppress(FileNotFoundError):
            if path.is_file() and data in path.read_bytes():
                found.append(path)
    return found


class RPCError(Exception):
    def __init__(self, error):
        super().__init__(f"{error['message']} ({error['code']})")
        self.code = error["code"]
        self.message = error["message"]


class Node:
    """One data directory and the program that runs on it, if any."""

    def __init__(self, datadir, port, rpcport, program, args, env=None):
        self.datadir = datadir
        self.port = port
        self.rpcport = rpcport
        self.args = [program, "-regtest", f"-datadir={datadir}", f"-port={port}",
                     f"-rpcport={rpcport}", "-keypool=5", "-createwalletbackups=0",
                     f"-bind=127.0.0.1:{port}", "-listenonion=0", "-dnsseed=0", *args]
        self.env = dict(env or {})  # on top of this process's, at every start
        self.chaindir = datadir / "regtest"
        self.output = datadir.with_name(datadir.name + ".output")
        self.process = None
        self.connection = None
        self.last_call = 0
        self.ids = itertools.count()

    def launch(self, *args):
        """Starts the program without waiting until it is ready."""
        assert self.process is None or self.process.poll() is not None, "it runs already"
        if self.process:
            assert_no_reports([self.output])
        with open(self.output, "w") as output:
            self.process = subprocess.Popen([*self.args, *args], stdout=output, stderr=output,
                                            env={**os.environ, **self.env})

    def start(self, *args):
        self.launch(*args)
        self.wait_until_ready()

    def wait_until_ready(self, timeout=TIMEOUT):
        def ready():
            if self.process.poll() is not None:
                raise AssertionError(f"it ended with {self.process.returncode}: {self.stderr()}")
            return f" kovad is up as process {self.process.pid}\n" in self.log()

        wait_until(ready, "the start", timeout)

    def wait(self, timeout=TIMEOUT):
        """Waits for the end of the program and gives its exit code."""
        self.disconnect()
        return self.process.wait(timeout)

    def stop(self):
        self.process.send_signal(signal.SIGTERM)
        code = self.wait()
        assert code == 0, f"it ended with {code}: {self.stderr()}"

    def kill(self):
        self.process.kill()
        self.wait()

    def restart(self, *args):
        self.stop()
        self.start(*args)

    def log(self):
        path = self.chaindir / "debug.log"
        return path.read_text(errors="replace") if path.exists() else ""

    def memory(self, field="VmRSS"):
        """What the program takes, in megabytes."""
        status = pathlib.Path(f"/proc/{self.process.pid}/status").read_text()
        return int(status.split(f"{field}:")[1].split()[0]) // 1024

    def peak_memory(self):
        """The most that it ever took."""
        return self.memory("VmHWM")

    def writable_memory(self):
        """What the program could still tell somebody who reads its memory."""
        parts = []
        with open(f"/proc/{self.process.pid}/mem", "rb", buffering=0) as memory:
            for line in pathlib.Path(f"/proc/{self.process.pid}/maps").read_text().splitlines():
                place, rights = line.split()[:2]
                start, end = (int(part, 16) for part in place.split("-"))
                if rights.startswith("rw"):
                    with contextlib.suppress(OSError):
                        memory.seek(start)
                        parts.append(memory.read(end - start))
        return b"\0".join(parts)

    def stderr(self):
        return self.output.read_text(errors="replace")

    def disconnect(self):
        if self.connection:
            self.connection.close()
        self.connection = None

    def call(self, method, *params):
        """Runs a command. node.getblockcount() is the same as node.call("getblockcount")."""
        # The node closes what stays idle.
        if time.monotonic() - self.last_call > IDLE:
            self.disconnect()
        if not self.connection:
            self.connection = http.client.HTTPConnection("127.0.0.1", self.rpcport, timeout=TIMEOUT)
        credentials = base64.b64encode((self.chaindir / ".cookie").read_bytes()).decode()
        request = {"id": next(self.ids), "method": method, "params": params}
        try:
            self.connection.request("POST", "/", json.dumps(request),
                                    {"Authorization": f"Basic {credentials}"})
            response = self.connection.getresponse()
            body = response.read()
            # So a node that is ending turns a request away.
            if response.getheader("Content-Type") != "application/json":
                raise http.client.HTTPException(f"{response.status} {body[:100]}")
        except (http.client.HTTPException, OSError):
            self.disconnect()
            raise
        self.last_call = time.monotonic()
        reply = json.loads(body)
        if reply["error"]:
            raise RPCError(reply["error"])
        return reply["result"]

    def __getattr__(self, method):
        if method.startswith("_"):
            raise AttributeError(method)
        return lambda *params: self.call(method, *params)


class Host:
    """Gives nodes their directories under a root, and ports that `resources` keeps reserved."""

    def settle(self, root, resources):
        self.root = pathlib.Path(root).absolute()
        self.resources = resources
        self.nodes = []

    def node(self, *args, program=KOVAD, env=None):
        """A new node, not started yet. The arguments go with every start."""
        datadir = self.root / f"node{len(self.nodes)}"
        datadir.mkdir()
        node = Node(datadir, reserve_port(self.resources), reserve_port(self.resources), program,
                    args, env)
        self.nodes.append(node)
        return node


class NodeTest(unittest.TestCase, Host):
    """A test whose nodes are gone when it ends, whatever happens."""

    def setUp(self):
        resources = contextlib.ExitStack()
        self.addCleanup(resources.close)
        self.settle(resources.enter_context(tempfile.TemporaryDirectory(prefix="kova-test-")),
                    resources)
        self.addCleanup(self.end_nodes)

    @functools.cached_property
    def random(self):
        """For choices on which a failure may depend: with its seed in KOVA_SEED they are the same."""
        seed = int(os.environ.get("KOVA_SEED", random.randrange(10**6)))
        print(f"KOVA_SEED={seed}", file=sys.stderr)
        return random.Random(seed)

    def end_nodes(self):
        result = self._outcome.result
        failed = any(getattr(test, "test_case", test) is self
                     for test, _ in result.errors + result.failures)
        running = [node for node in self.nodes if node.process and node.process.poll() is None]
        # Leaks show only at an orderly end.
        if SANITIZED and not failed:
            for node in running:
                node.process.terminate()
            with contextlib.suppress(subprocess.TimeoutExpired):
                for node in running:
                    node.wait()
        for node in self.nodes:
            if node in running:
                node.kill()
            if failed:
                print(f"--- {node.datadir.name}\n{node.log()[-5000:]}", file=sys.stderr)
        if failed and os.environ.get("KOVA_KEEP"):
            shutil.copytree(self.root, os.environ["KOVA_KEEP"], dirs_exist_ok=True)
        assert_no_reports(self.root.glob("*.output"))
        for node in self.nodes:
            if node.process:
                self.assertNotIn(-node.process.returncode, CRASHES, node.stderr())

    def assertRPCError(self, code, text, method, *params):
        with self.assertRaises(RPCError) as caught:
            method(*params)
        self.assertEqual(caught.exception.code, code, caught.exception)
        self.assertIn(text, caught.exception.message)


def main():
    unittest.main(verbosity=2)
