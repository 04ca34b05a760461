#!/usr/bin/env python3
"""Runs ordinary cases of waves, steering and sand with two programs: ordinary_waves.py OLD NEW [CASE ...]

A word chooses all cases that begin so: `wave_`, `steer_beach`, `sand_`. What the lines say, and when they have a star, stands
in ordinary_flow.py.
"""
from functools import partial as case
from itertools import product
from math import exp, hypot

from ordinary import Mesh, Squares, curve, flow, given, main, make_grids

# --- waves alone -----------------------------------------------------------------------------------------------------


def waves(columns, rows, width, depth, seas, options="", frame="0 0 0", last=0.36, name="waves", **files):
    """A sea: height, period, direction; wind speed and direction, water level. Further files go by their keywords."""
    frequencies = [round(0.05 + (last - 0.05) * k / 17, 4) for k in range(18)]
    spectra = ["18 35", " ".join(map(str, frequencies))]
    for n, sea in enumerate(seas, 1):
        height, period, direction, wind, towards, level = (*sea, 0, 0, 0)[:6]
        spectra.append(f"{n} {wind} {towards} {1 / period:.4f} {level}")
        spectra += make_grids.wave_spectrum(frequencies, height, period, direction)
    chosen = {"iprp": int(all(len(sea) == 3 or sea[3] == 0 for sea in seas)), "ibreak": 2, "irs": 1, "izelb": 1}
    chosen.update(pair.split("=") for pair in options.split(";")[0].split())

    def bed(x, y):
        wet = depth(x, y)
        return -3 if wet is None else wet

    files = {
        "OPTS": "\n".join([f"{value} !{key}" for key, value in chosen.items()] + options.split(";")[1:]) + "\n",
        "DEP": case(make_grids.write_wave_depths, columns=columns, rows=rows, width=width, depth=bed),
        "SPEC": "\n".join(spectra) + "\n",
        "ZELB": None,
    } | files
    names = {key: f"{name}.{'h5' if key == 'ZELB' else key.lower()}" for key in files}
    sim = "\n".join([f"KOR       {frame}"] + [f"{key:<10}{file}" for key, file in names.items()]) + "\n"
    return {names[key]: content for key, content in files.items() if content} | {f"{name}.sim": sim}


def vectors(columns, rows, width, vector):
    lines = [[vector((i + 0.5) * width, (j + 0.5) * width) for i in range(columns)] for j in reversed(range(rows))]
    return "\n".join([f"{columns} {rows}", "1"] + [" ".join("%.3f %.3f" % pair for pair in line) for line in lines]) + "\n"


def structures(first, last, bottom, top, kind, value):
    cells = [f"{i} {j} {kind} {value}" for i in range(first, last + 1) for j in range(bottom, top + 1)]
    return "\n".join([str(len(cells))] + cells) + "\n"


def nested():
    """A shelf with cells of 100 m, and a beach with cells of 20 m that takes its waves from there."""
    coarse = waves(60, 60, 100, lambda x, y: 26 - x / 200, SEA, "inest=3;36 20;36 30;36 40", name="coarse", NEST=None)
    fine = waves(80, 60, 20, lambda x, y: 8 - x / 200, SEA, "ibnd=2", "3600 2400 0")
    return coarse | fine | {"waves.sim": fine["waves.sim"].replace("waves.spec", "coarse.nest")}


SEA, PLANE = [(1.5, 8, 20)], (100, 60, 10, lambda x, y: 18 - x / 50)
WALL = structures(60, 62, 20, 40, 1, -3)
SHOAL = 100, 100, 20, lambda x, y: 10 - 7 * exp(-((hypot(x - 900, y - 1000) / 250) ** 2))
LAKE = 110, 70, 100, lambda x, y: 5.0 if hypot((x - 5500) / 5000, (y - 3500) / 3000) < 1 else None
BAY = 75, 60, 200, lambda x, y: 12 - x / 1200 if not 6000 < x < 7000 or abs(y - 6000) < 1000 else None  # behind a headland
WINDS = 5, 10, 15, 20, 30
CASES = {
    "wave_tide": case(waves, *PLANE, [(1, 10, 0, 0, 0, -1), (2, 8, -30, 0, 0, 1), (0.5, 5, 50)]),
    "wave_current": case(waves, *PLANE, SEA, "icur=1", CURR=vectors(*PLANE[:3], lambda x, y: (0, 0.5 if x > 500 else 0))),
    "wave_breakwater": case(waves, *PLANE, SEA, STRUC=WALL),
    "wave_walls": case(waves, *PLANE, SEA, "iark=1 iarkr=1", STRUC=WALL),
    "wave_mound": case(waves, *PLANE, SEA, STRUC=structures(60, 61, 20, 40, 4, 0.5)),
    "wave_floating": case(waves, *PLANE, [(0.6, 3.5, 0)], STRUC=structures(60, 60, 20, 40, 3, 2)),
    "wave_shoal": case(waves, *SHOAL, SEA),
    "wave_jet": case(waves, *SHOAL, SEA, "icur=1", CURR=vectors(*SHOAL[:3], lambda x, y: (-exp(-((y / 150 - 6.7) ** 2)), 0))),
    "wave_lake": case(waves, *LAKE, [(0, 3, 0, wind, 20) for wind in WINDS], last=0.8),
    "wave_lake_passes": case(waves, *LAKE, [(0, 3, 0, 15, towards) for towards in (0, 90, 180)], "iview=1", last=0.8),
    "wave_fetch": case(waves, 160, 40, 250, lambda x, y: 20, [(0, 5, 0, wind, 0) for wind in WINDS], last=0.5),
    "wave_bay": case(waves, *BAY, [(2, 9, 0, 12, 0), (3, 10, 20, 20, 10)], last=0.6),
    "wave_bay_passes": case(waves, *BAY, [(2, 9, 0, 12, 0), (1, 8, 0, 20, 180)], "iview=1", last=0.6),
    "wave_field": case(waves, *BAY, [(1, 8, 0, 15, 0)], WIND=vectors(*BAY[:3], lambda x, y: (12 + x / 3000, 3)), last=0.6),
    "wave_nested": nested,
}
for option in "akap=1", "akap=0", "irs=2 irunu=1", "ibf=2 bf=0.01", "ibf=3 bf=0.03", "iroll=2", "iwvb=4", "nonln=1", "iprp=-1":
    CASES["wave_" + option.replace(" ", "_")] = case(waves, *PLANE, SEA, option)

# --- flow and waves that steer each other ----------------------------------------------------------------------------


def steered(grid, wave_grid, seas, hours, minutes, interval, cards, **more):
    cards = f"KOR-WAVE_SIM_FILE waves.sim\nSTEERING_INTERVAL {interval} hrs\n{cards}"
    return waves(*wave_grid, seas, **more) | WINDY | flow(grid, hours, minutes, cards, ramp=1)


def gone_on(files, hours):
    """Saves the state at an hour, and starts from it once more."""
    cards = f"HOT_START_TIME {hours} hrs\n" + files["case.korcards"]
    return files | {"case.korcards": cards, "later.korcards": "INITIAL_CONDITION_FILE Hot_Start.h5\n" + cards}


def on_beach(cards="", kind=Squares, seas=((1.5, 8, 20),), hours=4, minutes=2, interval=1, sea=("level", "VALUE 0")):
    grid = 50, 40, 10, lambda x, y: 9 - x / 50
    sides = "CROSS-SHORE_CELLSTRING SIDE(south)\nCROSS-SHORE_CELLSTRING SIDE(north)\n" if kind is Squares else ""
    return steered(kind(*grid), grid, seas, hours, minutes, interval, given("west", *sea) + sides + cards)


def inlet(x, y):
    """A beach of 1:100 that faces west, a barrier with a throat of 200 m, and a bay."""
    off = abs(y - 1500)
    if x < 1200:
        depth = (1100 - x) / 100 - 2.5 * exp(-((off / 350) ** 2) - ((x - 650) / 150) ** 2)
        return depth + max(4 - depth, 0) * exp(-((off / 130) ** 4))
    return (4 if off < 100 else None) if x < 1500 else 2 + 2 * exp(-((off / 200) ** 2) - ((x - 1500) / 400) ** 2)


def at_inlet(cards="", interval=3, minutes=10, hours=18):
    """With an interval of 0 without waves."""
    grid, tide = Squares(30, 30, 100, inlet, lambda x, y: 400 < x < 1700), given("west", "tide", "0.7 0")
    if not interval:
        return WINDY | flow(grid, hours, minutes, tide + cards, ramp=1)
    ends = "CROSS-SHORE_CELLSTRING SIDE(south 0 1200)\nCROSS-SHORE_CELLSTRING SIDE(north 0 1200)\n"
    seas = [(height, 8, 15) for height in (1.2, 1.8, 1.5, 1, 1.3, 1.6, 1.2)]
    return steered(grid, (60, 60, 50, inlet), seas, hours, minutes, interval, tide + ends + cards)


def in_estuary(cards="", sea=(1, 7, 0, 12, 10), interval=1, minutes=10, options=""):
    """20 by 8 km, with a channel between flats that fall dry, and a river."""

    def depth(x, y):
        return 9 * exp(-(((y - 4000) / 1200) ** 2)) + 0.8 - x / 20000 - abs(y - 4000) / 4000

    cards = given("west", "tide", "1.5 0") + given("east 3400 4600", "river", "VALUE 500") + cards
    grids = Squares(50, 20, 400, depth), (100, 40, 200, depth)
    return steered(*grids, [sea], 25, minutes, interval, cards, options=options, last=0.6)


WINDY = curve("speed", (0, 999), lambda h: 15) | curve("origin", (0, 999), lambda h: 260)
WIND, ROLLER = "WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE origin.xys\n", "CALC_ROLLER ON\n"
SAND = "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_GRAIN_SIZE 0.2 mm\n"
SIZES = "CALC_SEDIMENT_TRANSPORT ON\nSEDIMENT_SIZE_CLASS_DIAMETERS 3 0.15 0.3 0.6\nSEDIMENT_SIZE_CLASS_FRACTIONS 3 30 50 20\n"
FASTER = "MORPH_ACCEL_FACTOR 10\nMORPH_START_TIME 3 hrs\n"
EVEN_MESH, EVEN_TRIANGLES = case(Mesh, kind="quadrilaterals", uneven=0), case(Mesh, uneven=0)
CASES |= {
    "steer_beach": on_beach,
    "steer_beach_mesh": case(on_beach, kind=EVEN_MESH),
    "steer_beach_triangles": case(on_beach, kind=EVEN_TRIANGLES),
    "steer_beach_wind": case(on_beach, WIND, seas=[(1.2, 6, 10, 15, 10)]),
    "steer_beach_six_hours": case(on_beach, hours=24, minutes=10, interval=6, sea=("tide", "0.8 0")),
    "steer_beach_roller": case(on_beach, ROLLER),
    "steer_beach_flux": case(on_beach, ROLLER + "WAVE_MASS_FLUX ON\nROLLER_MASS_FLUX ON\n"),
    "steer_beach_sand": case(on_beach, SAND + ROLLER + "WAVE_INDUCED_SED_TRANS ON\n", hours=12, minutes=5, interval=0.5),
    "steer_gone_on": lambda: gone_on(on_beach(), 2),
    "steer_inlet": at_inlet,
    "steer_inlet_hourly": case(at_inlet, interval=1),
    "steer_inlet_sand": case(at_inlet, SAND),
    "steer_inlet_sizes": case(at_inlet, SIZES + ROLLER + FASTER),
    "steer_estuary": in_estuary,
    "steer_estuary_storm": case(in_estuary, WIND, (2, 8, 0, 20, 0), interval=3),
    "steer_estuary_passes": case(in_estuary, sea=(0.5, 5, 0, 15, 180), interval=3, options="iview=1"),
    "steer_estuary_long_steps": case(in_estuary, SAND, minutes=30),
}

# --- sand ------------------------------------------------------------------------------------------------------------


def trench(x, y):
    return 3 + max(0, min(1.5, (300 - abs(x - 800)) / 100))


def in_channel(cards, kind=Squares, bed=trench, hours=48, minutes=10):
    """2 km by 200 m with a trench, and 1.2 m/s. Rock lies 0.2 m below the bed in a part of it, if a card names it."""
    grid, files = kind(80, 8, 25, bed), {}
    if "rock.h5" in cards:
        files["rock.h5"] = {"Rock": [[bed(x, y) + (0.2 if 1000 < x < 1500 else 5) for x, y in grid.places()]]}
    cards = given("west", "river", "VALUE 700") + given("east", "level", "VALUE 0") + cards
    return files | flow(grid, hours, minutes, cards, ramp=1)


EXNER, SWELL = "SED_TRAN_FORMULATION EXNER\n", "CONSTANT_WAVE_HEIGHT 0.8\nCONSTANT_WAVE_PERIOD 7\n"
CASES |= {
    "sand_mesh": case(in_channel, SIZES, EVEN_MESH),
    "sand_triangles": case(in_channel, SAND, EVEN_TRIANGLES),
    "sand_long_steps": case(in_channel, SAND, hours=120, minutes=30),
    "sand_clear_water": case(in_channel, SAND + "SEDIMENT_INFLOW_BC CLEAR_WATER\n"),
    "sand_rock": case(in_channel, SAND + "HARDBOTTOM_DATASET rock.h5 Rock\n"),
    "sand_avalanche": case(in_channel, SAND + "REPOSE_ANGLE 25 deg\n", bed=lambda x, y: 2 + 14 * (700 < x < 900)),
    "sand_tide": case(at_inlet, SAND, 0),
    "sand_tide_exner": case(at_inlet, SAND + EXNER, 0, minutes=5),
    "sand_tide_sizes": case(at_inlet, SIZES + SWELL, 0),
    "sand_tide_faster": case(at_inlet, SAND + FASTER, 0, hours=50),
    "sand_gone_on": lambda: gone_on(at_inlet(SIZES, 0), 9),
}
FORMULAS, KINDS = ("LUND-TEKA", "VAN_RIJN", "WATANABE", "SOULSBY", "WU"), (SAND, SIZES, SAND + EXNER + SWELL)
for formula, (kind, cards) in product(FORMULAS, zip(("one", "three", "exner_waves"), KINDS)):
    CASES[f"sand_{formula.lower()}_{kind}"] = case(in_channel, f"{cards}TRANSPORT_FORMULA {formula}\n")

if __name__ == "__main__":
    main(__doc__, CASES)
