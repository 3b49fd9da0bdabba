#!/usr/bin/env python3
"""render.py GLYPHS OUTPUT: renders the icons, pictures and spinner frames, and lists them in
OUTPUT/images.qrc. GLYPHS is the folder of bootstrap-icons."""
import concurrent.futures
import pathlib
import re
import subprocess
import sys

HERE = pathlib.Path(__file__).resolve().parent
ICON_SIZE = 128
SPINNER_FRAMES = 36
STRIP_BACKGROUNDS = ["none", "#cae8ff", "#91c9f7", "none"]
TEST_NETWORK_COLOURS = {"#0f3258": "#5a2d0c", "#16508d": "#a0561a", "#3c6b9d": "#c07f3a",
                        "#82c3e6": "#f4d09a"}


def svg(width, height, view, body):
    return (f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}" '
            f'viewBox="{view}">{body}</svg>')


def shapes(glyphs, name):
    """What stands inside a glyph's file; it fills 16 by 16 units."""
    return re.search(r"<svg[^>]*>(.*)</svg>", (glyphs / f"{name}.svg").read_text(), re.S)[1]


def icon(glyph, colour, manner):
    view, body = "0 0 16 16", f'<g fill="{colour}">{glyph}</g>'
    if manner == "halo":
        view = "-1 -1 18 18"
        body = f'<g fill="#fff" stroke="#fff" stroke-width="1.6" stroke-linejoin="round">{glyph}</g>' + body
    elif manner == "heavy":
        body = f'<g fill="{colour}" stroke="{colour}" stroke-width="1" stroke-linejoin="round">{glyph}</g>'
    return svg(ICON_SIZE, ICON_SIZE, view, body)


def strip(glyph, colour):
    frames = (f'<g transform="translate({40 * i})"><rect width="40" height="30" fill="{background}"/>'
              f'<g transform="translate(14 9) scale(.75)" fill="{colour}" stroke="{colour}" '
              f'stroke-width=".3">{glyph}</g></g>'
              for i, background in enumerate(STRIP_BACKGROUNDS))
    return svg(160, 30, "0 0 160 30", "".join(frames))


def drawings(glyphs):
    """Yields the name, the SVG, and whether dense screens need a second rendering."""
    for line in (HERE / "icons.txt").read_text().splitlines():
        if line and not line.startswith("#"):
            name, glyph, colour, manner = (line.split() + [""])[:4]
            if manner == "strip":
                yield f"icons/{name}", strip(shapes(glyphs, glyph), colour), True
            else:
                yield f"icons/{name}", icon(shapes(glyphs, glyph), colour, manner), False

    arrows = shapes(glyphs, "arrow-repeat")
    for frame in range(SPINNER_FRAMES):
        turned = f'<g transform="rotate({360 * frame // SPINNER_FRAMES} 8 8)">{arrows}</g>'
        yield f"movies/spinner-{frame:03}", icon(turned, "#3c6b9d", ""), False

    pictures = {path.stem: path.read_text() for path in (HERE / "pictures").glob("*.svg")}
    pictures["splash_testnet"] = re.sub(
        "|".join(TEST_NETWORK_COLOURS), lambda found: TEST_NETWORK_COLOURS[found[0]], pictures["splash"])
    yield "icons/quenary", pictures.pop("quenary"), False
    for name, picture in sorted(pictures.items()):
        yield f"images/light/{name}", picture, True


def render(output, name, drawing, zoom):
    path = output / f"{name}.png"
    path.parent.mkdir(parents=True, exist_ok=True)
    subprocess.run(["rsvg-convert", "--zoom", str(zoom), "-o", path], input=drawing.encode(), check=True)
    return f'<file alias="{name}">{name}.png</file>\n'


def main():
    glyphs, output = map(pathlib.Path, sys.argv[1:])
    jobs = []
    for name, drawing, dense in drawings(glyphs):
        jobs.append((name, drawing, 1))
        if dense:
            jobs.append((f"{name}@2x", drawing, 2))
    with concurrent.futures.ThreadPoolExecutor(4) as pool:
        files = "".join(pool.map(lambda job: render(output, *job), jobs))
    (output / "images.qrc").write_text(f"<RCC><qresource>\n{files}</qresource></RCC>\n")


if __name__ == "__main__":
    main()
