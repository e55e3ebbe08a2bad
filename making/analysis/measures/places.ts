import type { Vdm2Record } from '@/common/analysis'
import { clamp01, commonDivisor } from '@/common/basics'
import { bandWord } from './colours'

const RATIOS: readonly [width: number, height: number][] = [
  [16, 9],
  [9, 16],
  [4, 3],
  [3, 4],
  [1, 1],
  [21, 9],
  [2, 1],
  [1, 2],
  [3, 2],
  [2, 3],
  [5, 4],
]

interface Size {
  w: number
  h: number
}

export interface Centre {
  cx: number
  cy: number
}

/** The usual name of a format, such as 16:9. */
export function aspectRatioName(width: number, height: number): string {
  const known = RATIOS.find(([w, h]) => Math.abs(width / height - w / h) <= 0.01 * (w / h))
  if (known) return known.join(':')
  const [w, h] = [Math.round(width), Math.round(height)]
  const divisor = commonDivisor(w, h) || 1
  return `${w / divisor}:${h / divisor}`
}

const numbersOf = (box: unknown): [number, number, number, number] | null =>
  Array.isArray(box) && box.length >= 4 && box.slice(0, 4).every(Number.isFinite)
    ? (box.slice(0, 4) as [number, number, number, number])
    : null

/** The middle and the height of a box in fractions of the frame; null for one without an area. */
export function centredBox(box: unknown): (Centre & { height: number }) | null {
  const numbers = numbersOf(box)
  if (!numbers) return null
  const [x1, y1, x2, y2] = numbers.map(clamp01) as typeof numbers
  if (x1 === x2 || y1 === y2) return null
  return { cx: (x1 + x2) / 2, cy: (y1 + y2) / 2, height: Math.abs(y2 - y1) }
}

const THIRDS = [1 / 3, 2 / 3]

/** The third of the frame in which something lies, such as "top-left". */
export function screenCell(place: readonly number[] | Centre | null | undefined): string | null {
  const point = place && 'cx' in place ? place : centredBox(place)
  const row = bandWord(point?.cy, THIRDS, ['top', 'middle', 'bottom'])
  const column = bandWord(point?.cx, THIRDS, ['left', 'centre', 'right'])
  return row && column && `${row}-${column}`
}

/** A box in pixels as fractions of its frame. */
export function boxToFrameRect(box: unknown, frame: Size | null | undefined) {
  const numbers = numbersOf(box)
  if (!numbers || !frame?.w || !frame.h) return null
  const [x1, y1, x2, y2] = numbers
  const [left, right] = [Math.min(x1, x2) / frame.w, Math.max(x1, x2) / frame.w]
  const [top, bottom] = [Math.min(y1, y2) / frame.h, Math.max(y1, y2) / frame.h]
  return { left, right, top, bottom, cx: (left + right) / 2, cy: (top + bottom) / 2 }
}
export type FrameRect = NonNullable<ReturnType<typeof boxToFrameRect>>

const READ_AT = 1280

/** The size at which writing was read; its boxes are in these pixels. */
export function ocrSampleFrame({ media, stages }: Vdm2Record): Size | null {
  const { width, height } = media?.video ?? {}
  if (!width || !height) return null
  const widest = stages?.ocr?.sample_width || READ_AT
  if (width <= widest) return { w: width, h: height }
  return { w: widest, h: 2 * Math.round((height * widest) / width / 2) }
}
