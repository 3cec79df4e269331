#!/usr/bin/env python3
"""Makes the sounds for the command oal: half a second each that repeats without a click."""
import math
import pathlib
import random
import struct

RATE, SAMPLES = 22050, 11025

# Partials (cycles in half a second, loudness): a whole number of cycles closes the loop.
random.seed(5)
SOUNDS = {
    "low": [(55, 1), (110, 0.5), (165, 0.3), (220, 0.1)],
    "middle": [(110, 1), (220, 0.3), (330, 0.3)],
    "high": [(220, 1), (440, 0.4), (880, 0.1)],
    "wind": [(n, 1 / (1 + ((n - 200) / 60) ** 2)) for n in range(20, 800, 3)],
}

for name, partials in SOUNDS.items():
    wave = [0.0] * SAMPLES
    for cycles, loudness in partials:
        phase = random.random() * 2 * math.pi
        for i in range(SAMPLES):
            wave[i] += loudness * math.sin(2 * math.pi * cycles * i / SAMPLES + phase)
    most = max(map(abs, wave))
    data = struct.pack(f"<{SAMPLES}h", *(round(24000 * w / most) for w in wave))
    header = struct.pack("<4sI4s4sIHHIIHH4sI", b"RIFF", 36 + len(data), b"WAVE", b"fmt ", 16, 1, 1, RATE, 2 * RATE, 2, 16,
                         b"data", len(data))
    with open(pathlib.Path(__file__).resolve().parents[1] / f"home/sound/{name}.wav", "wb") as file:
        file.write(header + data)
