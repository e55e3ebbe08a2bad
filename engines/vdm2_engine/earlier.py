"""What an earlier analysis of the same file has found need not be found again."""

import json

from . import VERSION
from .wire import log


def reusable(context, path, digest):
    """Takes over what an earlier record knows, and with it the stages that cover what is asked for now."""
    if not path:
        return
    try:
        with open(path, encoding="utf-8") as file:
            base = json.load(file)
    except (OSError, ValueError) as error:
        return log(f"[vdm2] the earlier record is of no use: {error}")
    if base.get("source", {}).get("sha256") != digest or base.get("vdm2Version") != VERSION:
        return
    # Times that were moved fit no other stretch.
    if context.params.get("timeOffset_s") or base.get("options", {}).get("timeOffset_s"):
        return
    asked = context.params.get("sampleEvery_s") or {}
    run, stages = base.get("run", {}), base.get("stages", {})
    was_thorough = base.get("options", {}).get("preset") == "exhaustive"
    is_thorough = context.params.get("preset") == "exhaustive"
    for name in list(context.due):
        coverage = run.get("stageCoverage", {}).get(name, {})
        if name in asked and "every_s" not in coverage:
            continue
        is_covered = "ranges" in coverage and coverage["ranges"] in (None, [list(one) for one in context.windows(name)])
        # Records without it are of analyses that looked more seldom, unless they were the most thorough.
        least = context.interval(name)
        every_s = coverage.get("every_s", least * (1 if was_thorough or not is_thorough else 2))
        if name in run.get("stagesCompleted", []) and is_covered and every_s <= least:
            context.keep(name, stages.get(name), 0.0)
            context.run["stageCoverage"][name] = {**coverage, "every_s": every_s}
            context.run["reusedStages"].append(name)
    # Nobody asks for the others now; whoever does later finds them.
    for name, result in stages.items():
        if name != "probe" and name not in context.stages and name not in context.due:
            context.stages[name] = result
            if name == "shots" and result.get("shots"):
                context.shots = result["shots"]
            if name in run.get("stageCoverage", {}):
                context.run["stageCoverage"][name] = run["stageCoverage"][name]
                context.run["stagesCompleted"].append(name)
                context.run["reusedStages"].append(name)
