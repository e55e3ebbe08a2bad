import { cropWindow, type NormalBox } from '../../framing'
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

/** Whether no window of the slot's shape leaves enough of a picture without these boxes. */
function keeps(
  boxes: readonly NormalBox[],
  slot: InsertSlot,
  { c }: LookedCandidate,
  options: { pad: number; keep?: NormalBox | null },
): boolean {
  const aspect = aspectOf(slot)
  if (boxes.length === 0 || !aspect) return true
  const window = cropWindow(...frameSizeOf(c), aspect, boxes, { zoomPct: zoomOf(slot), ...options })
  return !window.clear || window.fit === 'contain' || window.keep < LEAST_KEEP
}

export const keepsAWatermark = (slot: InsertSlot, record: LookedCandidate | undefined): boolean =>
  Boolean(record?.watermark) && keeps(record!.marks ?? [], slot, record!, { pad: WATERMARK_PAD })

const keepsPrintedText = (slot: InsertSlot, record: LookedCandidate | undefined): boolean =>
  record !== undefined &&
  hasPrintedText(record) &&
  keeps(printedBoxes(record), slot, record, { pad: TEXT_PAD, keep: keepBoxFor(record) })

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
