import type { VideoEngine } from '@/common/generation'
import type { ClipDirections } from '@/making/generation'
import type { StepControl } from '@/making/runs'
import type { PlannedShot } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoPhaseEvent } from '../events'
import type { AutoVideoManifest, RunFailure, ShotAsset, StoredFile } from '../records'
import type { StillWork } from '../stills/work'

/** First pictures that go on from the clip before. */
export interface LateStills {
  /** The shot before, in the same scene. */
  beforeOf(shot: PlannedShot): PlannedShot | null
  /** It has none yet, and none was tried. */
  isDue(shot: PlannedShot): boolean
  draw(shot: PlannedShot): Promise<void>
}

export interface Smoothing {
  add(shotId: string, clip: StoredFile): void
  /** When all of them have ended. */
  finished(): Promise<void>
}

/** What all clips of a run share while they are made. */
export interface ClipWork {
  deps: AutoDeps
  ctl: StepControl<AutoVideoManifest>
  engine: VideoEngine
  planned: readonly PlannedShot[]
  /** Pictures that are drawn between the clips need the slower one, and a change costs a start of the server. */
  attention: ClipDirections['attention']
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

export function withoutOrder(
  { clipOrders }: AutoVideoManifest,
  shotId: string,
): AutoVideoManifest['clipOrders'] {
  const { [shotId]: _, ...others } = clipOrders ?? {}
  return others
}
