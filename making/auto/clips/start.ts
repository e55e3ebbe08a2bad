import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import { factsOf, plannedShots, reducedSize } from '../facts'
import type { AutoVideoManifest } from '../records'
import { startStills } from '../stills'
import { createLateStills, stillsToDraw } from './late'
import { createSmoothing } from './smoothing'
import { type ClipWork, withAsset, withoutOrder } from './work'

/** Of what was agreed to for the clips, so much more may be spent on making some of them again. */
export const RETAKE_SHARE = 0.25

export function startWork(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): ClipWork {
  const { engine, ratio, startFramesPerShot } = factsOf(ctl.state())
  const planned = plannedShots(ctl.state())
  const { tell } = deps
  const warn = (shotId: string, message: string) =>
    tell({ phase: 'video', status: 'warning', shotId, message })

  /** Seconds of takes beyond the first. */
  const made = new Map(
    planned.map(({ id, quantisedSeconds }) => {
      const { takes = 1 } = ctl.state().assets.shots[id] ?? {}
      return [id, (takes - 1) * quantisedSeconds]
    }),
  )
  const sum = (values: Iterable<number>) => [...values].reduce((total, value) => total + value, 0)
  const most = sum(planned.map(({ quantisedSeconds }) => quantisedSeconds)) * RETAKE_SHARE

  const work: Omit<ClipWork, 'smoothing' | 'lateStills'> = {
    deps,
    ctl,
    engine,
    planned,
    attention: stillsToDraw(ctl.state()).length > 0 ? 'pytorch' : 'sage',
    frameSize: reducedSize(ratio),
    stills: startFramesPerShot && deps.drawPicture ? startStills(deps, ctl) : null,
    tell,
    warn,
    keepAsset: (shotId, asset) =>
      ctl.keep((run) => ({
        ...withAsset(shotId, asset)(run),
        // What was too late for this film may be there for the next attempt.
        ...(!asset.substituted && { clipOrders: withoutOrder(run, shotId) }),
      })),
    keepFailure: (failure) => ctl.keep(({ failures }) => ({ failures: [...failures, failure] })),
    mayRetake({ id, quantisedSeconds }) {
      if (engine.costPerSecondUsd === 0) return true
      if (sum(made.values()) + quantisedSeconds > most) return false
      made.set(id, (made.get(id) ?? 0) + quantisedSeconds)
      return true
    },
  }
  return { ...work, smoothing: createSmoothing(work), lateStills: createLateStills(work) }
}
