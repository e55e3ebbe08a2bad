"""Behaves towards the host as the upscaler does, with plain scaling; for tests only."""

import argparse
import json
import subprocess
import sys
import time

parser = argparse.ArgumentParser()
parser.add_argument("--serve", action="store_true")
parser.add_argument("--ffmpeg", default="ffmpeg")
options, _ = parser.parse_known_args()


def say(**answer):
    print(json.dumps(answer), flush=True)


say(ready=True)
for line in sys.stdin:
    job = json.loads(line)
    begun = time.time()
    filters = [f"crop={job['crop']}"] if job["crop"] else []
    filters += [f"scale={':'.join(sizes.split(':')[2:])}:flags=lanczos" for sizes in job["passes"]]
    length = job["end"] - job["start"]
    total = round(length * (job["fps"] or 30))
    say(id=job["id"], frames=total // 2, total=total)
    command = [options.ffmpeg, "-v", "error", "-y", "-ss", str(job["start"]), "-t", str(length)]
    command += ["-i", job["src"], "-vf", ",".join(filters), "-an", "-pix_fmt", "yuv420p", job["dst"]]
    made = subprocess.run(command, stderr=subprocess.PIPE, text=True)
    if made.returncode:
        say(id=job["id"], error=made.stderr[-300:])
    else:
        say(id=job["id"], done=True, frames=total, seconds=time.time() - begun)
