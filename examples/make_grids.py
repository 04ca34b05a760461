#!/usr/bin/env python3
"""Writes the grids of the examples and the strings of cells along their open boundaries.

Change a bed or a resolution below and run this script again; the examples run without it.
`make_grids.py N FOLDER` writes only the inlet's files, with cells N times narrower, into a folder: N = 25
gives 1.1 million cells.
"""
import sys
from math import cos, exp, hypot, pi, sin
from pathlib import Path

HERE = Path(__file__).resolve().parent


def figures(depth):
    """Four digits, but centimetres at least, however far the reference level lies from the water."""
    return f"{depth:.4g}" if abs(depth) < 100 else f"{round(depth, 2):.7g}"


# --- telescoping grids -------------------------------------------------------------------------------------

SIDES = (0, 1), (1, 0), (0, -1), (-1, 0)  # north, east, south, west
INACTIVE = -999  # the depth of land that is listed


class Telescoping:
    """Square cells of a coarse lattice, halved wherever `size(x, y)` asks for smaller ones at a cell's centre.

    `depth(x, y)` is positive below the reference level, None on land. A cell alone among land becomes land: the program
    refuses it.
    """

    def __init__(self, columns, rows, coarsest, size, depth):
        self.coarsest, self.depth, self.alone = coarsest, depth, set()
        self.leaves = set()  # (level, column, row), the width halves from level to level
        for i in range(columns):
            for j in range(rows):
                self._refine((0, i, j), size)
        self._grade()
        wet = {c for c in self.leaves if not self.is_land(c)}
        self.alone = {c for c in wet if not any(n in wet for d in SIDES for n in self._side(c, *d))}
        cells = list(wet - self.alone)
        cells.sort(key=lambda c: self.centre(c)[::-1])  # row by row from the south
        self.number = {c: n for n, c in enumerate(cells, 1)}
        # Land is left out, but for a cell that shares a larger one's side with water: a side needs both halves.
        sides = (self._side(c, *d) for c in cells for d in SIDES)
        twins = {c for side in sides if any(c in self.number for c in side) for c in side if c not in self.number}
        self.number.update({c: n for n, c in enumerate(sorted(twins), len(cells) + 1)})

    def width(self, cell):
        return self.coarsest / 2 ** cell[0]

    def centre(self, cell):
        return tuple((k + 0.5) * self.width(cell) for k in cell[1:])

    def is_land(self, cell):
        return cell in self.alone or self.depth(*self.centre(cell)) is None

    def _quarters(self, cell):
        level, i, j = cell
        return [(level + 1, 2 * i + a, 2 * j + b) for a in (0, 1) for b in (0, 1)]

    def _refine(self, cell, size):
        if self.width(cell) > size(*self.centre(cell)):
            for quarter in self._quarters(cell):
                self._refine(quarter, size)
        else:
            self.leaves.add(cell)

    def _grade(self):
        """No side may meet cells of less than half the width."""
        todo = sorted(self.leaves, reverse=True)
        while todo:
            level, i, j = todo.pop()
            for di, dj in SIDES:
                for up in range(2, level + 1):
                    coarse = (level - up, (i + di) >> up, (j + dj) >> up)
                    if coarse in self.leaves:
                        self.leaves.remove(coarse)
                        self.leaves.update(self._quarters(coarse))
                        todo += self._quarters(coarse) + [(level, i, j)]

    def _side(self, cell, di, dj):
        """The one or two neighbours on a side, clockwise around the cell."""
        level, i, j = cell
        for same in ((level, i + di, j + dj), (level - 1, (i + di) >> 1, (j + dj) >> 1)):
            if same in self.leaves:
                return [same]
        first, second = {(0, 1): (0, 1), (1, 0): (1, 0), (0, -1): (1, 0), (-1, 0): (0, 1)}[di, dj]
        halves = []
        for half in (first, second):
            a = 2 * i + (half if di == 0 else 2 if di > 0 else -1)
            b = 2 * j + (half if dj == 0 else 2 if dj > 0 else -1)
            halves.append((level + 1, a, b))
        return halves

    def write(self, file, title):
        lines = [title, f"0 0 0 {len(self.number)}"]
        for cell, n in self.number.items():
            x, y = self.centre(cell)
            w = self.width(cell)
            slots = [c for d in SIDES for c in (self._side(cell, *d) + [None])[:2]]
            neighbours = " ".join(str(self.number.get(c, 0)) for c in slots)
            depth = INACTIVE if self.is_land(cell) else self.depth(x, y)
            lines.append(f"{n} {x:.10g} {y:.10g} {w:.10g} {w:.10g} {neighbours} {figures(depth)}")
        file.write_text("\n".join(lines) + "\n")

    def cells(self, chosen):
        """The numbers of the chosen water cells, in their order along the axis on which they have more places."""
        found = [c for c in self.number if chosen(*self.centre(c), self.width(c)) and not self.is_land(c)]
        along = max((0, 1), key=lambda axis: len({self.centre(c)[axis] for c in found}))
        return [self.number[c] for c in sorted(found, key=lambda c: self.centre(c)[along])]


def write_strings(file, strings):
    lines = [f"{len(strings)} strings"]
    for name, cells in strings.items():
        lines.append(f"{len(cells)} cells: {name}")
        lines += [" ".join(map(str, cells[i : i + 10])) for i in range(0, len(cells), 10)]
    file.write_text("\n".join(lines) + "\n")


# --- meshes ------------------------------------------------------------------------------------------------


class Mesh:
    """A mesh that grows by rows of nodes; `depth(x, y)` is positive below the reference level."""

    def __init__(self, depth):
        self.depth, self.nodes, self.elements, self.strings = depth, [], [], []

    def row(self, points):
        first = len(self.nodes) + 1
        self.nodes += points
        return list(range(first, first + len(points)))

    def quadrilaterals(self, a, b):
        self.elements += [("E4Q", a[k], b[k], b[k + 1], a[k + 1]) for k in range(len(a) - 1)]

    def triangles(self, a, b):
        """Between rows of different numbers of nodes: each triangle takes the next node of the row behind."""
        i = j = 0
        while i < len(a) - 1 or j < len(b) - 1:
            if (i + 0.5) * (len(b) - 1) < (j + 0.5) * (len(a) - 1):
                self.elements.append(("E3T", a[i], b[j], a[i + 1]))
                i += 1
            else:
                self.elements.append(("E3T", a[i], b[j], b[j + 1]))
                j += 1

    def write(self, file):
        lines = ["MESH2D"]
        for n, (kind, *nodes) in enumerate(self.elements, 1):
            lines.append(f"{kind} {n} {' '.join(map(str, nodes))} 1")
        for n, (x, y) in enumerate(self.nodes, 1):
            lines.append(f"ND {n} {x:.2f} {y:.2f} {self.depth(x, y):.3f}")
        for string in self.strings:
            ends = string[:-1] + [-string[-1]]
            lines += ["NS " + " ".join(map(str, ends[i : i + 10])) for i in range(0, len(ends), 10)]
        file.write_text("\n".join(lines) + "\n")


# --- the examples ------------------------------------------------------------------------------------------


def inlet(folder, finer=1):
    """A bay of 6.4 km x 3.2 km behind a barrier, with an inlet 200 m wide at x = 3200 m."""
    shore, bay = 3200, 4000  # the barrier's southern and northern side

    def size(x, y):
        r = hypot(x - 3200, 0.8 * (y - 3700))
        return 25 if r < 450 else 50 if r < 800 else 100 if r < 1400 else 200 if r < 2400 else 400

    def depth(x, y):
        off = abs(x - 3200)
        if shore < y < bay:
            return 4.0 if off < 100 else None
        if y < shore:
            return 4.0 + 8.0 * (shore - y) / shore
        # Two flood shoals that fall dry at low water, with the channel between them.
        shoals = sum(exp(-(((x - xs) / 200) ** 2) - ((y - 4450) / 170) ** 2) for xs in (2870, 3530))
        return 2.5 + 1.5 * exp(-((off / 120) ** 2) - ((y - bay) / 500) ** 2) - 2.8 * shoals

    grid = Telescoping(16 * finer, 18 * finer, 400 / finer, lambda x, y: size(x, y) / finer, depth)
    grid.write(folder / "inlet.tel", "A bay behind a barrier")
    write_strings(folder / "sea.bid", {"southern edge": grid.cells(lambda x, y, w: y < w)})


def storm():
    """The inlet's grid, and a hurricane that passes 30 km to the west of it, going north at 20 km/h.

    Pressure and wind are those of Holland (1980) with B = 1 and without the earth's rotation; the wind at 10 m
    is 0.8 times the gradient wind.
    """
    ambient, drop, radius, air = 101325.0, 4500.0, 30e3, 1.15

    def weather(x, y, hours):
        east, north = x + 26.8e3, y - 3600 - 20e3 * (hours - 14)
        r = hypot(east, north)
        speed = 0.8 * (drop / air * radius / r * exp(-radius / r)) ** 0.5
        return -speed * north / r, speed * east / r, ambient - drop * (1 - exp(-radius / r))

    folder = HERE / "storm"
    inlet(folder)
    points = [(x, y) for y in (8600, 3600, -1400) for x in (-1800, 3200, 8200)]  # from the north-west
    records = ["%.2f %.2f %.0f" % weather(x, y, hours) for hours in range(26) for x, y in points]
    (folder / "storm.txt").write_text("\n".join(records) + "\n")
    at_sea = [f"{hours} {weather(3200, 0, hours)[2]:.0f}" for hours in range(26)]
    (folder / "barometer.xys").write_text("\n".join(['XYS 1 26 "Pressure at sea, Pa"'] + at_sea) + "\n")


def river_mouth():
    """A river of 4 km x 200 m flows to the east and meets the sea between coasts that open by 120 degrees."""
    opening = pi / 3  # to each side
    mouth = 100 / sin(opening)  # radius of the first row of nodes in the sea
    centre = -mouth * cos(opening)

    def depth(x, y):
        r = hypot(x - centre, y)
        if x <= 0 or r <= mouth:
            return 4.0 + 1e-4 * min(x, 0)
        bar = 2.5 * exp(-(((r - 700) / 250) ** 2))
        return 4.0 + 0.002 * (r - mouth) - bar

    mesh = Mesh(depth)
    last = None
    for x in range(-4000, 0, 100):
        row = mesh.row([(x, y) for y in range(-100, 101, 25)])
        if last:
            mesh.quadrilaterals(last, row)
        else:
            mesh.strings.append(row)
        last = row
    r = mouth
    while r < 4000:
        spacing = 30 + 0.08 * (r - mouth)
        n = round(2 * opening * r / spacing)
        angles = [opening * (2 * k / n - 1) for k in range(n + 1)]
        row = mesh.row([(centre + r * cos(a), r * sin(a)) for a in angles])
        if r == mouth:
            mesh.quadrilaterals(last, row)
        else:
            mesh.triangles(last, row)
        last = row
        r += 0.87 * spacing
    mesh.strings.append(last)
    mesh.write(HERE / "river_mouth/river_mouth.2dm")


def flume():
    """100 m long and 2 m wide, with a bed that falls by 0.2 m to the east."""
    grid = Telescoping(100, 2, 1, lambda x, y: 1, lambda x, y: 0.1 + 0.002 * x)
    grid.write(HERE / "flume/flume.tel", "A flume")
    ends = {
        "inflow": grid.cells(lambda x, y, w: x < w),
        "weir": grid.cells(lambda x, y, w: x > 100 - w),
    }
    write_strings(HERE / "flume/ends.bid", ends)


def marsh():
    """A river of 3 km x 300 m flows east into the sea. North of it a marsh lies behind a dike with a gate."""

    def is_gate(x, y, w=0):
        return 300 < y < 400 and 2000 < x < 2200

    def depth(x, y):
        if x > 3000:
            return 3.0 + 0.002 * (x - 3000)
        if y < 300:
            return 3.0
        return 1.5 if is_gate(x, y) or (y > 400 and 1400 < x < 2900) else None

    grid = Telescoping(34, 12, 100, lambda x, y: 100, depth)
    grid.write(HERE / "marsh/marsh.tel", "A marsh beside a river's mouth")
    strings = {
        "river": grid.cells(lambda x, y, w: x < w),
        "sea": grid.cells(lambda x, y, w: x > 3400 - w),
        "gate": grid.cells(is_gate),
        "the ends of the culvert": grid.cells(lambda x, y, w: y == 850 and x in (2850, 3050)),
    }
    write_strings(HERE / "marsh/marsh.bid", strings)


def trench():
    """A flume of 30 m x 0.5 m. A trench, 0.15 m deep and 3 m wide at its foot, crosses it at x = 8 m."""
    slope = 0.00057  # at which friction keeps the water 0.39 m deep

    def depth(x, y):
        return 0.39 - slope * (30.0 - x) + min(max(0.1 * (3.0 - abs(x - 8.0)), 0.0), 0.15)

    grid = Telescoping(120, 2, 0.25, lambda x, y: 0.25, depth)
    grid.write(HERE / "trench/trench.tel", "A trench across a flume")
    ends = {
        "inflow": grid.cells(lambda x, y, w: x < w),
        "outflow": grid.cells(lambda x, y, w: x > 30 - w),
    }
    write_strings(HERE / "trench/ends.bid", ends)


# --- wave grids --------------------------------------------------------------------------------------------


def write_wave_depths(path, columns, rows, width, depth):
    """A depth file of square cells; `depth(x, y)` is taken at their centres."""
    lines = [f"{columns} {rows} {width}"]
    for j in reversed(range(rows)):
        lines.append(" ".join(figures(depth((i + 0.5) * width, (j + 0.5) * width)) for i in range(columns)))
    path.write_text("\n".join(lines) + "\n")


def wave_spectrum(frequencies, height, period, direction):
    """Rows of energy densities for 35 directions: JONSWAP in frequency, cos^20 about the direction."""
    step, peak = frequencies[1] - frequencies[0], 1 / period

    def shape(f):
        width = 0.07 if f <= peak else 0.09
        return f**-5 * exp(-1.25 * (peak / f) ** 4) * 3.3 ** exp(-((f / peak - 1) ** 2) / (2 * width**2))

    spread = [max(cos((5 * d - 90 - direction) * pi / 180), 0) ** 20 for d in range(1, 36)]
    scale = (height / 4) ** 2 / (sum(map(shape, frequencies)) * step * sum(spread) * pi / 36)
    return [" ".join(f"{round(scale * shape(f) * s, 3):g}" for s in spread) for f in frequencies]


def jetty():
    """A beach of 1:80 facing west, 800 m by 1000 m, with a jetty and a detached breakwater."""
    folder = HERE / "jetty"
    write_wave_depths(folder / "jetty.dep", 80, 100, 10, lambda x, y: 9.5 - x / 80)
    cells = [f"{i} {j} 1 -3" for i in range(40, 81) for j in (25, 26)]  # the jetty is land
    cells += [f"{i} {j} 4 2.5" for i in (45, 46) for j in range(61, 81)]  # a mound with its crest at +2.5 m
    (folder / "jetty.struct").write_text("\n".join([str(len(cells))] + cells) + "\n")

    frequencies = [0.05 + 0.01 * k for k in range(25)]
    lines = ["25 35", " ".join(f"{f:.2f}" for f in frequencies)]
    for stamp, height, period, direction, level in (202401150600, 1.0, 10, 0, 0), (202401151200, 2.0, 8, 30, 0.5):
        lines.append(f"{stamp} 0 0 {1 / period} {level}")
        lines += wave_spectrum(frequencies, height, period, direction)
    (folder / "jetty.eng").write_text("\n".join(lines) + "\n")


def barred_beach():
    """A beach of 1:50 facing west, 450 m by 200 m, with a bar 150 m from the shore; flow and waves share the cells."""
    folder = HERE / "barred_beach"

    def depth(x, y):
        return (420 - x) / 50 - 1.4 * exp(-(((x - 270) / 30) ** 2))

    grid = Telescoping(45, 20, 10, lambda x, y: 10, depth)
    grid.write(folder / "barred_beach.tel", "A barred beach")
    strings = {
        "sea": grid.cells(lambda x, y, w: x < w),
        "southern edge": grid.cells(lambda x, y, w: y < w),
        "northern edge": grid.cells(lambda x, y, w: y > 200 - w),
    }
    write_strings(folder / "edges.bid", strings)
    write_wave_depths(folder / "waves.dep", 45, 20, 10, depth)

    frequencies = [0.08 + 0.015 * k for k in range(15)]
    lines = ["15 35", " ".join(f"{f:.3f}" for f in frequencies), "1 0 0 0.125 0"]
    (folder / "waves.eng").write_text("\n".join(lines + wave_spectrum(frequencies, 1.5, 8, 20)) + "\n")


def sandy_inlet_depth(x, y):
    """A beach of 1:100 facing south, a barrier with an inlet at x = 1600 m, and a bay of 3.2 km x 2.4 km."""
    off = abs(x - 1600)
    if y < 1200:
        ebb_shoal = 3.0 * exp(-((off / 350) ** 2) - ((y - 650) / 150) ** 2)
        beach = (1100 - y) / 100 - ebb_shoal
        return beach + max(3.0 - beach, 0) * exp(-((off / 130) ** 4))
    if y < 1600:
        return 3.0 if off < 100 else None
    return 2.0 + exp(-((off / 150) ** 2) - ((y - 1600) / 300) ** 2)


def sandy_inlet(folder, finer=1):
    def size(x, y):
        r = hypot(x - 1600, 0.6 * (y - 1300))
        return 25 if r < 330 else 50 if r < 650 or 600 < y < 1200 else 100 if y < 2400 else 200

    grid = Telescoping(16 * finer, 20 * finer, 200 / finer, lambda x, y: size(x, y) / finer, sandy_inlet_depth)
    grid.write(folder / "sandy_inlet.tel", "An inlet through a sandy beach")
    strings = {
        "sea": grid.cells(lambda x, y, w: y < w),
        "western end of the beach": grid.cells(lambda x, y, w: x < w and y < 1200),
        "eastern end of the beach": grid.cells(lambda x, y, w: x > 3200 - w and y < 1200),
        "river": grid.cells(lambda x, y, w: y > 4000 - w and 400 < x < 1000),
    }
    write_strings(folder / "edges.bid", strings)

    # The wave grid is turned by 90 degrees, so that its x axis points to the shore. It may end in the bay, where the
    # waves are 0.1 m high: too low to move sand.
    def wave_depth(x, y):
        depth = sandy_inlet_depth(3200 - y, x)
        return -3.0 if depth is None else depth

    write_wave_depths(folder / "waves.dep", 120 * finer, 128 * finer, 25 / finer, wave_depth)
    frequencies = [0.07 + 0.015 * k for k in range(15)]
    lines = ["15 35", " ".join(f"{f:.3f}" for f in frequencies)]
    for n in range(17):  # one every three hours, through a storm at hour 24
        height, period = 0.8 + 1.0 * exp(-(((3 * n - 24) / 12) ** 2)), 8
        lines += [f"{n + 1} 0 0 {1 / period} 0"] + wave_spectrum(frequencies, height, period, -20)
    (folder / "waves.eng").write_text("\n".join(lines) + "\n")


if __name__ == "__main__":
    if len(sys.argv) > 1:
        if len(sys.argv) != 3 or not sys.argv[1].isdecimal() or int(sys.argv[1]) < 1:
            sys.exit("Usage: make_grids.py [N FOLDER], with a whole number N from 1 on")
        folder = Path(sys.argv[2])
        folder.mkdir(parents=True, exist_ok=True)
        inlet(folder, finer=int(sys.argv[1]))
    else:
        inlet(HERE / "inlet")
        river_mouth()
        flume()
        storm()
        marsh()
        sandy_inlet(HERE / "sandy_inlet")
        jetty()
        trench()
        barred_beach()
