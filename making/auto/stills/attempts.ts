/*
 * Draws the opening picture of a shot, has it checked and tries again with a hint when something
 * is wrong. There are two ways in: one for pictures drawn ahead of the clips, with up to three
 * attempts, and one for pictures drawn after the previous clip, with two. In both, a blank picture
 * is never returned, while one with another fault is better than none and may be used.
 */
import type { Picture } from '@/common/media'
import type { PlannedShot } from '@/making/script'
import { loadReferenceImage } from '../manifest'
import { readShot } from '../prompts/seen'
import { BLANK } from '../sheets/check'
import { shotExpectation } from '../sheets/judge'
import { type DrawnStill, drawShotStill } from './draw'
import { memoryAfterClip, memoryOf } from './seen'
import { opensFromPrevious, type StillWork, shotBefore } from './work'

async function faultOf(shot: PlannedShot, { picture }: DrawnStill, { deps, ctl, check }: StillWork) {
  const { storyboard, references } = ctl.state()
  const seen = readShot(shot, storyboard!)
  // Only the first object is compared with its photo, even if the shot shows several.
  const thing = seen.subjects.find(({ kind }) => kind === 'object')
  // What the user has changed, or lies in shards, looks otherwise than its photo.
  const path = thing?.descriptor && !thing.change ? references.photos?.[thing.id]?.path : null
  const photo = await loadReferenceImage(deps.fs, path)
  return check.reject(picture, shotExpectation(seen, photo?.base64), `shot/${shot.id}`)
}

/** Draws the first picture of a shot, up to three times when it comes out wrong; null when none can be used. */
export async function drawStartFrame(shot: PlannedShot, work: StillWork): Promise<DrawnStill | null> {
  const { painter, check } = work
  const memory = await memoryOf(shot, work)
  const chained = opensFromPrevious(shot, work)
  const draw = (attempt: number, fix = '', withoutPlace = false) =>
    drawShotStill(shot, work, { memory, chained, attempt, fix, withoutPlace })
  const warn = (what: string) => painter.warn(`Startbild für ${shot.id} ${what}`)

  const first = await draw(0)
  let fault = first && (await faultOf(shot, first, work))
  // Null from the painter ends it at once: there is no fault that a second attempt could mend.
  if (!first || !fault) return first
  warn(`${fault.reason} — noch ein Versuch.`)
  let still = await draw(1, fault.fix)
  if (!still) return null
  // After a blank picture there was no hint to follow, so the second one is only tested for being
  // blank and then taken.
  if (fault === BLANK) {
    if (!(await check.isBlank(still.picture))) return still
    warn('kam wieder schwarz zurück und wird nicht verwendet.')
    return null
  }
  // Kept because the next check overwrites the fault, and the last attempt falls back on this hint
  // if the new fault has none.
  const { fix } = fault
  fault = await faultOf(shot, still, work)
  if (fault === BLANK) {
    warn('kam wieder schwarz zurück und wird nicht verwendet.')
    return null
  }
  if (fault?.reason.includes('Person')) {
    // Pictures of a place may have brought somebody along.
    warn(`${fault.reason} — letzter Versuch ohne das Bild des Ortes.`)
    const last = await draw(2, fault.fix || fix, true)
    const lastFault = last && (await faultOf(shot, last, work))
    // The third picture replaces the second even if it has a fault of its own. If it is blank or
    // missing, the second one stays.
    if (last && lastFault !== BLANK) {
      still = last
      fault = lastFault
    }
  }
  if (fault) warn(`${fault.reason} — wird trotzdem verwendet.`)
  return still
}

function isAboutSame(one: PlannedShot, other: PlannedShot | null, { ctl }: StillWork): boolean {
  const [first, second] = [one, other].map(
    (shot) => shot && readShot(shot, ctl.state().storyboard!).about?.id,
  )
  // Two shots that are about nobody would both give undefined, and must not pass for the same.
  return Boolean(first) && first === second
}

/** Draws the first picture of a shot right before its clip, so that nobody jumps back to where they were. */
export async function drawStartFrameFromPrevious(
  shot: PlannedShot,
  lastFrame: Picture | null,
  work: StillWork,
) {
  const isSame = isAboutSame(shot, shotBefore(shot, work), work)
  // Only a shot about the same subject, with a last frame at hand, carries on from the clip
  // before; anything else is treated as a cut.
  const memory = await memoryAfterClip(shot, lastFrame, { isCut: !(isSame && lastFrame) }, work)
  const first = await drawShotStill(shot, work, { memory })
  const fault = first && (await faultOf(shot, first, work))
  const second = fault && (await drawShotStill(shot, work, { memory, attempt: 1, fix: fault.fix }))
  // The second picture is tested only for being blank, not judged again.
  const isUsable = second !== null && !(await work.check.isBlank(second.picture))
  // A usable second attempt wins. Failing that, the first is taken despite its fault, unless it
  // was blank itself.
  const still = isUsable ? second : fault === BLANK ? null : first
  if (!still) return null
  return {
    ...still,
    fromPreviousClip: lastFrame !== null,
    ...(lastFrame && !isSame && { fromRoom: true }),
  }
}
