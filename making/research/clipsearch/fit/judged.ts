import { clamp } from '@/common/basics'
import { cropWindow } from '../../framing'
import { isAboutPersons, namedTerms } from '../slot'
import type { ClipCandidate, InsertSlot, Look } from '../types'
import { aspectOf, frameSizeOf, keepBoxFor, zoomOf } from './printed'
import { otherItemDrop, printedDrop, repeatDrop } from './repeats'

const NAMED_LIFT = 2
const SUBJECT_LIFT = 4
const TALKING_DROP = 4
const KEEP_FITS_LIFT = 1
const MARK_DROP = 3
/** A window that avoids the logos and is smaller than this has lost something. */
const SMALL_WINDOW = 0.6

/** Somebody talks who is not the one that the insert is about. */
export const strangerTalking = (
  slot: InsertSlot,
  { talking, named }: Pick<Look, 'talking' | 'named'>,
): boolean => Boolean(talking) && !(isAboutPersons(slot) && named)

function cropLift(slot: InsertSlot, candidate: ClipCandidate, look: Look): number {
  const aspect = aspectOf(slot)
  const keep = keepBoxFor(look)
  const { marks = [] } = look
  const [width, height] = frameSizeOf(candidate)
  const fits = aspect && keep && cropWindow(width, height, aspect, [], { keep }).fit !== 'contain'
  const lift = fits ? KEEP_FITS_LIFT : 0
  if (marks.length === 0) return lift
  if (!aspect) return lift - 1
  const window = cropWindow(width, height, aspect, marks, { zoomPct: zoomOf(slot), keep })
  if (!window.clear) return lift - MARK_DROP
  return window.keep < SMALL_WINDOW ? lift - 1 : lift
}

/** The fit with all that speaks for and against a candidate, 0 to 10; null when nobody has judged it. */
export function judgedFit(
  slot: InsertSlot,
  candidate: ClipCandidate,
  look: Look | null | undefined,
  shownBefore: readonly string[] = [],
): number | null {
  if (!look || look.fit === null) return null
  const { named, matchesSubject } = look
  const lifted =
    look.fit +
    (named && namedTerms(slot).length > 0 ? NAMED_LIFT : 0) +
    (matchesSubject === undefined ? 0 : (SUBJECT_LIFT * (matchesSubject - 5)) / 5) -
    (strangerTalking(slot, look) ? TALKING_DROP : 0) +
    cropLift(slot, candidate, look)
  const drops =
    repeatDrop(slot, candidate, look, shownBefore) +
    printedDrop(slot, look) +
    otherItemDrop(slot, candidate, look)
  return clamp(Math.min(10, lifted) - drops, 0, 10)
}
