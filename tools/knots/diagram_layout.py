"""Lays diagrams of knots and links out in space, for the scripts that make knot files.

diagrams.txt holds the prime knots up to 10 crossings and the prime links up to 9 under the names of the published
tables. The knots were drawn from their braid words. The links come from a list of all plane graphs with so many edges;
each was recognised by its complement in regina's census of knot and link exteriors, and the few that this leaves open by
their determinant, volume and linking number.
"""
import math
import os
import struct
import subprocess

HERE = os.path.dirname(os.path.abspath(__file__))
KNOTS = os.path.join(HERE, "..", "..", "home", "knots")
HEIGHT = 1.0  # of a crossing's strands above and below the plane


def read_diagrams():
    """Rows "name a,b,c,d ...": the edges around each crossing, counter-clockwise from a lower one. A name may come
    several times with different diagrams."""
    diagrams = {}
    for line in open(os.path.join(HERE, "diagrams.txt")):
        name, *crossings = line.split()
        diagrams.setdefault(name, []).append([[int(x) for x in c.split(",")] for c in crossings])
    return diagrams


def edge_ends(diagram):
    ends = {}
    for c, crossing in enumerate(diagram):
        for k, edge in enumerate(crossing):
            ends.setdefault(edge, []).append((c, k))
    return ends


def other_end(ends, edge, end):
    a, b = ends[edge]
    return b if end == a else a


def faces(diagram):
    """The longest first; each a row of (crossing, strand by which the border leaves it)."""
    ends, seen, found = edge_ends(diagram), set(), []
    for start in [(c, k) for c in range(len(diagram)) for k in range(4)]:
        face, at = [], start
        while at not in seen:
            seen.add(at)
            face.append(at)
            c, k = other_end(ends, diagram[at[0]][at[1]], at)
            at = c, (k - 1) % 4
        if face:
            found.append(face)
    return sorted(found, key=len, reverse=True)


def angle(r, a, b):
    """Of the triangle of three touching circles, at the first one."""
    cosine = ((r + a) ** 2 + (r + b) ** 2 - (a + b) ** 2) / (2 * (r + a) * (r + b))
    return math.acos(max(-1, min(1, cosine)))


def layout(diagram, outer):
    """Complex places of crossings ("c", i) and middles of edges ("e", i): the centres of touching circles, of which
    every inner face has one too. The outline is convex and reaches 1 from the origin."""

    def border(face):
        return [node for c, k in face for node in (("c", c), ("e", diagram[c][k]))]

    all_faces = faces(diagram)
    ring = border(all_faces[outer])
    triangles = []
    for i, face in enumerate(all_faces):
        nodes = border(face)
        if i != outer:
            triangles += [(("f", i), a, b) for a, b in zip(nodes, nodes[1:] + nodes[:1])]
    around = {}
    for t in triangles:
        for k in range(3):
            around.setdefault(t[k], []).append((t[k - 2], t[k - 1]))

    wanted = dict.fromkeys(around, 2 * math.pi)
    wanted.update(dict.fromkeys(ring, math.pi - 2 * math.pi / len(ring)))
    radius = dict.fromkeys(around, 1.0)
    for _ in range(3000):
        worst = 0
        for node, pairs in around.items():
            n, r = len(pairs), radius[node]
            total = sum(angle(r, radius[a], radius[b]) for a, b in pairs)
            worst = max(worst, abs(total - wanted[node]))
            now, then = math.sin(total / 2 / n), math.sin(wanted[node] / 2 / n)
            radius[node] = (1 - then) / then * now / (1 - now) * r
        if worst < 1e-6:
            break

    a, b, _ = triangles[0]
    place = {a: 0j, b: complex(radius[a] + radius[b])}
    while triangles:
        waiting = []
        for t in triangles:
            for u, v, w in (t, t[1:] + t[:1], t[2:] + t[:2]):
                if u in place and v in place:
                    turn = angle(radius[u], radius[v], radius[w])
                    way = (place[v] - place[u]) / abs(place[v] - place[u])
                    place.setdefault(w, place[u] + way * complex(math.cos(turn), math.sin(turn)) *
                                     (radius[u] + radius[w]))
                    break
            else:
                waiting.append(t)
        triangles = waiting
    middle = sum(place[node] for node in ring) / len(ring)
    size = max(abs(place[node] - middle) for node in ring)
    return {node: (p - middle) / size for node, p in place.items()}


def curves(diagram, outer, size):
    """The components as rows of points."""
    place, ends, seen, components = layout(diagram, outer), edge_ends(diagram), set(), []
    for edge in sorted(ends):
        points, (c, k) = [], ends[edge][0]
        while edge not in seen:
            seen.add(edge)
            for node, height in ((("e", edge), 0), (("c", c), HEIGHT if k % 2 else -HEIGHT)):
                points.append((place[node].real * size, place[node].imag * size, height))
            k = (k + 2) % 4
            edge = diagram[c][k]
            c, k = other_end(ends, edge, (c, k))
        if points:
            components.append(points)
    return components


def read_knot_file(path):
    """The components of a file in one of the two shorter formats."""
    data = open(path, "rb").read()
    at, components = data.index(b"\f") + 2, []
    while True:
        tag, at = data[at:at + 4], at + 4
        if tag == b"endf":
            return components
        if not tag[:1].isupper():
            continue
        word, at = struct.unpack(">I", data[at:at + 4])[0], at + 4
        if not tag[1:2].isupper():
            continue
        payload, at = data[at:at + word], at + word
        if tag == b"LOCF":
            components.append(list(struct.iter_unpack(">3f", payload)))
        if tag == b"LOCS":
            scale, *origin = struct.unpack(">4f", payload[:16])
            steps = struct.iter_unpack(">3H", payload[16:])
            components.append([tuple(o + scale * u for o, u in zip(origin, step)) for step in steps])


def projection(components):
    """The diagram that one sees from above."""
    edges = [(k, i, p[i - 1], p[i]) for k, p in enumerate(components) for i in range(len(p))]
    crossings, passages = [], {}
    for x, (k, i, a, b) in enumerate(edges):
        for m, j, p, q in edges[:x]:
            u, v = (b[0] - a[0], b[1] - a[1]), (q[0] - p[0], q[1] - p[1])
            turn = u[0] * v[1] - u[1] * v[0]
            if turn == 0:
                continue
            w = p[0] - a[0], p[1] - a[1]
            s, t = (w[0] * v[1] - w[1] * v[0]) / turn, (w[0] * u[1] - w[1] * u[0]) / turn
            if not (0 < s < 1 and 0 < t < 1):
                continue
            first_lower = a[2] + s * (b[2] - a[2]) < p[2] + t * (q[2] - p[2])
            # Around the crossing from the start of the lower strand; the other one comes from its right or its left.
            from_right = (turn > 0) == first_lower
            lower, upper = (0, 2), (1, 3) if from_right else (3, 1)
            passages.setdefault(k, []).append((i, s, len(crossings), lower if first_lower else upper))
            passages.setdefault(m, []).append((j, t, len(crossings), upper if first_lower else lower))
            crossings.append([None] * 4)
    edge = 0
    for passed in passages.values():
        passed.sort()
        for n, (_, _, c, (start, _)) in enumerate(passed):
            edge += 1
            crossings[c][start] = edge
            _, _, before, (_, end) = passed[n - 1]
            crossings[before][end] = edge
    return crossings


def oriented(diagram):
    """The same diagram with edges numbered along the components and crossings that begin where the lower strand comes
    in."""
    ends, numbers, begins = edge_ends(diagram), {}, {}
    for edge in sorted(ends):
        c, k = ends[edge][0]
        while edge not in numbers:
            numbers[edge] = len(numbers) + 1
            if k % 2 == 0:
                begins[c] = k
            k = (k + 2) % 4
            edge = diagram[c][k]
            c, k = other_end(ends, edge, (c, k))
    return [[numbers[x] for x in crossing[begins[c]:] + crossing[:begins[c]]] for c, crossing in enumerate(diagram)]


def bracket(diagram):
    """The coefficients of the Kauffman bracket up to a mirror image: they belong to the type. Needs regina."""
    from regina import Link

    polynomial = Link.fromPD(oriented(diagram)).bracket()
    row = tuple(int(polynomial[i].stringValue()) for i in range(polynomial.minExp(), polynomial.maxExp() + 1))
    return max(row, row[::-1], tuple(-x for x in row), tuple(-x for x in row[::-1]))


def relax(program, shapes):
    """Runs the program on rows of (path, components, lines). Each result is saved to its path in the short format. Gives
    the paths of those whose strands keep enough distance, so that they can be relaxed further."""
    lines = []
    for path, components, commands in shapes:
        with open(path + ".txt", "w") as text:
            for points in components:
                text.write("component\n" + "".join("%f %f %f\n" % p for p in points))
        lines += [f"load {path}.txt", *commands, "safe", f"save {path} short"]
    said = subprocess.run([program, "-nographics"], input="\n".join(lines), text=True, check=True,
                          stdout=subprocess.PIPE).stdout
    answers = [line for line in said.splitlines() if line.startswith("Current position")]
    for path, _, _ in shapes:
        os.remove(path + ".txt")
    return {path for (path, _, _), answer in zip(shapes, answers, strict=True) if "not" not in answer}
