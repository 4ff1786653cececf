import json
from Quartz import CGWindowListCopyWindowInfo, kCGWindowListOptionAll

for window in CGWindowListCopyWindowInfo(kCGWindowListOptionAll, 0):
    bounds = window.get("kCGWindowBounds")
    if window.get("kCGWindowOwnerName") not in ("System Settings", "System Preferences"):
        continue
    # Its entries in the menu bar are windows too, but low ones.
    if window.get("kCGWindowLayer", -1) == 0 and bounds and int(bounds.get("Height", 0)) > 36:
        names = ("X", "Y", "Width", "Height")
        print(json.dumps({name.lower(): int(bounds[name]) for name in names}))
        break
