/*
 * Gathers what kinds of things are seen, from the detector's sampled frames and from the boxes on
 * the shots' own pictures. Both ways collect into a map by label, sort with the name as the last
 * tie-break so that the order is stable, and cut the list at a cap.
 */
import type { AnalysisStages, Vdm2Record } from '@/common/analysis'
import { extentOf, getOrMake, mean } from '@/common/basics'
import { centredBox, screenCell } from './places'

interface ObjectPresenceRow {
  label: string
  /** Part of the sampled frames that hold it. */
  presence: number
  /**
   * Time of the first frame in list order that holds it and has a numeric time; null where no such
   * frame has one.
   */
  first: number | null
  last: number | null
  /** The best confidence. */
  score: number
  /**
   * Cell and height are null when none of its boxes could be placed.
   */
  cell: string | null
  height: number | null
}

const byName = (a: string, b: string) => (a < b ? -1 : Number(a > b))

/** What kinds of things are seen, for how long and where. */
export function objectPresenceRows(
  { stages }: Vdm2Record,
  cap = 20,
): { rows: ObjectPresenceRow[]; frames: number; dropped: number } {
  const frames = stages?.detect?.per_frame ?? []
  const seen = new Map<
    string,
    { times: (number | undefined)[]; score: number; boxes: ReturnType<typeof centredBox>[] }
  >()
  for (const { time_s, objects = [] } of frames) {
    // The set counts a label once per frame, so presence cannot pass 1: three cups in one frame
    // add one time but three boxes.
    for (const label of new Set(objects.map((one) => one.label).filter(Boolean))) {
      const row = getOrMake(seen, label, () => ({ times: [], score: 0, boxes: [] }))
      row.times.push(time_s)
      for (const { confidence = 0, bbox } of objects.filter((one) => one.label === label)) {
        row.score = Math.max(row.score, confidence)
        row.boxes.push(centredBox(bbox))
      }
    }
  }
  const rows = [...seen].map(([label, { times, score, boxes }]): ObjectPresenceRow => {
    const known = times.filter((time) => typeof time === 'number')
    const placed = boxes.filter((box) => box !== null)
    const middle = (of: 'cx' | 'cy' | 'height') => mean(placed.map((box) => box[of]))
    // A frame without a time still counts towards presence: times 0, undefined and 2 out of 4
    // frames give 0.75. With no frames there are no rows, so nothing is divided by zero.
    return {
      label,
      presence: times.length / frames.length,
      first: known[0] ?? null,
      last: known.length > 0 ? extentOf(known)[1] : null,
      score,
      cell: placed.length > 0 ? screenCell({ cx: middle('cx'), cy: middle('cy') }) : null,
      height: placed.length > 0 ? middle('height') : null,
    }
  })
  rows.sort((a, b) => b.presence - a.presence || b.score - a.score || byName(a.label, b.label))
  return { rows: rows.slice(0, cap), frames: frames.length, dropped: Math.max(0, rows.length - cap) }
}

/** A box around nearly all of the picture names no thing in it. */
const WHOLE = 0.85

/** What the shots' own pictures show, the most frequent first. */
export function sceneBoxLabels(
  scene: AnalysisStages['scene'] | null | undefined,
  leaveOut: ReadonlySet<string> = new Set(),
  cap = 8,
): string[] {
  const counts = new Map<string, number>()
  for (const { objects = [], frame_w = 0, frame_h = 0 } of scene?.per_shot ?? [])
    for (const { label = '', bbox } of objects) {
      const name = label.trim().toLowerCase()
      if (!name || leaveOut.has(name)) continue
      // Without a frame size the area is 0, and the label is counted without the size test.
      const area = frame_w * frame_h
      if (bbox?.length === 4 && area > 0) {
        const [x1, y1, x2, y2] = bbox
        // In a picture of 1000 x 1000 a box of 950 x 900 covers 0.855 and is passed over.
        if (Math.abs((x2 - x1) * (y2 - y1)) >= WHOLE * area) continue
      }
      // Boxes are counted here, not shots: two dogs in one picture count twice.
      counts.set(name, (counts.get(name) ?? 0) + 1)
    }
  return [...counts]
    .sort(([a, often], [b, other]) => other - often || byName(a, b))
    .slice(0, cap)
    .map(([label]) => label)
}
