#!/usr/bin/env python3
"""Makes the short lattice knots and links in home/knots/mscl, one for each diagram of the table.

  make-mscl.py PROGRAM [NAME ...]

Each is made large, so that no strands meet when it is snapped to the lattice, and shortened by many random moves,
cooled and warmed in turn. The result is short; whether anything shorter exists isn't known for most of them.
"""
import os
import subprocess
import sys

KNOTS = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "knots")
ROUNDS = 24


def shorten(program, name):
    """One run of the program; it says how many steps are left."""
    target = os.path.join("mscl", name)
    lines = ["clk init", "clk jitter 0", f"load {name}", "fitto 30", "refine length 1", "embed clk", "clk load",
             "clk search 1", "clk z .1", "clk step 400000"]
    for _ in range(ROUNDS):
        lines += ["clk z .195", "clk step 40000", "clk z .1", "clk step 80000", "clk method move0", "clk step 20000",
                  "clk method bfacf", "clk step 80000"]
    lines += ["load |min", "centre", "trans to lattice", f"name {name}", f"save {target} clk", "exit", ""]
    run = subprocess.run([program, "-nographics"], input="\n".join(lines), text=True, capture_output=True, cwd=KNOTS)
    found = [line.split()[5] for line in run.stdout.splitlines() if line.startswith("Found min step candidate")]
    print(name, found[-1] if found else "failed", flush=True)


def main():
    program = os.path.abspath(sys.argv[1])
    names = sys.argv[2:]
    if not names:
        with open(os.path.join(KNOTS, "diagrams.txt")) as table:
            names = list(dict.fromkeys(line.split()[0] for line in table if line.strip()))
    os.makedirs(os.path.join(KNOTS, "mscl"), exist_ok=True)
    for name in names:
        shorten(program, name)


if __name__ == "__main__":
    main()
