#!/usr/bin/env python3
"""Writes the regular polytopes of four dimensions as NAME.ascii into a folder (home): vertices "w x y z", then edges."""

import itertools
import math
import os
import sys

PHI = (1 + math.sqrt(5)) / 2
RADIUS = 8  # of the sphere through the vertices; a little less than half the cube of `4dw`


def signs(v):
    """All ways to give the coordinates signs."""
    return {tuple(c) for c in itertools.product(*[(x, -x) if x else (0.0,) for x in v])}


def all_orders(v):
    return {p for s in signs(v) for p in itertools.permutations(s)}


def even_orders(v):
    even = [p for p in itertools.permutations(range(4)) if sum(p[i] > p[j] for i in range(4) for j in range(i, 4)) % 2 == 0]
    return {tuple(s[i] for i in p) for s in signs(v) for p in even}


def polytopes():
    r = 1 / math.sqrt(5)
    yield 5, 10, [(1, 1, 1, -r), (1, -1, -1, -r), (-1, 1, -1, -r), (-1, -1, 1, -r), (0, 0, 0, 4 * r)]
    yield 8, 32, all_orders((1, 1, 1, 1))
    yield 16, 24, all_orders((1, 0, 0, 0))
    yield 24, 96, all_orders((1, 1, 0, 0))
    yield 120, 1200, (
        all_orders((2, 2, 0, 0))
        | all_orders((math.sqrt(5), 1, 1, 1))
        | all_orders((PHI, PHI, PHI, PHI**-2))
        | all_orders((PHI**2, 1 / PHI, 1 / PHI, 1 / PHI))
        | even_orders((PHI**2, PHI**-2, 1, 0))
        | even_orders((math.sqrt(5), 1 / PHI, PHI, 0))
        | even_orders((2, 1, PHI, 1 / PHI))
    )
    yield 600, 720, all_orders((1, 0, 0, 0)) | all_orders((0.5,) * 4) | even_orders((PHI / 2, 0.5, 0.5 / PHI, 0))


folder = sys.argv[1] if len(sys.argv) > 1 else os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "home")
for cells, edge_count, vertices in polytopes():
    scale = RADIUS / math.hypot(*next(iter(vertices)))
    points = sorted(tuple(scale * x for x in v) for v in vertices)
    pairs = {(i, j): math.dist(points[i], points[j]) for i in range(len(points)) for j in range(i)}
    shortest = min(pairs.values())
    edges = sorted((j, i) for (i, j), d in pairs.items() if d < 1.001 * shortest)
    assert len(edges) == edge_count, (cells, len(points), len(edges))
    with open(os.path.join(folder, f"{cells}cell.ascii"), "w") as out:
        out.write(f"{len(points)}\n")
        out.writelines("%.6f %.6f %.6f %.6f\n" % tuple(x + 0.0 for x in p) for p in points)
        out.write(f"{len(edges)}\n")
        out.writelines(f"{a} {b}\n" for a, b in edges)
