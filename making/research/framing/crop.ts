import { clamp, thousandths } from '@/common/basics'
import {
  type Box,
  type BoxLike,
  holdsMiddle,
  middle,
  type NormalBox,
  overlap,
  readBox,
  toPixels,
  union,
} from './boxes'
import { focusIn } from './focus'
import { clearWindow, type Placed, placeOnSubject } from './place'
import type { SubjectChoice } from './subject'

/** The part of a frame that fills an insert. */
export interface CropWindow extends Box {
  /** It touches no logo and no printed text. */
  clear: boolean
  /** How much of the largest possible window is left, as an area. */
  keep: number
  focus?: NormalBox
  /** What has to stay fits into no window of this shape: the insert shows it with borders. */
  fit?: 'contain'
}

interface CropOptions {
  zoomPct?: number
  /** Margin around the marks, in shares of the frame. */
  pad?: number
  step?: number
  subject?: SubjectChoice | BoxLike
  /** Has to stay whole. */
  keep?: BoxLike
  /** Filled in any case, even when a part of what should stay is cut. */
  fill?: boolean
}

/** Rounding must not decide. */
const SLACK = 0.5
/** A subject that takes more of the window than this has to stay whole. */
const WHOLE_FROM = 0.85

const isChoice = (subject: CropOptions['subject']): subject is SubjectChoice =>
  Boolean(subject && !Array.isArray(subject) && 'box' in subject)

function centredOn(keep: Box, w: number, h: number, width: number, height: number): Box {
  const { x, y } = middle(keep)
  return { x: clamp(x - w / 2, 0, width - w), y: clamp(y - h / 2, 0, height - h), w, h }
}

/** Chooses the part of a frame for an insert: on the subject, out of the way of logos and texts. */
export function cropWindow(
  width: number,
  height: number,
  aspect: number | null,
  marks: readonly BoxLike[] = [],
  {
    zoomPct = 0,
    pad = 0.01,
    step = 0.02,
    subject: about = null,
    keep: given = null,
    fill = false,
  }: CropOptions = {},
): CropWindow {
  if (!(width > 0 && height > 0)) return { x: 0, y: 0, w: 0, h: 0, clear: true, keep: 1 }
  const shape = aspect! > 0 ? aspect! : width / height
  const w = width / height > shape ? height * shape : width
  const h = w / shape
  const frame = { width, height }
  /** How wide a window has to be to hold a box. */
  const across = (box: Box) => Math.max(box.w, box.h * shape)

  const px = (box: BoxLike) => toPixels(box, width, height)
  const choice = isChoice(about) ? about : readBox(about) ? { box: about as BoxLike, head: false } : null
  const box = px(choice?.box)
  const { face, near, important, faces = [] } = (choice ?? {}) as Partial<SubjectChoice>
  const blocked = marks.flatMap((mark) => toPixels(mark, width, height, pad) ?? [])
  const asGiven = px(given)
  let keep = asGiven
  let subject: Placed | null = box && { box, head: choice!.head, face: px(face), near: px(near) }

  if (keep && subject?.head && subject.face && !holdsMiddle(keep, subject.face)) subject = null
  if (keep && subject?.head && across(keep) > w + SLACK)
    keep = overlap(keep, placeOnSubject(frame, w, h, subject, null))
  if (subject && !subject.head && across(subject.box) > w / WHOLE_FROM)
    keep = keep ? union(subject.box, keep) : subject.box
  if (keep && fill && across(keep) > w + SLACK) keep = centredOn(keep, w, h, width, height)

  const answer = (window: Box, clear: boolean, share: number, fit?: 'contain'): CropWindow => ({
    x: Math.round(window.x),
    y: Math.round(window.y),
    w: Math.round(window.w),
    h: Math.round(window.h),
    clear,
    keep: thousandths(share),
    ...(fit
      ? { fit }
      : {
          focus: focusIn(window, {
            subject,
            important: px(important),
            keep: asGiven,
            faces: faces.flatMap((one) => px(one.box) ?? []),
          }),
        }),
  })

  if (keep && across(keep) > w + SLACK) {
    const isWide = keep.w > w + SLACK
    const window = isWide
      ? { x: keep.x, y: 0, w: keep.w, h: height }
      : { x: 0, y: keep.y, w: width, h: keep.h }
    return answer(window, !blocked.some((mark) => overlap(mark, window)), 1, 'contain')
  }

  const placing = subject ?? (keep && { box: keep, head: false })
  const placed = placeOnSubject(frame, w, h, placing, keep)
  if (blocked.length === 0) return answer(placed, true, 1)
  const zoom = Math.min(1, Math.abs(zoomPct) / 100)
  const least = keep ? across(keep) / w : 0
  const clearAt = (scale: number) =>
    clearWindow(frame, { w: w * scale, h: h * scale }, blocked, zoom, placing, keep)
  for (let steps = 0; ; steps++) {
    const scale = 1 - steps * step
    if (scale <= step / 2 || scale < least - 1e-9) break
    const window = clearAt(scale)
    if (window) return answer(window, true, scale ** 2)
  }
  const smallest = least > step / 2 ? clearAt(least) : null
  return smallest ? answer(smallest, true, least ** 2) : answer(placed, false, 1)
}
