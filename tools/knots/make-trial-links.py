#!/usr/bin/env python3
"""Makes the links that the trials of `test` load.

  make-trial-links.py PROGRAM

brunnian4.k: four rings that hang together, though any three of them fall apart. It is a closed braid whose last string
winds around the others by the word [[x1, x2], x3], where xi is a turn around string i: without string i that is nothing.
div.k: a trefoil in four open pieces, whose ends meet at points with whole coordinates.
"""
import math
import pathlib
import subprocess
import sys
import tempfile

KNOTS = pathlib.Path(__file__).resolve().parents[2] / "home/knots"


def inverse(word):
    return word[::-1].swapcase()


def commutator(a, b):
    return a + b + inverse(a) + inverse(b)


def trefoil_pieces(points=96, pieces=4):
    def point(i):
        t = 2 * math.pi * i / points
        p = [2 * c for c in (math.sin(t) + 2 * math.sin(2 * t), math.cos(t) - 2 * math.cos(2 * t), -math.sin(3 * t))]
        return [round(c) for c in p] if i % (points // pieces) == 0 else p

    length = points // pieces
    return [[point((k * length + i) % points) for i in range(length + 1)] for k in range(pieces)]


def main():
    x1, x2, x3 = "cbaaBC", "cbbC", "cc"
    braid = commutator(commutator(x1, x2), x3)
    with tempfile.TemporaryDirectory() as folder:
        text = "\n\n".join("\n".join("%.6f %.6f %.6f" % tuple(p) for p in piece) for piece in trefoil_pieces())
        (pathlib.Path(folder) / "pieces.txt").write_text(text + "\n")
        lines = f"""braid -closed {braid}
fitto 25
ago 5000
refine nbeads 530
align axes
fitto 10
save {KNOTS}/brunnian4.k short
load pieces.txt
open all
save {KNOTS}/div.k
"""
        subprocess.run([sys.argv[1], "-nographics"], input=lines, text=True, cwd=folder, check=True)


main()
