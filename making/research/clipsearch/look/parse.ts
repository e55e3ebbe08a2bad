/*
 * Reads what a vision model answers into Look objects, tolerating several ways of writing the same
 * thing. Rows of a first look go through parseLooks, which names their values and hands each to
 * parseLook; a close look has its edges converted by parseCloseLook first. Both ways end in
 * parseLook, which clamps the numbers and leaves unset what the answer doesn't mention, so callers
 * can tell "no" from "not said".
 */
import { clamp, clamp01, isRecord, numberIn } from '@/common/basics'
import type { NormalBox } from '../../framing'
import { readAnswer } from '../rank'
import type { Look } from '../types'

const isYes = (value: unknown) =>
  value === true || value === 1 || /^(true|yes|ja|1)$/i.test(String(value).trim())

const fourDecimals = (share: number) => Number(share.toFixed(4))

/**
 * Gives one box or none as a list, so that flatMap in parseMarks drops unreadable ones.
 */
function boxOf(value: unknown): NormalBox[] {
  const row = isRecord(value)
    ? [value.x ?? value.left, value.y ?? value.top, value.w ?? value.width, value.h ?? value.height]
    : value
  if (!Array.isArray(row) || row.length < 4) return []
  const sides = row.slice(0, 4).map(numberIn)
  if (sides.some((side) => side === null)) return []
  // One side above 1.5 makes the whole box per cent: 10, 20, 30, 40 become 0.1 to 0.4. The limit
  // lies above 1 so that a share slightly too large is still read as a share.
  const isPercent = Math.max(...(sides as number[])) > 1.5
  const [x, y, w, h] = (sides as number[]).map((side) => (isPercent ? side / 100 : side)) as NormalBox
  const [left, top] = [clamp01(x), clamp01(y)]
  // Width and height are cut at the picture's edge, and a box left without an area is dropped
  // below. Rounding removes the tails that subtracting floats leaves.
  const box = [left, top, Math.min(w, 1 - left), Math.min(h, 1 - top)].map(fourDecimals) as NormalBox
  return box[2] > 0 && box[3] > 0 ? [box] : []
}

/** Boxes as shares of a picture, however the model writes them. */
export function parseMarks(value: unknown): NormalBox[] {
  if (isRecord(value)) return boxOf(value)
  if (!Array.isArray(value)) return []
  // A number in first place means a single box, anything else a list of boxes.
  return typeof value[0] === 'number' ? boxOf(value) : value.flatMap(boxOf)
}

/** What a model says of one picture. Only what it says is set. */
export function parseLook(answer: unknown): Look {
  const read = readAnswer(answer)
  if (!isRecord(read)) {
    // Without a record, the first whole number from 0 to 10 in the text is the fit. Digits inside
    // 85 or 7.5 don't count.
    const said = /(?<![\d.])(10|\d)(?![\d.])/.exec(String(answer))?.[1]
    return { fit: said === undefined ? null : Number(said), shows: '' }
  }
  const fit = numberIn(read.fit)
  const look: Look = {
    fit: fit === null ? null : clamp(fit, 0, 10),
    shows: String(read.shows ?? '').trim(),
  }
  const yes = {
    talking: 'talking',
    named: 'named',
    showsItem: 'shows_item',
    watermark: 'watermark',
    graphic: 'graphic',
  }
  for (const [field, name] of Object.entries(yes))
    if (read[name] !== undefined) Object.assign(look, { [field]: isYes(read[name]) })
  const [matches, repeats, words] = [read.matches_subject, read.repeats, read.text_words].map(numberIn)
  if (matches != null) look.matchesSubject = clamp(matches, 0, 10)
  if (repeats != null) look.repeats = clamp(repeats, 0, 10)
  if (words != null) look.textWords = Math.max(0, Math.round(words))
  const boxes = { subjectBox: 'subject_box', keepBox: 'keep_box', textBox: 'text_box' }
  for (const [field, name] of Object.entries(boxes)) {
    const [box] = parseMarks(read[name])
    if (box) Object.assign(look, { [field]: box })
  }
  // Unlike the single boxes, marks is set even when empty: that says the model was asked and named
  // none.
  if (read.marks !== undefined) look.marks = parseMarks(read.marks)
  return look
}

/** The values of a row, in their order; only list slots have `shows_item`. */
export const lookFields = (isList: boolean): string[] => [
  ...['shows', 'fit', 'matches_subject', 'talking', 'repeats', 'named', 'text_words'],
  ...(isList ? ['shows_item'] : []),
  'watermark',
]

/** The looks of several candidates, by their keys; rows without a fit are missing. */
export function parseLooks(
  answer: unknown,
  keys: readonly string[],
  fields: readonly string[] = lookFields(false),
): Map<string, Look> {
  const read = readAnswer(answer)
  // The rows may be wrapped in "fits" or be the answer itself, as an object by key or as a list
  // with ids.
  const rows = isRecord(read) && read.fits !== undefined ? read.fits : read
  const rowOf = (key: string): unknown =>
    Array.isArray(rows)
      ? rows.find((row) => String(row?.id ?? row?.key) === key)
      : isRecord(rows)
        ? rows[key]
        : undefined
  const looks = new Map<string, Look>()
  for (const key of keys) {
    const row = rowOf(key)
    if (row == null) continue
    // A short row just lacks its last fields, and surplus values are cut since they have no name.
    // A bare value such as 7 is taken as the fit.
    const record = Array.isArray(row)
      ? Object.fromEntries(row.slice(0, fields.length).map((value, at) => [fields[at]!, value]))
      : isRecord(row)
        ? row
        : { fit: row }
    const look = parseLook(record)
    if (look.fit !== null) looks.set(key, look)
  }
  return looks
}

/** From edge to edge in thousandths, as models that see name places. */
const fromEdges = (value: unknown): unknown => {
  // Anything but four plain numbers goes on unchanged, so that boxOf can still read a box written
  // as a record.
  if (!Array.isArray(value) || value.length !== 4 || value.some((side) => typeof side !== 'number'))
    return value
  const [left, top, right, bottom] = value.map((side: number) => side / 1000) as NormalBox
  // Edges become left, top, width and height: 100, 200, 500, 900 give 0.1, 0.2, 0.4, 0.7.
  return [left, top, right - left, bottom - top]
}

/** Null when there is nothing to read. */
export function parseCloseLook(answer: unknown, key: string): Look | null {
  const read = readAnswer(answer)
  if (!isRecord(read)) return null
  if (read.fits !== undefined) return parseLooks(read, [key]).get(key) ?? null
  const { subject_box, keep_box, text_box, marks } = read
  // The converted boxes have to come after the spread, or the raw edges would overwrite them.
  // Marks that are missing stay undefined and so remain unset.
  return parseLook({
    ...read,
    subject_box: fromEdges(subject_box),
    keep_box: fromEdges(keep_box),
    text_box: fromEdges(text_box),
    marks: Array.isArray(marks) ? marks.map(fromEdges) : marks,
  })
}
