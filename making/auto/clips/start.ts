import { sum } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import { sumPlannedSeconds } from '@/making/script'
import type { AutoDeps } from '../deps'
import { factsOf, missingShots, plannedShots, withAsset } from '../facts'
import type { AutoVideoManifest } from '../records'
import { startStills } from '../stills/work'
import { createLateStills, stillsToDraw } from './late'
import { createSmoothing } from './smoothing'
import { type ClipWork, withoutOrder } from './work'

/** Of what was agreed to for the clips, so much more may be spent on making some of them again. */
const RETAKE_SHARE = 0.25

/** Seconds of further takes for the clips that are left, also where a run goes on; 0 when none of them fits in. */
export function secondsToRetake(run: AutoVideoManifest): number {
  const planned = plannedShots(run)
  const missing = missingShots(run)
  const furtherTakes = ({ id }: { id: string }) => (run.assets.shots[id]?.takes ?? 1) - 1
  const retaken = sum(planned.map((shot) => furtherTakes(shot) * shot.quantisedSeconds))
  const spare = Math.min(
    sumPlannedSeconds(missing) * RETAKE_SHARE,
    sumPlannedSeconds(planned) * RETAKE_SHARE - retaken,
  )
  return missing.some(({ quantisedSeconds }) => quantisedSeconds <= spare) ? spare : 0
}

export function startWork(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): ClipWork {
  const { engine, startFramesPerShot } = factsOf(ctl.state())
  const planned = plannedShots(ctl.state())
  const { tell } = deps
  const warn = (shotId: string, message: string) =>
    tell({ phase: 'video', status: 'warning', shotId, message })

  let spare = secondsToRetake(ctl.state())

  const work: Omit<ClipWork, 'smoothing' | 'lateStills'> = {
    deps,
    ctl,
    engine,
    planned,
    attention: stillsToDraw(ctl.state()).length > 0 ? 'pytorch' : 'sage',
    stills: startFramesPerShot && deps.drawPicture ? startStills(deps, ctl) : null,
    tell,
    warn,
    keepAsset: (shotId, asset) =>
      ctl.keep((run) => ({
        ...withAsset('shots', shotId, asset)(run),
        // What was too late for this film may be there for the next attempt.
        ...(!asset.substituted && { clipOrders: withoutOrder(run, shotId) }),
      })),
    keepFailure: (failure) => ctl.keep(({ failures }) => ({ failures: [...failures, failure] })),
    mayRetake({ quantisedSeconds }) {
      if (engine.costPerSecondUsd === 0) return true
      if (quantisedSeconds > spare) return false
      spare -= quantisedSeconds
      return true
    },
  }
  return { ...work, smoothing: createSmoothing(work), lateStills: createLateStills(work) }
}
