#!/usr/bin/env python3
"""Makes the examples of reaction paths: knot files in which each component is a crossing change between two knots.

  make-examples.py PROGRAM [FILE ...]

The program's `ravelix 3drpath` tells which knots belong together and what the texts and clicks are. Springs between the
knots give their places in space. The texts come back with the file as command lines.
"""
import math
import os
import pathlib
import random
import re
import struct
import subprocess
import sys
import tempfile

KNOTS = pathlib.Path(__file__).resolve().parents[2] / "home/knots"
PANEL = KNOTS.parent.parent / "src/tangle/ravelix/ravelix_panel.cpp"  # holds the names
BEADS = 5  # of a component
PATHS = {"2tref_D3": "3 1 9 2", "A": "1 1 9 1", "B": "1 1 11 1", "C": "5 1 5 4", "D8": "7 1 11 10", "E": "1 1 15 4",
         "F": "3 1 7 6", "J": "5 3 7 1", "M": "7 1 9 2", "N": "5 1 21 13", "P": "7 5 11 1", "Q": "13 8 9 1"}


def request(kind, name):
    if kind == "rpath":
        return f"{int(name)} 0"
    if kind == "neigh":
        return "neighbours " + " ".join(str(int(n)) for n in name.split("-"))
    return "shortest " + (PATHS.get(name) or " ".join(re.findall(r"\d+", name)[:4]))


def graph_notes(program, wanted, layout):
    """The lines with the texts and clicks of a graph; none when there is no such graph."""
    with tempfile.TemporaryDirectory() as home:
        preferences = pathlib.Path(home) / ".Vortikal"
        preferences.mkdir()
        text = f"tsolver legacy 0\nguipref Ravelix 3drpath {layout}\nravelix 3drpath {wanted}\n"
        subprocess.run([program, "-nographics"], input=text, text=True, capture_output=True, check=True,
                       env=dict(os.environ, HOME=home))
        notes = preferences / "__3drpAnnote00.vxc"
        lines = notes.read_text().split("\n") if notes.exists() else []
    return [line for line in lines if line and not line.startswith("%")]


def spring_layout(edges):
    """Knots at distances of about 1 from those that they are joined to, and far from others."""
    random.seed(1)
    nodes = sorted({node for edge in edges for node in edge})
    place = {node: [random.uniform(-1, 1) for _ in range(3)] for node in nodes}
    steps = 300
    for step in range(steps):
        force = {node: [0, 0, 0] for node in nodes}
        for i, a in enumerate(nodes):
            for b in nodes[:i]:
                way = [p - q for p, q in zip(place[a], place[b])]
                push = 0.3 / (sum(w * w for w in way) + 1e-3) ** 1.5
                for k in range(3):
                    force[a][k] += push * way[k]
                    force[b][k] -= push * way[k]
        for a, b in edges:
            for k in range(3):
                pull = place[b][k] - place[a][k]
                force[a][k] += pull
                force[b][k] -= pull
        for node in nodes:
            size = math.hypot(*force[node])
            reach = min(size, 0.5 * (1 - step / steps)) / max(size, 1e-9)
            for k in range(3):
                place[node][k] += reach * force[node][k]
    middle = [(min(p[k] for p in place.values()) + max(p[k] for p in place.values())) / 2 for k in range(3)]
    scale = 6 / max(max(abs(p[k] - middle[k]) for k in range(3)) for p in place.values())
    return {node: [scale * (p[k] - middle[k]) for k in range(3)] for node, p in place.items()}


def write(path, notes):
    edges = [tuple(found.groups()) for line in notes
             if (found := re.search(r"set A/B to (\d+/\d+) and Z/V to (\d+/\d+)", line))]
    place = spring_layout(edges)
    out = b"Vortikal 1.0  \f\n"
    for a, b in edges:
        out += b"compAttr" + struct.pack(">I", 0) + b"LOCF" + struct.pack(">I", 12 * BEADS)
        for i in range(BEADS):
            t = i / (BEADS - 1)
            out += struct.pack(">fff", *((1 - t) * p + t * q for p, q in zip(place[a], place[b])))
    for line in ["cyl-rad=.05", "txt clobber off", *notes]:
        out += b"COMM" + struct.pack(">I", len(line)) + line.encode()
    path.write_bytes(out + b"endf\n\n\n\n")


def main():
    panel = PANEL.read_text()
    table = panel[panel.index("kExamples[]"):panel.index("example_files")]
    kind = ""
    for name in re.findall(r'"([^"]*)"', table):
        if name in ("rpath", "neigh", "spath"):
            kind = name
        elif kind and name and " " not in name and f"{kind}{name}.k" in (sys.argv[2:] or [f"{kind}{name}.k"]):
            # The program relaxes small graphs only, but lays any one flat.
            wanted = request(kind, name)
            notes = graph_notes(sys.argv[1], wanted, 2) or graph_notes(sys.argv[1], wanted, 1)
            if notes:
                write(KNOTS / f"{kind}{name}.k", notes)
            else:
                print("no graph for", kind, name)


main()
