"""What the comparisons of ordinary cases share: grids, cards, runs of two programs, and what differs between their results.

A case is a table of files: a text, the datasets of an HDF5 file, or a function that writes the file. Its card files, or
without any its wave models (`.sim`), run in their order.
"""
import os
import re
import subprocess
import sys
import tempfile
from concurrent.futures import ThreadPoolExecutor
from functools import partial
from pathlib import Path

import h5py
import numpy as np

sys.path.insert(0, str(Path(__file__).resolve().parent.parent / "examples"))
import make_grids

SIDES = {"west": (0, 0), "east": (0, 1), "south": (1, 0), "north": (1, 1)}  # across which axis, and at which of its ends
STRINGS = "strings.bid"

# --- grids: `depth(x, y)` is None on land ----------------------------------------------------------------------------


class Squares(make_grids.Telescoping):
    """Cells of `width`, and of half of it where `fine(x, y)` holds."""

    card, string_card = "TELESCOPING grid.tel", "CELLSTRING"

    def __init__(self, columns, rows, width, depth, fine=lambda x, y: False):
        super().__init__(columns, rows, width, lambda x, y: width / 2 if fine(x, y) else width, depth)
        self.ends = columns * width, rows * width

    def places(self):
        return [self.centre(cell) for cell in self.number]

    def side(self, axis, end):
        return self.cells(lambda x, y, w: abs((x, y)[axis] - end * self.ends[axis]) < w)

    def files(self):
        return {"grid.tel": partial(self.write, title="Ordinary")}


class Cartesian:
    """A grid in an HDF5 file, with columns of uneven widths."""

    card = "GRID_FILE grid.h5\nBATHYMETRY_DATASET grid.h5 'Grid/Depth'\nGRID_CELL_TYPES 'Grid/PROPERTIES/CellTypes'"
    string_card = "CELLSTRING"

    def __init__(self, columns, rows, width, depth):
        even = np.arange(columns + 1)
        self.edges = width * (even + 0.15 * columns / np.pi * np.sin(2 * np.pi * even / columns)), width * np.arange(rows + 1)
        x, y = ((edges[1:] + edges[:-1]) / 2 for edges in self.edges)
        self.board = np.arange(columns * rows).reshape(rows, columns) + 1
        self.centres = [(float(a), float(b)) for b in y for a in x]
        self.depths = [depth(*place) for place in self.centres]

    def places(self):
        return self.centres

    def side(self, axis, end):
        cells = np.moveaxis(self.board, 1 - axis, 0)[-end]
        return [int(n) for n in cells if self.depths[n - 1] is not None]

    def files(self):
        depths = [-999 if depth is None else depth for depth in self.depths]
        edges = {f"Grid/Coords{axis}": edges[1:] for axis, edges in zip("IJ", self.edges)}
        types = np.int32([depth is not None for depth in self.depths])
        return {"grid.h5": edges | {"Grid/PROPERTIES/CellTypes": types, "Grid/Depth": [depths]}}


class Mesh(make_grids.Mesh):
    """Squares cut into triangles, or into "quadrilaterals", or "mixed"; its inner nodes lie off their places by `uneven`."""

    card, string_card = "GRID_FILE grid.2dm", "NODESTRING"

    def __init__(self, columns, rows, width, depth, kind="triangles", uneven=0.15):
        nodes = np.moveaxis(np.meshgrid(np.arange(columns + 1.0), np.arange(rows + 1.0)), 0, 2) * width
        shifts = np.random.default_rng(1).uniform(-uneven, uneven, (rows - 1, columns - 1, 2))
        nodes[1:-1, 1:-1] += shifts * width
        corner, nodes, cells = np.arange(nodes[..., 0].size).reshape(rows + 1, columns + 1), nodes.reshape(-1, 2), []
        whole = {"triangles": 0, "mixed": columns // 2, "quadrilaterals": columns}[kind]  # columns of these
        for j, i in np.ndindex(rows, columns):
            a, b, d, c = (int(n) for n in corner[j : j + 2, i : i + 2].flat)
            cut = [(a, b, c), (a, c, d)] if (i + j) % 2 else [(a, b, d), (b, c, d)]
            cells += [(a, b, c, d)] if i < whole else cut
        beds = {cell: depth(*nodes[list(cell)].mean(0)) for cell in cells}
        beds = {cell: bed for cell, bed in beds.items() if bed is not None}
        around = {}  # a node takes the mean of its cells, so that walls stay sharp
        for cell, bed in beds.items():
            for node in cell:
                around.setdefault(node, []).append(bed)
        number = {node: n for n, node in enumerate(sorted(around), 1)}
        bed_at = {tuple(nodes[node]): np.mean(around[node]) for node in number}
        super().__init__(lambda x, y: bed_at[x, y])
        self.nodes = list(bed_at)
        self.elements = [(f"E{len(cell)}{'TQ'[len(cell) - 3]}", *(number[node] for node in cell)) for cell in beds]
        self.centres = [tuple(nodes[list(cell)].mean(0)) for cell in beds]
        self.board = np.vectorize(lambda node: number.get(node, 0))(corner)

    def places(self):
        return self.centres

    def side(self, axis, end):
        return [int(n) for n in np.moveaxis(self.board, 1 - axis, 0)[-end] if n]

    def files(self):
        return {"grid.2dm": self.write}


# --- cards -----------------------------------------------------------------------------------------------------------


def block(kind, *lines, **cards):
    return "\n".join([kind + "_BEGIN", *lines, *(f"{name.upper()} {value}" for name, value in cards.items()), kind + "_END\n"])


def given(side, kind, value, more=""):
    """A boundary of the flow: a "level" or a "river" as a card gives it, a "tide", or cards of its own."""
    harmonic = f"HARMONIC_BEGIN\nHARMONIC 28.98 {value}\n{more}\nHARMONIC_END"
    blocks = {
        "level": f"WSE_BEGIN\nWSE_{value}\n{more}\nWSE_END",
        "tide": f"WSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\n{harmonic}",
        "river": f"FLUX_BEGIN\nFLUX_{value}\nFLUX_UNITS 'm^3/s'\nFLUX_END",
    }
    return block("BOUNDARY", f"CELLSTRING SIDE({side})", blocks.get(kind, value))


def curve(name, hours, value):
    rows = [f"{hour} {value(hour):.4f}" for hour in hours]
    return {f"{name}.xys": "\n".join([f'XYS 1 {len(rows)} "{name}"', *rows]) + "\n"}


def flow(grid, hours, minutes, cards, ramp=3, name="case"):
    """The files of a run with steps of some minutes.

    In its cards SIDE(west), SIDE(west 0 500), SIDE(round), BOX(x0 x1 y0 y1) and CELL(x y) become strings and cells.
    """
    strings, x, y = {}, *np.array(grid.places()).T

    def side(word, low="-inf", high="inf"):
        if word == "round":
            south, east, north, west = (side(each) for each in ("south", "east", "north", "west"))
            return list(dict.fromkeys(south + east + north[::-1] + west[::-1])) + south[:1]
        axis, end = SIDES[word]
        points = getattr(grid, "nodes", grid.places())  # the strings of a mesh are those of its nodes
        return [n for n in grid.side(axis, end) if float(low) <= points[n - 1][1 - axis] <= float(high)]

    def replaced(found):
        kind, place = found[1], found[2].split()
        if kind == "CELL":
            return str(1 + np.argmin(np.hypot(x - float(place[0]), y - float(place[1]))))
        if kind == "SIDE":
            cells = side(*place)
        else:
            x0, x1, y0, y1 = map(float, place)
            cells = 1 + np.flatnonzero((x > x0) & (x < x1) & (y > y0) & (y < y1))
        number = list(strings).index(found[0]) + 1 if found[0] in strings else len(strings) + 1
        strings[found[0]] = cells
        return f"{STRINGS} {number}"

    cards = re.sub(r"(SIDE|BOX|CELL)\((.*?)\)", replaced, cards.replace("CELLSTRING", grid.string_card))
    head = f"""{grid.card}\nKOR_VERSION 4.1\nSTARTING_DATE_TIME 2014-05-20 00:00:00\nNUM_THREADS 1\nMANNINGS_N_CONSTANT 0.025
DURATION_RUN {hours} hrs\nDURATION_RAMP {ramp} hrs\nHYDRO_TIMESTEP {minutes} min\nTIME_LIST_1 1 0 {hours} 0.5 hrs\n"""
    head += "".join(f"{group}_OUT_TIMES_LIST 1\n" for group in ("WSE", "VEL", "SALT", "TRANS", "MORPH", "BED"))
    text = f"{head}{cards}\nEND_PARAMETERS\n"
    return grid.files() | {STRINGS: partial(make_grids.write_strings, strings=strings), f"{name}.korcards": text}


# --- runs and results ------------------------------------------------------------------------------------------------


def write(path, content):
    path.parent.mkdir(parents=True, exist_ok=True)
    if callable(content):
        content(path)
    elif isinstance(content, str):
        path.write_text(content)
    else:
        with h5py.File(path, "w") as file:
            file["File Type"], file["File Version"] = np.array([b"Zelb"], "S5"), np.float32([2])
            for name, values in content.items():
                if isinstance(values, list):  # a field: one row for each time
                    group = file.create_group(name)
                    group.attrs["Grouptype"] = np.array([b"DATASET SCALAR"], "S15")
                    group["Times"], group["Values"] = np.arange(float(len(values))), np.float32(values)
                else:
                    file[name] = values.astype(np.float32 if values.dtype.kind == "f" else np.int32)


def run(program, files, folder):
    """What the program makes of a case: counts, processor time, warnings and results."""
    for result in folder.rglob("*.h5"):  # a hot start would add to them
        result.unlink()
    for name, content in files.items():
        write(folder / name, content)
    runs = [name for name in files if name.endswith(".korcards")] or [name for name in files if name.endswith(".sim")]
    failed, seconds, text = 0, 0, ""
    for path in (folder / name for name in runs):
        console, alone = path.with_suffix(".console"), os.environ | {"OMP_NUM_THREADS": "1"}
        with console.open("w") as out:
            process = subprocess.Popen([program, path.name], cwd=path.parent, stdin=subprocess.DEVNULL, stdout=out, env=alone)
            _, process.returncode, usage = os.wait4(process.pid, 0)
        failed, seconds = failed or process.returncode, seconds + usage.ru_utime
        text += console.read_text(errors="replace")
    steps = [re.findall(r"^ +(\d+)(?: +\S+E[+-]\d\d){3}$", step, re.M) for step in text.split("ntime=")[1:]]
    counts = [os.waitstatus_to_exitcode(failed), len(steps), text.count("Recalculating"), sum(int(s[-1]) for s in steps if s)]
    warnings = [line.strip() for line in text.splitlines() if "warning" in line.lower()]
    return counts, seconds, {re.sub(r"[\d.:+-]+", "#", line): line for line in warnings}, results(folder, runs, files)


def results(folder, runs, inputs):
    """The datasets of all runs by their names, those of all but the last run with the run's name before them."""
    fields = {}
    for stem in (name.rsplit(".", 1)[0] for name in runs):
        before = "" if stem == runs[-1].rsplit(".", 1)[0] else stem + " "

        def keep(path, item):
            if path.endswith("/Values") and not re.search("Debug|Norm_Res|/Direction/", path):  # calm water has any direction
                fields[before + path.split("/")[-2]] = item[()].astype(float)

        for path in sorted({*folder.glob(f"{stem}*.h5"), *folder.glob("waves*.h5")}):
            if str(path.relative_to(folder)) not in inputs and not path.stem.endswith("_diag"):
                with h5py.File(path) as file:
                    file.visititems(keep)
    return fields


def difference(old, new):
    """The largest and the root mean square one, and the latter in percent of the values. Dry cells do not count."""
    if old is None or new is None or old.shape != new.shape:
        return "not in both", 100
    both = (old > -900) & (new > -900)
    rms, *own = (np.sqrt((values[both] ** 2).sum() / max(1, both.sum())) for values in (old - new, old, new))
    share, dry = 100 * rms / max(*own, 1e-9), 100 * np.mean((old > -900) != (new > -900))
    words = f"{abs(old - new)[both].max(initial=0):.2g} {rms:.2g} {share:.1f}%" + (f" dry {dry:.1f}%" if dry > 0.5 else "")
    return words, max(share, dry)


def compare(programs, cases, chosen):
    """Runs each case with both programs and prints a line."""
    with tempfile.TemporaryDirectory() as scratch, ThreadPoolExecutor(2) as pool:
        for name in (name for name in cases if not chosen or name.startswith(tuple(chosen))):
            files = cases[name]()
            folders = [Path(os.environ.get("KEEP", scratch)) / name / age for age in ("old", "new")]
            both = list(pool.map(run, programs, [files] * 2, folders))
            times = [seconds for _, seconds, *_ in both]
            if not 0.87 < times[1] / max(times[0], 0.01) < 1.15:  # chance? the lesser of two times counts
                times = [min(time, again[1]) for time, again in zip(times, pool.map(run, programs, [files] * 2, folders))]
            (counts, _, known, before), (new_counts, _, told, now) = both
            fields = {field: difference(before.get(field), now.get(field)) for field in sorted(before | now)}
            fresh = [told[words] for words in told if words not in known]
            slower = times[1] > 1.15 * times[0] + 0.1 or new_counts[1] > 1.05 * counts[1]
            odd = counts[0] or new_counts[0] or slower or fresh or any(share > 2 for _, share in fields.values())
            print("*" if odd else " ", f"{name:32}", *("%d %d+%d/%d " % tuple(c) for c in (counts, new_counts)),
                  f"{times[0]:.1f}s x{times[1] / max(times[0], 0.01):.2f} ",
                  "; ".join(f"{field} {words}" for field, (words, share) in fields.items() if share >= 0.2), flush=True)
            for line in fresh:
                print("      new:", line[:150], flush=True)


def two_programs(manual):
    """The old and the new one, which the command line names first."""
    if not all(map(os.path.isfile, (sys.argv[1:3] + ["", ""])[:2])):
        sys.exit(manual)
    return [str(Path(program).resolve()) for program in sys.argv[1:3]]


def main(manual, cases):
    compare(two_programs(manual), cases, sys.argv[3:])
