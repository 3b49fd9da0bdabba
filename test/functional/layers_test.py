"""What no compiler sees: the order of the folders in the tables of docs/architecture.md, which no
include may turn round, and lists in which something can be forgotten."""
import pathlib
import re
import unittest

ROOT = pathlib.Path(__file__).resolve().parents[2]
SOURCES = ROOT / "src"


def read_order():
    """The folders below src/, from the bottom up."""
    order = []
    for line in (ROOT / "docs/architecture.md").read_text().splitlines():
        if heading := re.match(r"\| `src/(\S*)` \| what", line):
            base = heading[1]
        elif line.startswith("| `"):
            order += [base + folder for folder in re.findall(r"`(\S+/)`", line.split("|")[1])]
    return order


class LayersTest(unittest.TestCase):
    def test_includes_go_down(self):
        order = read_order()

        def level(path):
            folders = [folder for folder in order if path.startswith(folder)]
            self.assertTrue(folders, f"the folder of {path} is in no table")
            return order.index(max(folders, key=len))

        upward = []
        for file in sorted(SOURCES.glob("*/**/*")):
            if file.suffix not in (".h", ".cpp", ".mm") or file.name == "qt_pch.h":
                continue
            path = file.relative_to(SOURCES).as_posix()
            for header in re.findall(r'^#include "(\S+/\S+)"', file.read_text(), re.MULTILINE):
                if level(header) > level(path):
                    upward.append(f"{path} includes {header}")
        self.assertEqual(upward, [])

    def test_questions_upward_stand_in_hooks(self):
        """A function of a lower folder that a higher one defines: declared in a file *hooks.h, and
        defined in a file hooks.cpp."""
        name = r"^(?! |static |using )[\w:<>,&* ]+[ &*](\w+)\([^;{}]*\)"
        declared, defined = {}, {}
        for file in sorted(SOURCES.glob("*/**/*")):
            if file.suffix not in (".h", ".cpp"):
                continue
            path = file.relative_to(SOURCES).as_posix()
            found, end = (declared, ";") if file.suffix == ".h" else (defined, r"\n\{")
            for function in re.findall(name + end, file.read_text(), re.MULTILINE):
                found.setdefault(function, set()).add(path)
        upward = set()
        for function, headers in declared.items():
            for header in headers:
                places = defined.get(function, set())
                folder = header.split("/")[0]
                if not places or any(place.startswith(folder + "/") for place in places):
                    continue
                upward.add(function)
                with self.subTest(function=function, header=header):
                    self.assertTrue(header.endswith("hooks.h"))
                    self.assertTrue(any(place.endswith("/hooks.cpp") for place in places), places)
        self.assertTrue(upward, "the pattern above finds none")

    def test_every_option_has_a_row(self):
        """The compiler sees to those that are read by the functions of util/options.h."""
        table = (SOURCES / "util/options.h").read_text()
        rows = {name: row for row, name in re.findall(r'(\{\.name = "(-[^"]+)".*?\},\n)', table,
                                                      re.DOTALL)}
        self.assertIn("-dbcache", rows)
        for file in sorted(SOURCES.glob("**/*.cpp")):
            code = file.read_text()
            for name in re.findall(r'[({,]\s*"(-[a-z][\w-]{2,})"', code):
                self.assertIn(name, rows, file.name)
            for name in re.findall(r'\bGet(?:Bool)?Arg\(\s*"(-[^"]+)"', code):
                self.assertNotRegex(rows[name], r"\.value = (?!Kind::)",
                                    f"the row of {name} has the default")

    def test_every_log_category_is_known(self):
        tables = re.findall(r"CATEGORIES\[\] = .*?;", (SOURCES / "util/log.cpp").read_text(),
                            re.DOTALL)
        known = set(re.findall(r'"(\w+)"', "".join(tables))) | {"qt"}
        for file in sorted(SOURCES.glob("**/*.cpp")):
            used = set(re.findall(r'\bLog(?:Print|Accept)Category\(\s*"(\w+)"', file.read_text()))
            self.assertLessEqual(used, known, file.name)

    def test_tests_reach_every_height(self):
        headers = [(SOURCES / "consensus" / name).read_text()
                   for name in ("heights.h", "deployment.h")]
        heights = set(re.findall(r"^(?:extern|inline) (?!constexpr)[^(;=]*?(\w+)(?:;| =|\{)",
                                 "".join(headers), re.MULTILINE))
        self.assertLessEqual({"g_nStartJPOSHeight", "g_nRegTestExactRulesHeight"}, heights)
        pairs = (ROOT / "test/support/heights.h").read_text()
        known = set(re.findall(r"^    X\(\w+, (?:\w+::)?(\w+),", pairs, re.MULTILINE))
        self.assertEqual(heights, known, "a height is missing in test/support/heights.h")


if __name__ == "__main__":
    unittest.main(verbosity=2)
