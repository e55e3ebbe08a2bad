import { acceptsStartFrame, keepsFirstFrame } from '@/common/generation'
import type { StepControl } from '@/making/runs'
import type { PlannedShot, Shot } from '@/making/script'
import type { AutoDeps } from '../deps'
import { clipParallelism, factsOf, plannedShots, reducedSize } from '../facts'
import type { AutoVideoManifest } from '../records'
import { createPictureCheck } from '../sheets/check'
import { createPainter } from '../sheets/painter'
import { createShelf } from '../sheets/shelf'

/** What the first pictures of all shots share while they are drawn. */
export function startStills(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>) {
  const { engine, ratio } = factsOf(ctl.state())
  const painter = createPainter(deps, ctl)
  return {
    deps,
    ctl,
    /** The one that makes the clips. */
    engine,
    painter,
    planned: plannedShots(ctl.state()),
    ratioId: ratio.id,
    /** Of pictures that are taken from films. */
    frameSize: reducedSize(ratio),
    check: createPictureCheck(deps, ctl, painter.warn),
    shelf: createShelf(deps, ctl),
  }
}

export type StillWork = ReturnType<typeof startStills>
type Known = Pick<StillWork, 'engine' | 'planned'>

/** A recording drives the whole clip: it is held to no other picture. */
export const isSpeechDriven = (shot: Pick<Shot, 'wantsDialogue'> | undefined, { engine }: Known): boolean =>
  Boolean(engine.audioDriven && shot?.wantsDialogue)

export const chainedFrom = (
  { continuity }: Pick<Shot, 'continuity'>,
  { planned }: Known,
): PlannedShot | undefined => planned.find(({ id }) => id === continuity.chainFromShotId)

/** Its clip begins with the last picture of the clip before. */
export function opensFromPrevious(shot: PlannedShot, work: Known): boolean {
  const source = chainedFrom(shot, work)
  return Boolean(
    source && keepsFirstFrame(work.engine) && !isSpeechDriven(shot, work) && !isSpeechDriven(source, work),
  )
}

/** The second clip of a long line begins as the first one did. */
export const isLaterPart = ({ partOf, continuity }: Shot): boolean =>
  Boolean(partOf && continuity.chainFromShotId)

export const shotBefore = ({ id }: Pick<Shot, 'id'>, { planned }: Pick<StillWork, 'planned'>) =>
  planned[planned.findIndex((shot) => shot.id === id) - 1] ?? null

/** Its picture is drawn right before its clip, after the last picture of the clip before it. */
export function waitsForClip(shot: PlannedShot, work: StillWork): boolean {
  const { engine, painter } = work
  if (!painter.engine.refImages || clipParallelism(engine) > 1 || !acceptsStartFrame(engine)) return false
  const before = shotBefore(shot, work)
  const goesOn = before?.sceneId === shot.sceneId && shot.continuity.joinReason !== 'place'
  return goesOn && !opensFromPrevious(shot, work) && !isLaterPart(shot)
}
