#!/usr/bin/env python3
"""Makes the folders c3 to c8 and d3 to d8, with shapes of knots and links of so many crossings, and newcd, with shapes
of larger ones. They are the same every time.

  make-shapes.py PROGRAM

Those in d are loose, the others relaxed.
"""
import os
import random
import sys

from diagram_layout import KNOTS, curves, faces, read_diagrams, relax

COUNTS = {"c": (160, 162, 160, 134, 160, 63), "d": (160, 160, 160, 160, 160, 64)}
STEPS = {"c": (500, 1500), "d": (40, 160)}


def make(program, chance, folder, count, crossings, steps, loose):
    """So many files 0.k, 1.k ... from the diagrams with these numbers of crossings."""
    folder = os.path.join(KNOTS, folder)
    os.makedirs(folder, exist_ok=True)
    fitting = [d for rows in read_diagrams().values() for d in rows if len(d) in crossings]
    missing = [os.path.join(folder, f"{k}.k") for k in range(count)]
    while missing:
        shapes = []
        for path in missing:
            diagram = chance.choice(fitting)
            outer = chance.randrange(min(len(faces(diagram)), 6))
            lines = ["refine 3", f"go {chance.randint(*steps)}", f"refine nbeads {16 * len(diagram)}", "go 60"]
            if chance.random() < 0.5:
                lines.append("reflect z")
            if loose:
                lines += ["jitter 0.2", "go 10"]
            lines += [f"about {axis} {chance.randint(0, 359)}" for axis in "xyz"] + ["fitto 11"]
            shapes.append((path, curves(diagram, outer, chance.uniform(9, 16)), lines))
        safe = relax(program, shapes)
        missing = [path for path in missing if path not in safe]


def main():
    program, chance = os.path.abspath(sys.argv[1]), random.Random(3)
    for kind, counts in COUNTS.items():
        for crossings, count in enumerate(counts, 3):
            make(program, chance, f"{kind}{crossings}", count, [crossings], STEPS[kind], kind == "d")
    make(program, chance, "newcd", 40, [9, 10], STEPS["c"], False)
    with open(os.path.join(KNOTS, "newcd", "Manifest.txt"), "w") as manifest:
        manifest.write("".join(f"{k}.k\n" for k in range(40)))


if __name__ == "__main__":
    main()
