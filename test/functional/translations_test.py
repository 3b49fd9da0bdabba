"""The translations have every text of the code, with the placeholders and marks of their source."""
import pathlib
import re
import shutil
import subprocess
import tempfile
import unittest
from xml.etree import ElementTree

ROOT = pathlib.Path(__file__).resolve().parents[2]


def marks(text, context):
    """The node fills its places in order; the windows number theirs."""
    if context == "kova-core":
        places = re.findall(r"%%|%[\d.]*[a-z]", text)
    else:
        places = sorted(re.findall(r"%[\da-z]", text))
    return {"places": places,
            "accelerator": [letter.upper() for letter in re.findall(r"&(\w)", text)],
            "markup": sorted(re.findall(r"</?[a-zA-Z][^<>]*>", text)),
            "lines": text.count("\n")}


class TranslationsTest(unittest.TestCase):
    def test_complete_and_like_their_source(self):
        with tempfile.TemporaryDirectory() as folder:
            shutil.copytree(ROOT / "src/qt/locale", folder, dirs_exist_ok=True)
            subprocess.run([ROOT / "scripts/update-translations", folder], check=True,
                           stdout=subprocess.DEVNULL)
            for code in ("en", "zh_CN", "zh_TW"):
                contexts = ElementTree.parse(f"{folder}/{code}.ts").findall("context")
                self.assertTrue(contexts)
                for context in contexts:
                    for message in context.findall("message"):
                        with self.subTest(code=code, source=message.findtext("source")):
                            self.check(message, context.findtext("name"))

    def check(self, message, context):
        translation = message.find("translation")
        self.assertNotEqual(translation.get("type"), "unfinished")
        for form in translation.findall("numerusform") or [translation]:
            self.assertTrue(form.text)
            self.assertEqual(marks(form.text, context), marks(message.findtext("source"), context))


if __name__ == "__main__":
    unittest.main(verbosity=2)
