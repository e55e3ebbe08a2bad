import { cropWindow } from '../../framing'
import { namedTerms } from '../slot'
import type { ClipCandidate, InsertSlot, LookedCandidate, Wish } from '../types'
import { aspectOf, frameSizeOf, hasPrintedText, keepBoxFor, printedBoxes, zoomOf } from './printed'

/** From here on a candidate fits. */
export const PICTURE_FITS = 7
const OTHER_SUBJECT = 2
const PICTURE_FAR_BETTER = 4
const CLIP_SHOWS_IT = 4
const WATERMARK_PAD = 0.03
const TEXT_PAD = 0.02
/** What has to be left of the largest window once logos or words are cropped away. */
const LEAST_KEEP = 0.5

/** Libraries and encyclopedias, whose pictures are what they say and carry no watermarks. */
const TRUSTED = new Set(['Wikipedia', 'Wikimedia', 'Pexels', 'Pixabay'])

export const NOT_RELEVANT = 'not relevant to the spoken moment'

/** Whether what is seen belongs to the moment; what nobody has judged is not refused. */
export function relevantToSlot(slot: InsertSlot, record: LookedCandidate | undefined): boolean {
  const value = record && (record.fit ?? record.judged)
  if (!record || value == null) return true
  if (namedTerms(slot).length > 0 && !record.named) return false
  if (record.matchesSubject !== undefined && record.matchesSubject <= OTHER_SUBJECT) return false
  return value >= PICTURE_FITS
}

export function keepsAWatermark(slot: InsertSlot, record: LookedCandidate | undefined): boolean {
  if (!record?.watermark) return false
  const { c, marks = [] } = record
  const aspect = aspectOf(slot)
  if (marks.length === 0 || !aspect) return true
  const options = { zoomPct: zoomOf(slot), pad: WATERMARK_PAD }
  const window = cropWindow(...frameSizeOf(c), aspect, marks, options)
  return !window.clear || window.keep < LEAST_KEEP
}

function keepsPrintedText(slot: InsertSlot, record: LookedCandidate | undefined): boolean {
  if (!record || !hasPrintedText(record)) return false
  const boxes = printedBoxes(record)
  const aspect = aspectOf(slot)
  if (boxes.length === 0 || !aspect) return true
  const options = { zoomPct: zoomOf(slot), pad: TEXT_PAD, keep: keepBoxFor(record) }
  const window = cropWindow(...frameSizeOf(record.c), aspect, boxes, options)
  return !window.clear || window.fit === 'contain' || window.keep < LEAST_KEEP
}

/** Why a candidate may not be taken; null when it may. */
export function refusalOf(
  slot: InsertSlot,
  candidate: ClipCandidate,
  record: LookedCandidate | undefined,
  canSee: boolean,
): string | null {
  if (record?.fit == null && (canSee || !TRUSTED.has(candidate.source))) return 'nobody could look at it'
  if (!relevantToSlot(slot, record)) return NOT_RELEVANT
  if (keepsAWatermark(slot, record)) return 'watermark that cannot be cropped out'
  return keepsPrintedText(slot, record) ? 'printed text that cannot be cropped out' : null
}

/** In a slot for a clip, a picture goes first that is far better than the clips, or when no clip shows the thing. */
export function pictureBeforeClips(
  want: Wish,
  ordered: readonly ClipCandidate[],
  looked: readonly LookedCandidate[],
): readonly ClipCandidate[] {
  if (want !== 'video') return ordered
  const valued = looked
    .filter(({ watermark }) => !watermark)
    .flatMap((one) => {
      const value = one.judged ?? one.fit
      return value === null ? [] : [{ c: one.c, value }]
    })
    .sort((a, b) => b.value - a.value)
  const picture = valued.find(({ c }) => c.kind === 'picture')
  if (!picture || picture.value < PICTURE_FITS) return ordered
  const clip = valued.find(({ c }) => c.kind === 'video')
  const someClip = looked.some(({ c }) => c.kind === 'video')
  const isBetter = clip
    ? picture.value - clip.value >= PICTURE_FAR_BETTER || clip.value < CLIP_SHOWS_IT
    : someClip
  return isBetter ? [picture.c, ...ordered.filter((one) => one !== picture.c)] : ordered
}
