"""Packs the files of the height directory, described in a text file, into C++ source.

usage: make_archive.py SOURCE.txt RESULT.cpp
"""
import io
import re
import struct
import sys
import zipfile

DATE = (2020, 1, 1, 0, 0, 0)  # the same archive from the same source


def record(name, fields):
    """The layouts are those of assets/candy/files.h."""
    if name == "detail.dat":
        return struct.pack("<iiqq?7x", *map(int, fields))
    address, amount = fields
    return struct.pack("<35sx4xq", address.encode(), int(amount))


def read_files(source):
    files = {}
    name = None
    for line in source:
        fields = line.split("#")[0].split()
        if len(fields) == 1 and re.fullmatch(r"all\.dat|detail\.dat|\d+\.change", fields[0]):
            name = fields[0]
            files[name] = b""
        elif fields:
            files[name] += record(name, fields)
    return files


def pack(files):
    result = io.BytesIO()
    with zipfile.ZipFile(result, "w", zipfile.ZIP_DEFLATED) as archive:
        archive.writestr(zipfile.ZipInfo("height/", DATE), b"")
        for name, content in sorted(files.items()):
            entry = zipfile.ZipInfo("height/" + name, DATE)
            entry.compress_type = zipfile.ZIP_DEFLATED
            archive.writestr(entry, content)
    return result.getvalue()


def main(source, result):
    with open(source, encoding="ascii") as text:
        archive = pack(read_files(text))
    with open(result, "w", encoding="ascii") as code:
        code.write("extern const unsigned char CANDY_ARCHIVE[];\n"
                   "extern const unsigned int CANDY_ARCHIVE_SIZE;\n"
                   f"const unsigned int CANDY_ARCHIVE_SIZE = {len(archive)};\n"
                   "const unsigned char CANDY_ARCHIVE[] = {%s};\n" % ",".join(map(str, archive)))


main(*sys.argv[1:])
