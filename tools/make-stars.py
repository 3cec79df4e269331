#!/usr/bin/env python3
"""Makes BSC5.bin, the catalogue of the stars that the naked eye can see, out of two Debian packages.

xplanet has places, magnitudes and numbers from the Bright Star Catalogue (5th revised edition); kstars-data has the
spectral types and proper motions of the same stars by their HD numbers.
"""
import math
import pathlib
import struct
import subprocess
import tempfile

# Bright double stars that kstars-data has no type for, or another one.
TYPES = {1708: "G5", 5459: "G2", 5460: "K1", 2891: "A1", 5958: "M3", 5506: "K0"}
MAS = math.radians(1 / 3_600_000)


def packages(folder):
    subprocess.run(["apt-get", "download", "xplanet", "kstars-data"], cwd=folder, check=True)
    for package in folder.glob("*.deb"):
        subprocess.run(["dpkg", "-x", package, folder / "files"], check=True)
    return folder / "files/usr/share"


def motions_and_types(path):
    """HD number to (proper motions in mas per year, spectral type)."""
    data = path.read_bytes()
    fields = struct.unpack_from("<H", data, 127)[0]
    index = 129 + 16 * fields + 4  # behind the description of the fields and the number of sky cells
    first = struct.unpack_from("<I", data, index + 4)[0]
    stars = {}
    for at in range(first, len(data) - 31, 32):
        _, _, d_ra, d_dec, _, hd, _, _, kind = struct.unpack_from("<6i2h2s", data, at)
        if hd:
            stars.setdefault(hd, (d_ra / 10, d_dec / 10, kind))
    return stars


def main():
    with tempfile.TemporaryDirectory() as name:
        share = packages(pathlib.Path(name))
        known = motions_and_types(share / "kstars/unnamedstars.dat") | motions_and_types(share / "kstars/namedstars.dat")
        lines = (share / "xplanet/stars/BSC").read_text(encoding="latin-1").splitlines()
    stars = []
    for line in lines:
        if line.startswith("#") or line.count('"') != 2:
            continue
        place, _, numbers = line.split('"')
        dec, ra, magnitude = map(float, place.split())
        hr, hd = map(int, numbers.split()[:2])
        d_ra, d_dec, kind = known.get(hd, (0, 0, b"\0\0"))
        kind = TYPES[hr].encode() if hr in TYPES else kind
        stars.append((hr, math.radians(15 * ra), math.radians(dec), kind, round(100 * magnitude), MAS * d_ra, MAS * d_dec))
    stars.sort()
    with open(pathlib.Path(__file__).resolve().parents[1] / "home/BSC5.bin", "wb") as out:
        out.write(struct.pack("<7i", 0, 1, -len(stars), 1, 1, 1, 32))
        for star in stars:
            out.write(struct.pack("<f2d2sh2f", *star))
    print(len(stars), "stars,", sum(s[3] > b"A" for s in stars), "with a spectral type")


main()
