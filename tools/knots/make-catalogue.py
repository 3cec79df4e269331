#!/usr/bin/env python3
"""Makes the knot files of the table from the diagrams in diagrams.txt.

  make-catalogue.py PROGRAM [NAME ...]

Each diagram is laid out by a circle packing, lifted into space and relaxed by the program, in several ways. The
smoothest shape stays of those that are still the same knot, which regina tells.
"""
import math
import os
import sys
import tempfile

from diagram_layout import KNOTS, bracket, curves, faces, projection, read_diagrams, read_knot_file, relax

RELAX = "refine 2", "go 600", "refine length 0.8", "go 400", "refine equilateral", "go 100", "fitto 11"
SIZES = 12, 20  # radii of the layout
OUTER_FACES = 4  # so many of the longest faces are tried as the outer one


def circles(n):
    """The unlink."""
    return [[(math.cos(a) * 3 + 7 * k, math.sin(a) * 3, 0) for a in (math.pi * i / 12 for i in range(24))]
            for k in range(n)]


def roughness(components, crossings):
    """Bending energy as one sees it from above, and a fine for crossings that the diagram has not."""
    length, bending, edges = 0, 0, []
    for points in components:
        flat = [(x, y, z * 0.2) for x, y, z in points]
        ways = [[b - a for a, b in zip(flat[i - 1], flat[i])] for i in range(len(flat))]
        sizes = [math.hypot(*way) for way in ways]
        length += sum(sizes)
        for i, way in enumerate(ways):
            cosine = sum(a * b for a, b in zip(ways[i - 1], way)) / (sizes[i - 1] * sizes[i])
            bending += 2 * math.acos(max(-1, min(1, cosine))) ** 2 / (sizes[i - 1] + sizes[i])
            edges.append((points[i - 1], points[i]))

    def side(a, b, p):
        return (b[0] - a[0]) * (p[1] - a[1]) > (b[1] - a[1]) * (p[0] - a[0])

    seen = sum(side(a, b, p) != side(a, b, q) and side(p, q, a) != side(p, q, b)
               for i, (a, b) in enumerate(edges) for p, q in edges[:i]
               if a is not q and b is not p)
    return length * bending + 60 * abs(seen - crossings)


def main():
    program, chosen, diagrams = os.path.abspath(sys.argv[1]), sys.argv[2:], read_diagrams()
    shapes = {"0.1": [circles(1)]}
    shapes.update({f"0.{n}.1": [circles(n)] for n in range(2, 6)})
    for name, rows in diagrams.items():
        if not chosen or name in chosen:
            shapes[name] = [curves(d, outer, size) for d in rows for outer in range(min(OUTER_FACES, len(faces(d))))
                            for size in SIZES]
    with tempfile.TemporaryDirectory() as folder:
        def path(name, i):
            return os.path.join(folder, f"{name}-{i}")

        safe = relax(program, [(path(name, i), components, RELAX if name[0] != "0" else ["fitto 11"])
                               for name, variants in shapes.items() for i, components in enumerate(variants)])
        for name, variants in shapes.items():
            files = [path(name, i) for i in range(len(variants)) if path(name, i) in safe]
            if name in diagrams:
                wanted = bracket(diagrams[name][0])
                files = [file for file in files if bracket(projection(read_knot_file(file))) == wanted]
            crossings = int(name.split(".")[0])
            best = min(files, key=lambda file: roughness(read_knot_file(file), crossings))
            with open(best, "rb") as source, open(os.path.join(KNOTS, name), "wb") as target:
                target.write(source.read())
            alias = os.path.join(KNOTS, name.replace(".", "_"))
            if not os.path.lexists(alias):
                os.symlink(name, alias)


if __name__ == "__main__":
    main()
