"""One JSON object a line: answers on standard output, everything else on standard error."""

import json
import math
import os
import sys
import threading

_lock = threading.Lock()
# Libraries print where they like: the true output is ours alone.
_out = os.fdopen(os.dup(sys.stdout.fileno()), "w", encoding="utf-8", newline="\n")
os.dup2(sys.stderr.fileno(), sys.stdout.fileno())


class EngineError(Exception):
    def __init__(self, message, code="EENGINE"):
        super().__init__(message)
        self.code = code


class Cancelled(Exception):
    pass


def plain(value):
    """Numbers of numpy become plain ones; what is not a number becomes null."""
    if isinstance(value, dict):
        return {str(key): plain(one) for key, one in value.items()}
    if isinstance(value, (list, tuple)):
        return [plain(one) for one in value]
    if hasattr(value, "tolist"):
        return plain(value.tolist())
    if isinstance(value, float):
        return round(value, 6) if math.isfinite(value) else None
    return value


def send(message):
    text = json.dumps(plain(message), ensure_ascii=False, separators=(",", ":"))
    with _lock:
        _out.write(text + "\n")
        _out.flush()


def log(text):
    sys.stderr.write(text + "\n")
    sys.stderr.flush()
