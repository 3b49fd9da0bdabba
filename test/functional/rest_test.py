"""REST is there when it is asked for."""
import json
import unittest.mock
import urllib.error
import urllib.request

import framework


class RESTTest(framework.NodeTest):
    def test_only_on_demand(self):
        node = self.node()
        node.start("-rest")
        url = f"http://127.0.0.1:{node.rpcport}/rest/chaininfo.json"
        with urllib.request.urlopen(url) as answer:
            # The progress goes by the clock.
            self.assertEqual(json.load(answer), {**node.getblockchaininfo(),
                                                 "verificationprogress": unittest.mock.ANY})
        node.restart()
        with self.assertRaises(urllib.error.HTTPError) as refused:
            urllib.request.urlopen(url)
        self.assertEqual(refused.exception.code, 404)
        refused.exception.close()


if __name__ == "__main__":
    framework.main()
