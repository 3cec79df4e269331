#!/usr/bin/env python3
"""Writes dna-A.txt, dna-T.txt, dna-G.txt and dna-C.txt: the flat rings of the four bases, from rounded bond geometry.

Places are in angstroms within the plane of the base, the backbone up and to the left.
"""
import pathlib

CARBON, NITROGEN, OXYGEN, BACKBONE = range(4)
KIND = {"C": CARBON, "N": NITROGEN, "O": OXYGEN, "B": BACKBONE}
BASES = {
    "A": ("adenine", "N -1.29 4.50  C 0.02 4.90  N 0.88 3.90  C 0.07 2.77  C 0.37 1.40  N 1.61 0.91  N -0.67 0.53 "
                     "C -1.91 1.02  N -2.32 2.29  C -1.27 3.12  B -2.48 5.35"),
    "T": ("thymine", "N -1.28 4.50  C -1.46 3.14  O -2.56 2.61  N -0.30 2.41  C 0.99 2.90  O 1.94 2.12  C 1.11 4.34 "
                     "C 2.47 4.96  C -0.02 5.06  B -2.48 5.35"),
    "G": ("guanine", "N -1.29 4.55  C 0.02 4.96  N 0.87 3.97  C 0.07 2.83  C 0.42 1.46  O 1.55 0.96  N -0.70 0.64 "
                     "C -2.00 1.09  N -2.95 0.14  N -2.34 2.36  C -1.27 3.18  B -2.48 5.40"),
    "C": ("cytosine", "N -1.29 4.54  C -1.47 3.16  O -2.63 2.71  N -0.39 2.34  C 0.84 2.87  N 1.88 2.03  C 1.06 4.28 "
                      "C -0.02 5.07  B -2.48 5.40"),
}

for letter, (name, atoms) in BASES.items():
    words = atoms.split()
    lines = [f"% {name}; atoms: 0 carbon, 1 nitrogen, 2 oxygen, 3 backbone", "s 0.55", "t 0.5 -3 0"]
    for kind, x, y in zip(words[::3], words[1::3], words[2::3]):
        lines.append(f"a {KIND[kind]} {x} {y} 0")
    (pathlib.Path(__file__).resolve().parents[1] / "home" / f"dna-{letter}.txt").write_text("\n".join(lines) + "\n")
