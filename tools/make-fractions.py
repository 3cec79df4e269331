#!/usr/bin/env python3
"""Writes the fractions of the two-bridge knots and links of the published tables.

  make-fractions.py PROGRAM

The knots, with their names and hands, are those of the program's own list. For links the program makes the link of
every fraction and of every file; equal polynomials tell which belong together. A star marks the mirror image of the
file. Among the fractions of one knot the one with the smallest expansion is taken.
"""
import math
import pathlib
import re
import subprocess
import sys
import tempfile

HOME = pathlib.Path(__file__).resolve().parents[1] / "home"
KNOT_LIST = HOME.parent / "src/tangle/solver/knot_list.cpp"


def expansion(p, q):
    terms = []
    while q:
        terms.append(p // q)
        p, q = q, p % q
    return terms


def crossings(p, q):
    return sum(expansion(p, q))


def chosen(p, q):
    return min(q, pow(q, -1, p), key=lambda x: expansion(p, x))


def knots():
    """Rows (name, p, q) from the Conway symbols of the list."""
    source = KNOT_LIST.read_text()
    table = source[source.index("kTable[]"):source.index("kFirstOf11")]
    rows = [("0.1", 1, 1)]
    for size, texts in re.findall(r'\{(\d+),\s*\d+,((?:\s*"[^"]*")+)', table):
        for number, symbol in enumerate("".join(re.findall(r'"([^"]*)"', texts)).split(), 1):
            if not symbol[0].isdigit():
                continue
            p, q = 1, 0
            for digit in symbol.rstrip("*"):
                p, q = int(digit) * p + q, p
            own, mirror = chosen(p, q), chosen(p, p - q)
            if symbol.endswith("*"):
                own, mirror = mirror, own
            rows.append((f"{size}.{number}", p, own))
            if mirror != own:
                rows.append((f"{size}.{number}*", p, mirror))
    return rows


def two_bridge_links(most_crossings):
    """One fraction for each chirality, by crossings."""
    found = [(p, q) for p in range(2, 400, 2) for q in range(1, p)
             if math.gcd(p, q) == 1 and q == chosen(p, q) and crossings(p, q) <= most_crossings]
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


def links(program, most_crossings):
    names = [path.name for path in (HOME / "knots").iterdir() if re.fullmatch(r"\d+\.2\.\d+", path.name)]
    known = {}
    for name, straight, mirrored in zip(names, polynomials(program, [f"load {n}" for n in names]),
                                        polynomials(program, [f"load {n}\nreflect z" for n in names])):
        known.setdefault(straight, []).append(name)
        if mirrored != straight:
            known.setdefault(mirrored, []).append(name + "*")
    fractions = [(0, 1)] + two_bridge_links(most_crossings)
    rows = []
    for (p, q), polynomial in zip(fractions, polynomials(program, [f"tangle ({p}/{q})" for p, q in fractions])):
        fitting = [n for n in known.get(polynomial, []) if p < 2 or int(n.split(".")[0]) == crossings(p, q)]
        if len(fitting) != 1:
            sys.exit(f"the polynomial of {p}/{q} fits {fitting or 'no file'}")
        rows.append((fitting[0], p, q))
    return rows


def write(file, rows):
    rows.sort(key=lambda row: [int(n) for n in row[0].strip("*").split(".")] + [row[0].endswith("*")])
    (HOME / file).write_text(f"{len(rows)}\n" + "".join(f"{name} {p} {q}\n" for name, p, q in rows))


write("ConwayFractions.txt", knots())
write("ConwayFractionsLinks.txt", links(sys.argv[1], 9))
