"""scripts/run as a newcomer without a display uses it."""
import json
import os
import pathlib
import re
import signal
import subprocess

import framework
from framework import wait_until
from practice_network import processes_naming

RUN = pathlib.Path(__file__).resolve().parents[2] / "scripts/run"


class PracticeTest(framework.NodeTest):
    def test_pay_with_the_printed_line_and_interrupt(self):
        env = {**os.environ, "TMPDIR": str(self.root), "DISPLAY": "", "WAYLAND_DISPLAY": "",
               "KOVAD_LOWHEIGHTS": framework.KOVAD_LOWHEIGHTS}
        run = self.resources.enter_context(
            subprocess.Popen([RUN], env=env, stdout=subprocess.PIPE, text=True))
        self.resources.callback(run.terminate)
        line = next(line for line in run.stdout if line.lstrip().startswith("curl "))

        def result_of(command):
            reply = json.loads(subprocess.run(["bash", "-c", command], capture_output=True).stdout)
            self.assertIsNone(reply["error"])
            return reply["result"]

        def payment(txid):
            request = json.dumps({"method": "gettransaction", "params": [txid]})
            return result_of(re.sub(r"\{.*\}", request, line))

        locked = result_of(line.replace("sendtoaddress", "quicklocktoaddress"))
        wait_until(lambda: payment(locked)["instantlock"], "the lock", step=0.5)
        paid = result_of(line)
        wait_until(lambda: payment(paid)["confirmations"], "a block", timeout=200, step=1)

        self.assertEqual(len(processes_naming(self.root)), 8)
        framework.assert_no_reports(self.root.glob("*/*.output"))
        run.send_signal(signal.SIGINT)
        self.assertEqual(run.wait(framework.TIMEOUT), 0)
        self.assertEqual(processes_naming(self.root), [])
        self.assertEqual(list(self.root.iterdir()), [])


if __name__ == "__main__":
    framework.main()
