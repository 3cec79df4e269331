#!/usr/bin/env python3
"""Shrinks the knots of the table that would reach over the upper or lower edge of the window when they are loaded.

  fit-window.py

Runs after make-catalogue.py. Only the scale and the origin of the points change, so nothing is rounded.
"""
import math
import os
import re
import struct

KNOTS = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "..", "home", "knots")
VSCALE, DISTANCE, FIELD_OF_VIEW, RADIUS = 0.35, 8, 60, 0.9  # what the program starts with
HALF_WINDOW = DISTANCE * math.tan(math.radians(FIELD_OF_VIEW / 2))
MOST, WANTED = 0.97, 0.95  # of half the window


def sections(content):
    """Where the payloads of the points begin and end."""
    at = content.index(b"\f\n") + 2
    while content[at:at + 4] != b"endf":
        tag = content[at:at + 4]
        if tag in (b"comp", b"Attr"):
            at += 4 if tag == b"comp" else 8
            continue
        end = at + 8 + struct.unpack(">I", content[at + 4:at + 8])[0]
        if tag == b"LOCS":
            yield at + 8, end
        at = end


def reach(points, factor):
    """How much of half the window the drawn knot takes at this size."""
    return max((abs(y) * factor + RADIUS) * VSCALE / (HALF_WINDOW * (1 - z * factor * VSCALE / DISTANCE))
               for y, z in points)


for name in sorted(os.listdir(KNOTS)):
    path = os.path.join(KNOTS, name)
    if os.path.islink(path) or not re.fullmatch(r"\d+(\.\d+)+", name):
        continue
    with open(path, "rb") as file:
        content = bytearray(file.read())
    points = []
    for start, end in sections(content):
        scale, _, y, z = struct.unpack_from(">4f", content, start)
        steps = struct.unpack_from(f">{(end - start - 16) // 2}H", content, start + 16)
        points += [(y + scale * j, z + scale * k) for j, k in zip(steps[1::3], steps[2::3])]
    if not points or reach(points, 1) <= MOST:
        continue
    low, high = 0.1, 1
    for _ in range(40):
        middle = (low + high) / 2
        low, high = (middle, high) if reach(points, middle) < WANTED else (low, middle)
    for start, _ in sections(content):
        struct.pack_into(">4f", content, start, *(low * x for x in struct.unpack_from(">4f", content, start)))
    with open(path, "wb") as file:
        file.write(content)
    print(name, round(low, 3))
