"""Sound and pictures of a file, through FFmpeg."""

import os
import subprocess

import numpy as np

FFMPEG = os.environ.get("VOICES_FFMPEG") or "ffmpeg"


def run_ffmpeg(options, data=None):
    run = subprocess.run([FFMPEG, "-v", "error", "-y", *options], input=data, capture_output=True)
    if run.returncode != 0:
        raise RuntimeError(run.stderr.decode("utf8", "replace").strip()[-300:])
    return run.stdout


def read(path, rate, channels=1):
    """Samples from -1 to 1, one row for each channel."""
    form = ["-map", "0:a:0", "-ac", str(channels), "-ar", str(rate), "-f", "f32le", "pipe:1"]
    return np.frombuffer(run_ffmpeg(["-i", path, *form]), np.float32).reshape(-1, channels).T


def write(path, samples, rate):
    """Rows of channels as a WAV file."""
    channels = len(samples)
    data = np.ascontiguousarray(samples.T, np.float32).tobytes()
    form = ["-f", "f32le", "-ar", str(rate), "-ac", str(channels), "-i", "pipe:0"]
    run_ffmpeg([*form, "-c:a", "pcm_s16le", "-f", "wav", path], data)
    return {"path": path, "durationS": samples.shape[1] / rate}


def pictures(path, start, length, rate, size):
    """Grey pictures of a stretch."""
    filters = f"fps={rate},scale={size[0]}:{size[1]},format=gray"
    window = ["-ss", f"{start:.3f}", "-t", f"{length:.3f}", "-i", path, "-map", "0:V:0"]
    data = run_ffmpeg([*window, "-vf", filters, "-f", "rawvideo", "pipe:1"])
    return np.frombuffer(data, np.uint8).reshape(-1, size[1], size[0])
