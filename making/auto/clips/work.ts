import type { VideoEngine } from '@/common/generation'
import type { ClipDirections } from '@/making/generation'
import type { StepControl } from '@/making/runs'
import type { PlannedShot } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoPhaseEvent } from '../events'
import { factsOf, plannedShots, reducedSize } from '../facts'
import type { AutoVideoManifest, RunFailure, ShotAsset } from '../records'
import { type StillWork, startStills } from '../stills'
import { createLateStills, type LateStills, stillsToDraw } from './late'
import { createSmoothing, type Smoothing } from './smoothing'

/** Of what was agreed to for the clips, so much more may be spent on making some of them again. */
export const RETAKE_SHARE = 0.25

/** What all clips of a run share while they are made. */
export interface ClipWork {
  deps: AutoDeps
  ctl: StepControl<AutoVideoManifest>
  engine: VideoEngine
  planned: readonly PlannedShot[]
  /** Pictures that are drawn between the clips need the slower one, and a change costs a start of the server. */
  attention: ClipDirections['attention']
  /** Of pictures that are taken from clips. */
  frameSize: { width: number; height: number }
  smoothing: Smoothing
  /** Draws first pictures; null for clips that are made from words alone. */
  stills: StillWork | null
  lateStills: LateStills
  tell(event: AutoPhaseEvent): void
  /** Something the user should know of one clip. */
  warn(shotId: string, message: string): void
  keepAsset(shotId: string, asset: ShotAsset): Promise<void>
  keepFailure(failure: RunFailure): Promise<void>
  /** Whether another take is paid for. */
  mayRetake(shot: PlannedShot): boolean
}

export const withAsset =
  (shotId: string, asset: ShotAsset) =>
  ({ assets }: AutoVideoManifest): Partial<AutoVideoManifest> => ({
    assets: { ...assets, shots: { ...assets.shots, [shotId]: asset } },
  })

export function withoutOrder(
  { clipOrders }: AutoVideoManifest,
  shotId: string,
): AutoVideoManifest['clipOrders'] {
  const { [shotId]: _, ...others } = clipOrders ?? {}
  return others
}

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
