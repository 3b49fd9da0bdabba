"""The translations have every text of the code, with the placeholders and marks of their source."""
import pathlib
import re
import shutil
import subprocess
import tempfile
import unittest
from xml.etree import ElementTree

ROOT = pathlib.Path(__file__).resolve().parents[2]
LOCALE = ROOT / "src/qt/locale"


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


def messages(catalog):
    """Each with its context and source."""
    for context in ElementTree.parse(catalog).findall("context"):
        for message in context.findall("message"):
            yield (context.findtext("name"), message.findtext("source")), message


class TranslationsTest(unittest.TestCase):
    def test_complete_and_like_their_source(self):
        with tempfile.TemporaryDirectory() as folder:
            shutil.copytree(LOCALE, folder, dirs_exist_ok=True)
            subprocess.run([ROOT / "scripts/update-translations", folder], check=True,
                           stdout=subprocess.DEVNULL)
            for catalog in pathlib.Path(folder).glob("*.ts"):
                texts = list(messages(catalog))
                self.assertTrue(texts)
                for (context, source), message in texts:
                    with self.subTest(code=catalog.stem, source=source):
                        self.check(message, context)

    def check(self, message, context):
        translation = message.find("translation")
        self.assertNotEqual(translation.get("type"), "unfinished")
        for form in translation.findall("numerusform") or [translation]:
            self.assertTrue(form.text)
            self.assertEqual(marks(form.text, context), marks(message.findtext("source"), context))


if __name__ == "__main__":
    unittest.main(verbosity=2)
