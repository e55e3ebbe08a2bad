import { counted, upperMedian } from '@/common/basics'
import type { Rect } from '@/common/geometry'
import type { BoxPicture, PictureBox } from '@/common/media'
import { type Line, steadyLines } from './boxLines'
import { changingBox, NEW_PICTURE } from './changingBox'

/** Usual change from which on a picture is a clip that moves. */
const MOVING = 7
/** Share of the changes at which the frame around a real box moves too. */
const OUTSIDE_MOVES = 0.05
const MIN_OWN_JUMPS = 3
const OWN_SHARE = 0.6
const MIN_PICTURE_S = 0.8

interface BoxMeasurement extends PictureBox {
  frames: number
  own_jumps?: number
  changes?: number
}

/** Tells a caller why no box was found. */
export interface BoxReason {
  reason?: string
  window?: Rect
  ownJumps?: number
  changes?: number
}

/**
 * Finds the part of a video in which pictures follow each other over a speaker: its straight borders stay in
 * the same place while everything else moves.
 */
export function measurePictureBox(
  frames: readonly Uint8Array[],
  w: number,
  h: number,
  fps: number,
  why: BoxReason = {},
): BoxMeasurement | null {
  const count = Array.isArray(frames) ? frames.length : 0
  const refuse = (reason: string, facts: BoxReason = {}) => {
    Object.assign(why, facts, { reason })
    return null
  }
  if (count < 6 || !(w > 10) || !(h > 10)) return refuse(`zu wenige Einzelbilder zum Messen (${count})`)

  const { columns, rows } = steadyLines(frames, w, h)
  if (columns.length + rows.length === 0)
    return refuse('keine gerade Kante steht in genug Einzelbildern an derselben Stelle')
  const found = changingBox(frames, w, h, columns, rows)
  const rect = found?.rect ?? within(columns, rows)
  const outside = rect ? outsideMoves(frames, w, h, rect) : 1
  if (rect && outside < OUTSIDE_MOVES)
    return refuse(
      `außerhalb des Feldes ändert sich nichts (${(outside * 100).toFixed(1)} % der Wechsel) — das ist das Fenster des Clips selbst, keine Bildfläche über dem Sprecher`,
      { window: rect },
    )
  if (!found || !rect)
    return refuse(
      `${counted(rows.length, 'feste Zeile', 'feste Zeilen')} und ${counted(columns.length, 'feste Spalte', 'feste Spalten')} gefunden, aber kein Feld daran wechselt seinen Inhalt für sich allein`,
    )

  const curve = frames.map((frame, i) => (i === 0 ? 0 : boxDiff(frames[i - 1]!, frame, w, rect)))
  const cuts = [0, ...curve.flatMap((_, i) => (isCut(curve, i) ? i : [])), count]
  const changes = cuts.length - 2
  const sides = [
    ...columns.filter(({ at }) => at === rect.x || at === rect.x + rect.w),
    ...rows.filter(({ at }) => at === rect.y || at === rect.y + rect.h),
  ]
  const { ownJumps } = found
  const isSplit = sides.length < 4
  if (isSplit && (ownJumps < MIN_OWN_JUMPS || ownJumps < OWN_SHARE * changes))
    return refuse(
      `ein Feld wechselte ${ownJumps}-mal für sich allein, bei ${changes} Wechseln insgesamt — das sind Kameraschnitte oder Bewegung, keine Bildfläche`,
      { ownJumps, changes },
    )
  return {
    rect,
    frame: { w, h },
    frames: count,
    pictures: picturesBetween(cuts, curve, fps),
    score: isSplit ? ownJumps / (count - 1) : Math.min(...sides.map(({ score }) => score)) / count,
    ...(isSplit && { split: true, own_jumps: ownJumps, changes }),
  }
}

/** All that lies between steady lines. */
function within(columns: readonly Line[], rows: readonly Line[]): Rect | null {
  const [left, right, top, bottom] = [columns[0], columns.at(-1), rows[0], rows.at(-1)]
  return left !== right && top !== bottom
    ? { x: left!.at, y: top!.at, w: right!.at - left!.at, h: bottom!.at - top!.at }
    : null
}

/** In which share of the changes the frame around the box moves. */
function outsideMoves(frames: readonly Uint8Array[], w: number, h: number, rect: Rect): number {
  let moved = 0
  for (let i = 1; i < frames.length; i++) {
    const [before, frame] = [frames[i - 1]!, frames[i]!]
    let sum = 0
    let pixels = 0
    for (let y = 0; y < h; y += 2) {
      const isBeside = y < rect.y || y >= rect.y + rect.h
      for (let x = 0; x < w; x += 2) {
        if (!isBeside && x >= rect.x && x < rect.x + rect.w) continue
        sum += Math.abs(frame[y * w + x]! - before[y * w + x]!)
        pixels++
      }
    }
    if (pixels > 0 && sum / pixels >= 2) moved++
  }
  return moved / (frames.length - 1)
}

function boxDiff(before: Uint8Array, frame: Uint8Array, w: number, rect: Rect): number {
  let sum = 0
  let pixels = 0
  for (let y = rect.y + 2; y < rect.y + rect.h - 2; y += 2)
    for (let x = rect.x + 2; x < rect.x + rect.w - 2; x += 2) {
      sum += Math.abs(frame[y * w + x]! - before[y * w + x]!)
      pixels++
    }
  return pixels > 0 ? sum / pixels : 0
}

/** A clip that changes strongly all the time has no cuts: only a jump well above its surroundings is one. */
function isCut(curve: readonly number[], i: number): boolean {
  if (i === 0 || curve[i]! < NEW_PICTURE) return false
  const around = [...curve.slice(Math.max(1, i - 4), i), ...curve.slice(i + 1, i + 5)]
  return curve[i]! >= 2 * upperMedian(around)
}

function picturesBetween(cuts: readonly number[], curve: readonly number[], fps: number): BoxPicture[] {
  const time = (frame: number) => Math.round((frame / fps) * 100) / 100
  const pictures: BoxPicture[] = []
  for (let i = 1; i < cuts.length; i++) {
    const [from, to] = [cuts[i - 1]!, cuts[i]!]
    const last = pictures.at(-1)
    if (last && (to - from) / fps < MIN_PICTURE_S) last.end_s = time(to)
    else
      pictures.push({
        start_s: time(from),
        end_s: time(to),
        moving: upperMedian(curve.slice(from + 1, to)) >= MOVING,
      })
  }
  return pictures
}
