"""JSON-RPC as outside programs use it: credentials, odd requests, load, and the end of the node."""
import base64
import concurrent.futures
import contextlib
import hashlib
import hmac
import http.client
import json
import signal
import socket
import threading
import time

import framework


def ask(node, body, credentials=None, headers=None):
    """Sends a request on a connection of its own, which has the answer."""
    if credentials is None:
        credentials = (node.chaindir / ".cookie").read_text()
    connection = http.client.HTTPConnection("127.0.0.1", node.rpcport, timeout=framework.TIMEOUT)
    connection.request("POST", "/", body, {
        "Authorization": "Basic " + base64.b64encode(credentials.encode()).decode(),
        **(headers or {})})
    return connection


def post(node, body, credentials=None, headers=None):
    """Status and body of the answer."""
    with contextlib.closing(ask(node, body, credentials, headers)) as connection:
        response = connection.getresponse()
        return response.status, response.read().decode()


class RPCTest(framework.NodeTest):
    def test_credentials(self):
        def entry(user, password, salt="5a"):
            digest = hmac.new(salt.encode(), password.encode(), hashlib.sha256).hexdigest()
            return f"-rpcauth={user}:{salt}${digest}"

        node = self.node()
        node.start(entry("alice", "a:b"), entry("bob", "c"))
        cookie = (node.chaindir / ".cookie").read_text()
        for credentials in (cookie, "alice:a:b", "bob:c"):
            self.assertEqual(post(node, "[]", credentials), (200, "[]\n"))
        for credentials in ("", ":", "alice:", "alice:c", "bob:a:b", cookie[:-1], cookie + "0"):
            self.assertEqual(post(node, "[]", credentials), (401, ""), credentials)
        self.assertNotIn(cookie.partition(":")[2], node.log())

        node.restart("-rpcuser=carol", "-rpcpassword=pw")
        self.assertEqual(post(node, "[]", "carol:pw")[0], 200)
        self.assertEqual(post(node, "[]", cookie)[0], 401)

    def test_odd_requests(self):
        node = self.node()
        node.start()
        self.assertEqual(post(node, "[" * 1000000)[0], 500)
        self.assertEqual(post(node, b"\x00\xff" * 1000)[0], 500)
        call = {"method": "help", "params": ["stop"]}
        status, body = post(node, json.dumps([{**call, "id": i} for i in range(5000)] + [None]))
        replies = json.loads(body)
        self.assertEqual(status, 200)
        self.assertEqual([reply["id"] for reply in replies], [*range(5000), None])
        self.assertEqual(replies[-1]["error"]["code"], -32600)

        with socket.create_connection(("127.0.0.1", node.rpcport)) as stream:
            stream.sendall(b"POST / HTTP/1.1\r\nContent-Length: 99999999999\r\n\r\n")
            self.assertIn(b"413", stream.recv(1000))
        with socket.create_connection(("127.0.0.1", node.rpcport)) as stream:
            stream.sendall(b"\x16\x03\x01 this is no HTTP \r\n\r\n")
            stream.recv(1000)
        self.assertIn("stop", node.help())

    def test_a_full_queue_refuses(self):
        node = self.node()
        node.start("-rpcthreads=1", "-rpcworkqueue=1")
        credentials = (node.chaindir / ".cookie").read_text()
        batch = json.dumps([{"method": "help"}] * 500)
        # They all wait when it goes on, and each keeps the worker busy for a moment.
        node.process.send_signal(signal.SIGSTOP)
        requests = [ask(node, batch, credentials) for _ in range(20)]
        node.process.send_signal(signal.SIGCONT)
        answers = []
        for request in requests:
            with contextlib.closing(request):
                response = request.getresponse()
                answers.append((response.status, response.read()))
        self.assertIn((500, b"Work queue depth exceeded"), answers)
        self.assertIn(200, [status for status, _ in answers])
        self.assertIn("stop", node.help())

    def test_a_withdrawal_that_is_tried_again_is_paid_once(self):
        node = self.node()
        node.start()
        node.generate(101)
        credentials = (node.chaindir / ".cookie").read_text()
        withdrawal = json.dumps({"method": "sendtoaddress", "params": [node.getnewaddress(), 1]})
        # While the node does not get to it, the client gives up twice.
        node.process.send_signal(signal.SIGSTOP)
        for _ in range(2):
            with contextlib.closing(ask(node, withdrawal, credentials)):
                time.sleep(1)
        last = ask(node, withdrawal, credentials)
        node.process.send_signal(signal.SIGCONT)
        with contextlib.closing(last):
            txid = json.loads(last.getresponse().read())["result"]
        node.getblockcount()
        self.assertEqual(node.getrawmempool(), [txid])

    def test_stop_under_load(self):
        node = self.node()
        node.start()
        credentials = (node.chaindir / ".cookie").read_text()
        stopping = threading.Event()

        def hammer(_):
            answered = 0
            while True:
                try:
                    status, body = post(node, '{"method":"help","id":1}', credentials)
                except (OSError, http.client.HTTPException):
                    return answered if stopping.is_set() else -1
                if status == 200:
                    self.assertEqual(json.loads(body)["id"], 1)
                    answered += 1

        with concurrent.futures.ThreadPoolExecutor(12) as pool:
            clients = [pool.submit(hammer, i) for i in range(12)]
            framework.wait_until(lambda: node.help(), "an answer under load")
            stopping.set()
            self.assertEqual(node.call("stop"), "Kova Core server stopping")
            self.assertEqual(node.wait(), 0)
            for client in clients:
                self.assertGreaterEqual(client.result(), 0)

    def test_credentials_stay_out_of_the_log(self):
        node = self.node("-debug")
        node.start()
        node.getblockcount()
        self.assertIn("Authorization", node.log())
        self.assertNotIn(base64.b64encode((node.chaindir / ".cookie").read_bytes()).decode(),
                         node.log())

    def test_long_answers_leave_the_memory(self):
        node = self.node("-addressindex")
        node.start()
        node.generate(200)
        coinbase = node.getblock(node.getbestblockhash())["tx"][0]
        script = node.getrawtransaction(coinbase, 1)["vout"][0]["scriptPubKey"]
        [address] = script["addresses"]
        outputs = len(node.getaddressutxos(address))
        # Each time that an address is named its outputs are listed again.
        times = 80000 // outputs
        request = json.dumps({"method": "getaddressutxos",
                              "params": [{"addresses": [address] * times}]})
        before = node.memory()
        for _ in range(10):
            status, answer = post(node, request)
            self.assertEqual((status, answer.count(address)), (200, outputs * times))
        if framework.SANITIZED:
            return  # it holds freed memory back and shadows the rest
        length = len(answer) / 2 ** 20
        self.assertLess(node.peak_memory() - before, 3 * length)
        framework.wait_until(lambda: node.memory() < before + length / 2, "the memory")

    def test_long_requests_leave_the_memory(self):
        node = self.node()
        node.start()
        coins = [{"txid": "ab" * 32, "vout": 0}] * 60000
        request = json.dumps({"method": "createrawtransaction", "params": [coins, {}]})
        before = node.memory()
        for _ in range(4):
            self.assertEqual(post(node, request)[0], 200)
        if not framework.SANITIZED:
            framework.wait_until(lambda: node.memory() < before + 50, "the memory")

    def test_slow_readers_get_their_answers(self):
        node = self.node("-rpcservertimeout=600")
        node.start()
        calls = json.dumps([{"method": "help", "params": ["getblocktemplate"]}] * 10000)
        readers = []
        for _ in range(10):
            reader = self.resources.enter_context(contextlib.closing(ask(node, calls)))
            readers.append(reader.getresponse())
        help_text = node.help("getblocktemplate")
        for reader in readers:
            self.assertEqual({reply["result"] for reply in json.loads(reader.read())}, {help_text})

    def test_unfinished_requests_hold_little_memory(self):
        node = self.node("-debug=http", "-rpcservertimeout=600")
        node.start()
        megabyte = b" " * (1 << 20)
        starts = [(b"Content-Length: 33554432", megabyte),
                  (b"Transfer-Encoding: chunked", b"100000\r\n" + megabyte + b"\r\n")]
        for header, piece in starts * 5:
            stream = self.resources.enter_context(
                socket.create_connection(("127.0.0.1", node.rpcport)))
            with contextlib.suppress(ConnectionError):
                stream.sendall(b"POST / HTTP/1.1\r\n" + header + b"\r\n\r\n" + piece * 30)
        framework.wait_until(lambda: node.log().count("Dropping a connection") == 7, "seven to go")
        # Others are still served, and what was answered counts no more.
        for _ in range(5):
            self.assertEqual(post(node, b"[]" + megabyte * 2)[0], 200)
        self.assertEqual(node.log().count("Dropping a connection"), 7)

    def test_a_client_cannot_send_without_end_while_it_waits(self):
        node = self.node("-rest", "-rpcservertimeout=3600")
        node.start()
        first = node.generate(100)[0]
        stream = self.resources.enter_context(socket.socket())
        stream.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, 4096)
        stream.connect(("127.0.0.1", node.rpcport))
        # More answers than the sockets hold, and it reads none.
        stream.sendall(f"GET /rest/headers/100/{first}.json HTTP/1.1\r\n\r\n".encode() * 1000)
        stream.settimeout(2)
        before = node.memory()
        with self.assertRaises(TimeoutError):
            for _ in range(200):
                stream.sendall(b" " * (1 << 20))
        self.assertLess(node.memory() - before, 50)
        self.assertEqual(node.getblockcount(), 100)


if __name__ == "__main__":
    framework.main()
