"""Where people are and how they hold themselves at a time. Plain numbers, without Blender."""

import math

POSES = ("standing", "sitting", "kneeling", "lying")
TURN_BEFORE = 0.3
STEP_LENGTH = 0.7
BOUNCE = 0.03


def start_pose(person):
    pose = str(person.get("pose") or "").lower()
    if pose in POSES:
        return pose
    return "sitting" if person.get("seated") else "standing"


def times(change):
    return float(change.get("start") or 0), float(change.get("end") or 0)


def mix(first, second, share):
    return [a + (b - a) * share for a, b in zip(first, second)]


def person_state(position, facing, walks, time):
    """Place, facing in degrees and bounce; the walks are sorted by their start."""
    place = list(walks[0]["from"]) if walks else list(position)
    for walk in walks:
        start, end = times(walk)
        origin, target = walk["from"], walk["to"]
        dx, dz = target[0] - origin[0], target[1] - origin[1]
        heading = facing
        if abs(dx) + abs(dz) >= 0.000001:
            wanted = math.degrees(math.atan2(dx, -dz))
            heading = facing + (wanted - facing + 180) % 360 - 180
        if time < start - TURN_BEFORE:
            break
        if time < start:
            share = (time - start + TURN_BEFORE) / TURN_BEFORE
            return list(origin), facing + (heading - facing) * share, 0.0
        if time < end:
            steps = math.hypot(dx, dz) / (end - start) / STEP_LENGTH
            bounce = BOUNCE * abs(math.sin(math.pi * steps * (time - start)))
            return mix(origin, target, (time - start) / (end - start)), heading, bounce
        place, facing = list(target), heading
    return place, facing, 0.0


def pose_at(first, changes, time):
    """The body to show and its tilt in degrees; the changes are sorted by their start."""
    pose = first
    for change in changes:
        wanted = str(change.get("to") or "").lower()
        if wanted not in POSES:
            continue
        start, end = times(change)
        if time < start:
            break
        if time >= end:
            pose = wanted
            continue
        share = (time - start) / (end - start)
        if wanted == pose:
            break
        if wanted == "lying":
            return "standing", -90 * share
        if pose == "lying":
            return "standing", -90 * (1 - share)
        return (pose if share < 0.5 else wanted), 0.0
    return ("standing", -90.0) if pose == "lying" else (pose, 0.0)


def camera_at(shot, time, length):
    """Position, target and focal length; between two cameras in a straight line."""
    first, last = shot["camera"], shot.get("cameraEnd") or shot["camera"]
    share = min(1.0, max(0.0, time / max(length, 0.000001)))
    focal = mix([float(first.get("focalMm") or 35)], [float(last.get("focalMm") or 35)], share)[0]
    return mix(first["pos"], last["pos"], share), mix(first["lookAt"], last["lookAt"], share), focal
