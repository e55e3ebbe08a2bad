"""Work of others that can't be interrupted, and must not keep a cancelled analysis waiting."""

import threading

LOOK_S = 0.2


def patiently(context, work):
    """The result of some work; a cancel leaves it to itself."""
    results, errors = [], []

    def run():
        try:
            results.append(work())
        except BaseException as error:
            errors.append(error)

    worker = threading.Thread(target=run, daemon=True)
    worker.start()
    while worker.is_alive():
        context.check()
        worker.join(LOOK_S)
    if errors:
        raise errors[0]
    return results[0]
