#!/usr/bin/env python3
"""Makes the short lattice knots and links in home/knots/mscl, one for each diagram of the table.

  make-mscl.py PROGRAM [NAME ...]

Each is made large, so that no strands meet when it is snapped to the lattice, and shortened by many random moves,
cooled and warmed in turn. The result is short; whether anything shorter exists isn't known for most of them. Rings that
aren't linked would drift apart; they are squares in a row.
"""
import os
import subprocess
import sys
import tempfile

HERE = os.path.dirname(os.path.abspath(__file__))
KNOTS = os.path.join(HERE, "..", "..", "home", "knots")
ROUNDS = 24
UNLINKS = ["0.1"] + [f"0.{n}.1" for n in range(2, 6)]
SIZES = 30, 34, 38, 42  # tried until no two beads come to one site


def shorten(program, name, size):
    """One run of the program: the number of steps that are left, or None."""
    target = os.path.join("mscl", name)
    lines = ["clk init", "clk jitter 0", f"load {name}", f"fitto {size}", "embed clk", "clk load",
             "clk search 1", "clk z .1", "clk step 400000"]
    for _ in range(ROUNDS):
        lines += ["clk z .195", "clk step 40000", "clk z .1", "clk step 80000", "clk method move0", "clk step 20000",
                  "clk method bfacf", "clk step 80000"]
    lines += ["load |min", "centre", "trans to lattice", f"name {name}", f"save {target} clk", "exit", ""]
    run = subprocess.run([program, "-nographics"], input="\n".join(lines), text=True, capture_output=True, cwd=KNOTS)
    found = [line.split()[5] for line in run.stdout.splitlines() if line.startswith("Found min step candidate")]
    return found[-1] if found else None


def lay_squares(program, name):
    """For the unlinks. Returns the number of steps."""
    count = UNLINKS.index(name) + 1
    squares = [[(3 * k + x, y, 0) for x, y in ((0, 0), (1, 0), (1, 1), (0, 1))] for k in range(count)]
    with tempfile.NamedTemporaryFile("w", suffix=".txt") as file:
        file.write("\n\n".join("\n".join("%d %d %d" % site for site in square) for square in squares) + "\n")
        file.flush()
        lines = f"load {file.name}\ncentre\ntrans to lattice\nname {name}\nsave mscl/{name} clk\n"
        subprocess.run([program, "-nographics"], input=lines, text=True, capture_output=True, cwd=KNOTS, check=True)
    return 4 * count


def main():
    program = os.path.abspath(sys.argv[1])
    names = sys.argv[2:]
    if not names:
        with open(os.path.join(HERE, "diagrams.txt")) as table:
            names = UNLINKS + list(dict.fromkeys(line.split()[0] for line in table if line.strip()))
    os.makedirs(os.path.join(KNOTS, "mscl"), exist_ok=True)
    for name in names:
        if name in UNLINKS:
            steps = lay_squares(program, name)
        else:
            steps = next(filter(None, (shorten(program, name, size) for size in SIZES)), "failed")
        print(name, steps, flush=True)
        for alias in [name.replace(".", "_")] + ["trefoil"] * (name == "3.1"):
            path = os.path.join(KNOTS, "mscl", alias)
            if not os.path.lexists(path):
                os.symlink(name, path)


if __name__ == "__main__":
    main()
