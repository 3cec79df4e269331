#!/usr/bin/env python3
"""Writes rsphere.eobj and gsphere.eobj, a red and a green sphere of radius 0.35 with smooth light."""
import itertools
import math
import pathlib

GOLDEN = (1 + math.sqrt(5)) / 2


def unit(p):
    size = math.sqrt(sum(x * x for x in p))
    return tuple(x / size for x in p)


def icosahedron():
    corners = []
    for a, b in itertools.product((-1, 1), (-GOLDEN, GOLDEN)):
        corners += [(0, a, b), (a, b, 0), (b, 0, a)]
    near = lambda i, j: abs(math.dist(corners[i], corners[j]) - 2) < 1e-6
    faces = []
    for i, j, k in itertools.combinations(range(12), 3):
        if near(i, j) and near(j, k) and near(i, k):
            (ax, ay, az), (bx, by, bz), (cx, cy, cz) = corners[i], corners[j], corners[k]
            volume = ax * (by * cz - bz * cy) - ay * (bx * cz - bz * cx) + az * (bx * cy - by * cx)
            faces.append((i, j, k) if volume > 0 else (i, k, j))  # turns to the left, seen from outside
    return [unit(c) for c in corners], faces


def divide(points, faces):
    middles = {}

    def middle(i, j):
        key = min(i, j), max(i, j)
        if key not in middles:
            middles[key] = len(points)
            points.append(unit(tuple(a + b for a, b in zip(points[i], points[j]))))
        return middles[key]

    result = []
    for i, j, k in faces:
        a, b, c = middle(i, j), middle(j, k), middle(k, i)
        result += [(i, a, c), (a, j, b), (c, b, k), (a, b, c)]
    return result


points, faces = icosahedron()
for _ in range(2):
    faces = divide(points, faces)
for name, colour in ("red", "0.9 0.1 0.1"), ("green", "0.1 0.8 0.2"):
    with open(pathlib.Path(__file__).resolve().parents[1] / f"home/eobj/{name[0]}sphere.eobj", "w") as out:
        print(f"# {name} sphere\n{len(points)}", file=out)
        for p in points:
            print("%.6f %.6f %.6f" % p, file=out)
        print(f"S 0.35\nc {colour}", file=out)
        for face in faces:
            print("F", *(f"{i} {i}" for i in face), file=out)
