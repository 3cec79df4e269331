#!/usr/bin/env python3
"""Writes the fractions of the two-bridge knots and links of the published tables.

  make-fractions.py PROGRAM

The program makes the knot of every fraction and of every knot file; equal polynomials tell which belong together. A
star marks the mirror image of the file. Among the fractions of one knot the one with the smallest expansion is taken.
"""
import math
import pathlib
import re
import subprocess
import sys
import tempfile

HERE = pathlib.Path(__file__).resolve().parent


def expansion(p, q):
    terms = []
    while q:
        terms.append(p // q)
        p, q = q, p % q
    return terms


def crossings(p, q):
    return sum(expansion(p, q))


def two_bridge(components, most_crossings):
    """One fraction for each chirality, by crossings."""
    found = []
    for p in range(2, 400):
        if p % 2 == components % 2:
            for q in range(1, p):
                if math.gcd(p, q) == 1:
                    equal = [q, pow(q, -1, p)]
                    if components == 2:  # also with one component reversed
                        equal += [(x + p) % (2 * p) % p for x in equal]
                    if q == min(equal, key=lambda x: expansion(p, x)) and crossings(p, q) <= most_crossings:
                        found.append((p, q))
    return sorted(found, key=lambda f: (crossings(*f), f))


def polynomials(program, lines):
    """What homfly says of the links that these lines make; of links for both directions of a component."""
    def ask(commands):
        text = "verbose = 0\n" + "".join(f"{command}\necho @\nhomfly\n" for command in commands)
        answer = subprocess.run([program, "-nographics"], input=text, capture_output=True, text=True, check=True)
        return [part.strip().split("\n")[0] for part in answer.stdout.split("@")[1:]]

    with tempfile.TemporaryDirectory() as folder:
        files = [pathlib.Path(folder) / f"{i}.txt" for i in range(len(lines))]
        straight = ask([f"{line}\nsave {file}" for line, file in zip(lines, files)])
        for file in files:
            first, *others = file.read_text().strip().split("\n\n")
            file.write_text("\n\n".join(["\n".join(reversed(first.split("\n"))), *others]) + "\n")
        return [frozenset(pair) for pair in zip(straight, ask([f"load {file}" for file in files]))]


def write(program, file, components, most_crossings):
    pattern = r"\d+\.\d+" if components == 1 else r"\d+\.2\.\d+"
    names = sorted((path.name for path in (HERE / "knots").iterdir() if re.fullmatch(pattern, path.name)),
                   key=lambda name: [int(n) for n in name.split(".")])
    known = {}
    for name, straight, mirrored in zip(names, polynomials(program, [f"load {n}" for n in names]),
                                        polynomials(program, [f"load {n}\nreflect z" for n in names])):
        known.setdefault(mirrored, []).append(name + "*")
        known.setdefault(straight, []).append(name)
    fractions = [(0, 1)] * (components == 2) + [(1, 1)] * (components == 1) + two_bridge(components, most_crossings)
    rows = []
    for (p, q), polynomial in zip(fractions, polynomials(program, [f"tangle ({p}/{q})" for p, q in fractions])):
        fitting = [n for n in known.get(polynomial, []) if p < 2 or int(n.split(".")[0]) == crossings(p, q)]
        if fitting:
            rows.append((fitting[-1], p, q))
        else:
            print("no file for", p, q, file=sys.stderr)
    rows.sort(key=lambda row: [int(n) for n in row[0].strip("*").split(".")] + [row[0].endswith("*")])
    (HERE / file).write_text(f"{len(rows)}\n" + "".join(f"{name} {p} {q}\n" for name, p, q in rows))


write(sys.argv[1], "ConwayFractions.txt", 1, 10)
write(sys.argv[1], "ConwayFractionsLinks.txt", 2, 9)
