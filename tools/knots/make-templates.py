#!/usr/bin/env python3
"""Writes the basic polyhedra of Conway's notation as knot files with a tangle holder at every vertex.

Each polyhedron is drawn as the closed braid of a word, whose letters tell between which strands a vertex lies. The
vertices are numbered in the order of the word, or in the one given. East of every holder points along the braid. The
holders of every other column mirror their tangles, so that tangles 1 make an alternating diagram; a single column needs
no mirror.
"""
import math
import pathlib
import struct

# Name, word, order of the vertices, places of the order whose holder is turned by 90 degrees and mirrored.
POLYHEDRA = [
    ("3s", "aaa", None, ()),
    ("6s", "ababab", None, ()),
    ("6ss", "ababab", (0, 1, 3, 4, 2, 5), (2, 3)),
    ("8s", "abababab", None, ()),
    ("9s", "abcabcabc", None, ()),
    ("10s", "ababababab", None, ()),
    ("10ss", "abacbacbcb", None, ()),
    ("10sss", "ababacbcbc", None, ()),
    ("11s", "ababcbacbcb", None, ()),
]
DIAGONAL = math.sqrt(0.5)


def layout(word):
    """Strands between vertices as lists of points, and the strand ends around each vertex: NE, NW, SW, SE."""
    n = len(word)
    columns = [ord(letter) - ord("a") for letter in word]
    inner = max(2.0, n / math.pi)  # radius of the innermost strand; a holder has the radius 1

    def track(strand):
        return inner + 2 * DIAGONAL * strand

    def end(vertex, east, north):
        angle = 2 * math.pi * vertex / n
        radius = track(columns[vertex] + 0.5) + east * DIAGONAL
        x, y = radius, north * DIAGONAL
        return x * math.cos(angle) - y * math.sin(angle), x * math.sin(angle) + y * math.cos(angle)

    strands, ends = [], [dict() for _ in word]
    for vertex, column in enumerate(columns):
        for strand, east in ((column, -1), (column + 1, 1)):
            steps = next(s for s in range(1, n + 1) if columns[(vertex + s) % n] in (strand - 1, strand))
            to = (vertex + steps) % n
            to_east = -1 if columns[to] == strand else 1
            first, last = end(vertex, east, 1), end(to, to_east, -1)
            start = math.atan2(first[1], first[0])
            sweep = (math.atan2(last[1], last[0]) - start) % (2 * math.pi)
            pieces = max(1, round(sweep * track(strand) / 0.8))
            points = [first]
            for i in range(1, pieces):
                angle = start + sweep * i / pieces
                points.append((track(strand) * math.cos(angle), track(strand) * math.sin(angle)))
            points.append(last)
            ends[vertex][east, 1] = len(strands), 0
            ends[to][to_east, -1] = len(strands), len(points) - 1
            strands.append(points)
    return strands, ends


def save(name, strands, holders):
    """Open strands, and four bead numbers for each holder."""
    out = b"Vortikal 1.0  \f\n"
    for points in strands:
        out += b"compAttr" + struct.pack(">I", 0) + b"LOCF" + struct.pack(">I", 12 * len(points))
        out += b"".join(struct.pack(">fff", x, y, 0) for x, y in points)
    out += b"THOL" + struct.pack(">I", len(holders)) + holders + b"endf\n\n\n\n"
    (pathlib.Path(__file__).resolve().parents[2] / "home/knots" / name).write_bytes(out)


def write_sum():
    """Two tangles side by side whose sum is closed; the newest one lies on the right."""
    middle, d = 1.2, DIAGONAL
    arc = [(middle + d, d), (middle + 0.95, 1.0), (middle + 0.7, 1.3), (middle, 1.35)]
    top = arc + [(-x, y) for x, y in reversed(arc)]
    strands = [top, [(x, -y) for x, y in top]]
    strands += [[(-middle + d, y), (middle - d, y)] for y in (d, -d)]
    save("tangle-sum.k", strands, struct.pack(">8i", 0, 17, 19, 8, 16, 7, 15, 18))


def write(name, word, order, turned):
    strands, ends = layout(word)
    firsts = [sum(map(len, strands[:i])) for i in range(len(strands))]
    holders = b""
    for place, vertex in enumerate(order or range(len(word))):
        corners = [(1, 1), (-1, 1), (-1, -1), (1, -1)]
        mirrored = ord(word[vertex]) % 2 == 0
        if place not in turned:
            corners = corners[1:] + corners[:1]
            mirrored = not mirrored
        mirrored = mirrored and len(set(word)) > 1
        beads = [firsts[strand] + bead for strand, bead in (ends[vertex][corner] for corner in corners)]
        # The tangle named last is the newest one, which goes into the first holder.
        holders = struct.pack(">4i", *(-bead if mirrored else bead for bead in beads)) + holders
    save(f"{name}tpoly.k", strands, holders)


write_sum()
for polyhedron in POLYHEDRA:
    write(*polyhedron)
