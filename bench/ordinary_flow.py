#!/usr/bin/env python3
"""Runs ordinary cases of the flow with two programs: ordinary_flow.py OLD NEW [CASE ...]

A word chooses all cases that begin so: `river`, `strait_squares`. KEEP=FOLDER keeps them with their results. Each prints a
line: for both programs the status, the steps + repeated steps / iterations; the old one's processor time and the new one's
over it; for each result that differs the largest and the root mean square difference, the latter also in percent. New warnings
follow. A star marks what wants a reason: a failure, 15 % more time, 5 % more steps, a new warning, results 2 % apart.
"""
from functools import partial
from itertools import product
from math import exp, hypot, sin

from ordinary import SIDES, Cartesian, Mesh, Squares, block, curve, flow, given, main


def bay(x, y):
    """A sea in the south, an inlet 400 m wide through a barrier, and a bay with shoals."""
    if 2400 < y < 3000:
        return 6 if abs(x - 4000) < 200 else None
    shoals = 2.5 + 3.5 * exp(-hypot(x - 4000, y - 3000) / 800) + sin(x / 500) * sin(y / 400) / 2
    return 3 + (2400 - y) / 200 if y < 2400 else shoals


def harbour(x, y):
    """A strait, and a basin behind an entrance of 100 m."""
    return 9 if y < 700 else 6 if abs(x - 1000) < (50 if y < 750 else 500) else None


# Columns, rows, width and depth. The first word of a case's name is its place.
PLACES = {
    "strait": (100, 20, 100, lambda x, y: 10 - abs(y - 1000) / 250 + sin(x / 700)),
    "islands": (100, 20, 100, lambda x, y: 8 - 12 * exp(-((hypot(x - 4000, y - 700) / 250) ** 2)) - y / 1000),
    "nested": (40, 28, 50, lambda x, y: PLACES["strait"][3](x + 4000, y + 300)),
    "bay": (80, 60, 100, bay),
    "flats": (60, 30, 100, lambda x, y: 2 - x / 1900 + 3 * exp(-(((y - 1500 - 500 * sin(x / 900)) / 250) ** 2))),
    "estuary": (120, 16, 100, lambda x, y: (5 if abs(y - 800) < 200 else 0.3) + 2 * (1 - x / 12000)),
    "river": (120, 12, 50, lambda x, y: 2.13 + 2e-4 * (x - 6000) - (2 if abs(y - 300) > 200 else 0)),
    "steep": (120, 12, 50, lambda x, y: 1.07 + 2e-3 * (x - 6000) - (2 if abs(y - 300) > 200 else 0)),
    "lake": (40, 20, 200, lambda x, y: 11.5 - 12 * hypot((x - 4000) / 4000, (y - 2000) / 2000) ** 2),
    "fjord": (160, 20, 100, lambda x, y: (60 - 52 * exp(-(((x - 4000) / 600) ** 2))) * (1 - abs(y - 1000) / 1100)),
    "beach": (60, 30, 100, lambda x, y: (3000 - y) / 100 if y < 2600 else (3000 - y) / 50 - 4),
    "sea": (40, 30, 500, lambda x, y: 25 + 5 * sin(x / 3000)),
    "polder": (80, 40, 50, lambda x, y: 4 - x / 500 if x < 1500 else -1.2 if x < 1700 else sin(y / 300) * sin(x / 400) / 2),
    "marsh": (80, 40, 50, lambda x, y: 4 - x / 500 if x < 1500 else -3 if x < 1700 else 0.5),
    "harbour": (80, 48, 25, harbour),
}
KINDS = {
    "squares": Squares,
    "telescoping": partial(Squares, fine=lambda x, y: hypot(x - 4000, y - 2700) < 600),
    "cartesian": Cartesian,
    "triangles": Mesh,
    "mixed": partial(Mesh, kind="mixed"),
}

HOURS = range(61)
CURVES = (
    curve("surge", HOURS, lambda h: 0.6 * sin(h / 2) + 1.3 * exp(-(((h - 15) / 4) ** 2)))
    | curve("flood", HOURS, lambda h: 200 + 1000 * exp(-(((h - 16) / 5) ** 2)))
    | curve("speed", HOURS, lambda h: 3 + 12 * exp(-(((h - 10) / 5) ** 2)))
    | curve("direction", HOURS, lambda h: 230 + 4 * h)
    | curve("barometer", HOURS, lambda h: 101325 - 3500 * exp(-hypot(10000, 20000 * (h - 14)) / 40000))
)


def level_of_each_cell():
    rows = [f"{3600 * h} " + " ".join(f"{0.3 * sin(h / 2) + k / 5000:.4f}" for k in range(20)) for h in HOURS]
    return "\n".join(['"Level" "m" 21 61 "05/20/2014 00:00:00"', *rows]) + "\n"


def storm():
    """Wind and pressure at nine points; the eye passes at hour 14."""
    records = []
    for hour, y, x in product(range(26), (10000, 2000, -6000), (-4000, 4000, 12000)):
        east, north = x + 10000, y - 20000 * (hour - 14)
        far = hypot(east, north)
        speed = 28 / 30000 * exp(1 - far / 30000)
        records.append(f"{-speed * north:.2f} {speed * east:.2f} {101325 - 3500 * exp(-far / 40000):.0f}")
    return "\n".join(records) + "\n"


SERIES = CURVES | {"cells.tsd": level_of_each_cell(), "storm.txt": storm()}

MOON = given("south", "moon", block("TIDAL_CONSTITUENTS", "CONSTITUENT M2 0.7 40", "CONSTITUENT K1 0.1 175"))
BIG_TIDE, SEA = given("west", "tide", "1.5 0"), given("east", "level", "VALUE 0")
TIDES = given("west", "tide", "0.8 0") + given("east", "tide", "0.7 12")
PASSAGE = given("west", "tide", "0.8 0") + given("east", "tide", "0.8 1")
FLUVIAL, STEADY = given("east", "river", "VALUE 400") + BIG_TIDE, given("west", "river", "VALUE 400") + SEA
SALT = "CALC_SALINITY ON\nINITIAL_SALINITY 20\n" + block("SALINITY_BOUNDARY", "CELLSTRING SIDE(west)", salinity_value=34)
WIND = "WIND_SPEED_CURVE speed.xys\nWIND_DIRECTION_CURVE direction.xys\n"
STORM = "WIND_PRESSURE_SINGLE_FILE storm.txt\nWIND_PRESSURE_GRID_PARAM 3 3 10000 -4000 8000 8000\n"
STORM += "WIND_PRESSURE_TIME_INCREMENT 3600\nATM_PRESSURE_CURVE barometer.xys\n"
SHORE = "CROSS-SHORE_CELLSTRING SIDE(west)\nCROSS-SHORE_CELLSTRING SIDE(east)\n"
PARENT = block("WSE", "WSE_NEST") + block("VEL", "VEL_NEST") + block("PARENT", "CONTROL_FILE 'first/case.korcards'")
PARENT = "GRID_ORIGIN_X 4000\nGRID_ORIGIN_Y 300\n" + given("round", "parent", PARENT)
WATCH = "FLOW_STATISTICS 13 25 0.5 hrs\nSAVE_POINT Bay 0 3000 4000 HYDRO\n" + block("ELEV_OBS_CELLS", "CELL(4000 2700)")
PONDS = "WATER_PONDING ON\nEVAPORATION_VALUE 0.0003 'm/hr'\nMANNINGS_N_DATASET friction.h5 Manning\n"
WEIR = block("WEIR", cellstring="BOX(3000 3050 0 600)", orientation="EAST", crest_elevation=1)
MOUND = block("RUBBLE_MOUND", cellstring="BOX(500 1500 1125 1200)", stone_diameter=0.8)
GATE = block("TIDE_GATE", "OPEN_BY_LEVEL", cellstring="BOX(1700 1750 950 1050)", orientation="WEST", bottom_elevation=-1)
CULVERT = block("CULVERT", cells="CELL(1475 1475) CELL(1725 1475)", bottom_elevation=-0.5, width=4, height=1.5, length=200)
BOTH, EARTH = "squares triangles", "AVERAGE_LATITUDE 50\n"

# Kinds of grid, hours, step in minutes, cards; perhaps the case that runs before it, in the folder `first`
TABLE = {
    "strait": (BOTH + " cartesian mixed", 25, 10, TIDES),
    "strait_half_hours": (BOTH, 50, 30, TIDES),
    "strait_three_levels": (BOTH, 25, 10, TIDES + "TEMPORAL_SCHEME THREE-LEVEL\n"),
    "strait_series": ("squares", 25, 10, given("west", "level", "DATA cells.tsd") + SEA),
    "nested_strait": ("squares", 24, 5, PARENT, "strait"),
    "islands": (BOTH, 25, 10, TIDES),
    "bay": (BOTH + " telescoping", 25, 10, MOON),
    "bay_stations": ("telescoping", 25, 10, MOON + block("MET_STATION", WIND, name="pier", coordinates="0 0")),
    "bay_storm": ("telescoping triangles", 24, 10, given("south", "tide", "0.3 0") + STORM + "RAIN_VALUE 0.01 'm/hr'\n"),
    "bay_saved": ("telescoping", 12, 10, MOON + "HOT_START_TIME 12 hrs\n"),
    "bay_hot_start": ("telescoping", 26, 10, MOON + WATCH + "INITIAL_CONDITION_FILE 'first/Hot_Start.h5'\n", "bay_saved"),
    "flats": (BOTH, 25, 10, BIG_TIDE),
    "flats_ponds": ("squares", 25, 10, BIG_TIDE + PONDS),
    "estuary_salt": (BOTH, 25, 10, FLUVIAL + SALT),
    "river": (BOTH, 12, 10, STEADY),
    "river_flood": (BOTH, 36, 10, given("west", "river", "CURVE flood.xys") + SEA),
    "river_weir": ("squares", 12, 5, STEADY + WEIR),
    "steep_river": ("squares", 12, 10, STEADY),
    "lake_wind": (BOTH, 25, 10, WIND),
    "lake_seiche": ("squares", 12, 1, WIND + "TEMPORAL_SCHEME THREE-LEVEL\n"),
    "fjord": (BOTH, 25, 10, BIG_TIDE + given("east", "river", "VALUE 100")),
    "beach_wind": ("squares", 25, 5, given("south", "tide", "0.8 0") + SHORE + WIND),
    "sea_tide": (BOTH, 25, 10, EARTH + given("round", "tide", "1 0", "INCIDENT_ANGLE 250")),
    "sea_sides": ("squares", 25, 10, EARTH + WIND + "".join(given(side, "tide", "0.6 0") for side in SIDES)),
    "polder_surge": (BOTH, 24, 5, given("west", "level", "CURVE surge.xys")),
    "marsh_gate": ("squares", 25, 5, given("west", "tide", "0.8 0") + GATE + CULVERT),
    "harbour": (BOTH, 25, 10, PASSAGE),
    "harbour_mound": ("squares", 25, 10, PASSAGE + MOUND),
}
CHOICES = """islands BOTTOM_FRICTION_COEF_CONSTANT 0.0025
islands ROUGHNESS_HEIGHT_CONSTANT 0.03
islands LINEAR_FRICTION_COEF_CONSTANT 2e-4
islands MATRIX_SOLVER BICGSTAB HYBRID GAUSS-SEIDEL GAUSS-SEIDEL-SOR SIP ICCG ICCGSTAB
harbour ADVECTION_SCHEME UPWIND HYBRID HLPA GAMMA NONE
harbour TURBULENCE_MODEL SUBGRID-WU MIXING-LENGTH PARABOLIC FALCONER CONSTANT"""
for place, card, *words in map(str.split, CHOICES.splitlines()):
    _, hours, minutes, cards = TABLE[place]
    TABLE |= {f"{place}_{card}_{word}".lower(): ("squares", hours, minutes, f"{cards}{card} {word}\n") for word in words}


def files(name, kind):
    _, hours, minutes, cards, *before = TABLE[name]
    grid = KINDS[kind](*PLACES[name.split("_")[0]])
    first = {f"first/{file}": content for file, content in files(before[0], kind).items()} if before else {}
    if "friction.h5" in cards:
        first["friction.h5"] = {"Manning": [[0.02 if grid.depth(*place) > 2 else 0.05 for place in grid.places()]]}
    return first | SERIES | flow(grid, hours, minutes, cards)


CASES = {f"{name}_{kind}": partial(files, name, kind) for name in TABLE for kind in TABLE[name][0].split()}

if __name__ == "__main__":
    main(__doc__, CASES)
