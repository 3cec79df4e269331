#!/usr/bin/env python3
"""Makes `loc`, the places of Mercury, Venus and Mars as the Sun sees them at the start of the year 2000.

Each line holds right ascension (h m s), declination (degrees, minutes, seconds) and distance (AU), computed from the mean
orbits: half axis, eccentricity, inclination, mean longitude, longitudes of the perihelion and of the node.
"""
import math
import pathlib

ORBITS = [(0.38709927, 0.20563593, 7.00497902, 252.25032350, 77.45779628, 48.33076593),
          (0.72333566, 0.00677672, 3.39467605, 181.97909950, 131.60246718, 76.67984255),
          (1.52371034, 0.09339410, 1.84969142, -4.55343205, -23.94362959, 49.55953891)]
TILT = math.radians(23.43928)  # of the ecliptic


def sexagesimal(x):
    tenths = round(abs(x) * 36000)
    return f"{'-' if x < 0 else ''}{tenths // 36000} {tenths // 600 % 60} {tenths % 600 / 10}"


def place(a, e, inclination, longitude, perihelion, node):
    inclination, node_angle = math.radians(inclination), math.radians(node)
    mean = math.radians(longitude - perihelion)
    anomaly = mean
    for _ in range(50):
        anomaly = mean + e * math.sin(anomaly)
    x, y = a * (math.cos(anomaly) - e), a * math.sqrt(1 - e * e) * math.sin(anomaly)
    w = math.radians(perihelion - node)
    x, y = x * math.cos(w) - y * math.sin(w), x * math.sin(w) + y * math.cos(w)
    y, z = y * math.cos(inclination), y * math.sin(inclination)
    x, y = (x * math.cos(node_angle) - y * math.sin(node_angle), x * math.sin(node_angle) + y * math.cos(node_angle))
    return x, y * math.cos(TILT) - z * math.sin(TILT), y * math.sin(TILT) + z * math.cos(TILT)


def line(orbit):
    x, y, z = place(*orbit)
    r = math.hypot(x, y, z)
    return f"{sexagesimal(math.degrees(math.atan2(y, x)) % 360 / 15)} {sexagesimal(math.degrees(math.asin(z / r)))} {r:.8f}"


(pathlib.Path(__file__).resolve().parents[1] / "home/loc").write_text("".join(line(orbit) + "\n" for orbit in ORBITS))
