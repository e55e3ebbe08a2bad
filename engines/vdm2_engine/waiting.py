"""Work of others that can't be interrupted, and must not keep a cancelled analysis waiting."""

import threading
import time

LOOK_S = 0.2
# The host ends an engine that says nothing for minutes.
TELL_S = 30


def patiently(context, work, stage=""):
    """The result of some work; a cancel leaves it to itself. With a stage the host hears that it goes on."""
    results, errors = [], []

    def run():
        try:
            results.append(work())
        except BaseException as error:
            errors.append(error)

    worker = threading.Thread(target=run, daemon=True)
    worker.start()
    told = time.monotonic()
    while worker.is_alive():
        context.check()
        worker.join(LOOK_S)
        if stage and time.monotonic() - told > TELL_S:
            told = time.monotonic()
            context.tell(stage, "running", 0.0)
    if errors:
        raise errors[0]
    return results[0]
