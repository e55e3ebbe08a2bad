import type { AnalysisStages, Vdm2Record } from '@/common/analysis'
import { extentOf, getOrMake } from '@/common/basics'
import { boxToFrameRect, type Centre, ocrSampleFrame } from './places'

export interface OnScreenTextGroup {
  key: string
  /** The form shown. */
  text: string
  /** Of the first reading, in pixels of the sampled frame. */
  bbox: readonly number[] | null
  centre: Centre | null
  first: number
  last: number
  frames: number
  /** Readings that were merged. */
  reads: number
  centres: Centre[]
  sources: ('ocr' | 'scene')[]
  /** How far it moves, in pixels of the sampled frame. */
  driftPx: number | null
  alternates: string[]
  /** The shown form comes from a shot's own picture. */
  respelled?: boolean
  singleFrame?: boolean
}

const NEAR = 0.1
const ALIKE = 0.2

/** Writing without its case and signs; what has no Latin letter keeps its own. */
const keyOf = (text: string) => {
  const lower = text.toLowerCase()
  return lower.replaceAll(/[^a-z0-9]/g, '') || lower.replaceAll(/[^\p{L}\p{N}]/gu, '')
}
const lettersOf = (text: string) => text.toLowerCase().replaceAll(/[^a-z]/g, '')

const isNear = (one: Centre | null, other: Centre | null) =>
  !one || !other || (Math.abs(one.cx - other.cx) <= NEAR && Math.abs(one.cy - other.cy) <= NEAR)

const centreOf = (rect: Centre | null): Centre | null => rect && { cx: rect.cx, cy: rect.cy }

/** What is written on the shots' own pictures. */
const sceneTextReads = (scene: AnalysisStages['scene'] | null | undefined) =>
  (scene?.per_shot ?? []).flatMap(({ shot, start_s = 0, end_s = 0, frame_w = 0, frame_h = 0, text = [] }) =>
    text.flatMap((item) => {
      const words = (item.text ?? '').replaceAll(/\s+/g, ' ').trim()
      const key = keyOf(words)
      const centre = centreOf(boxToFrameRect(item.bbox, { w: frame_w, h: frame_h }))
      return key.length < 3 ? [] : [{ text: words, key, shot, start: start_s, end: end_s, centre }]
    }),
  )

/** How differently two words are written: 0 for the same, 1 for nothing in common. */
function editDistance(one: string, other: string): number {
  if (one === other) return 0
  if (!one || !other) return 1
  let row = Array.from({ length: other.length + 1 }, (_, at) => at)
  for (const [line, letter] of [...one].entries()) {
    const next = [line + 1]
    for (const [at, against] of [...other].entries())
      next.push(Math.min(row[at + 1]! + 1, next[at]! + 1, row[at]! + Number(letter !== against)))
    row = next
  }
  return row.at(-1)! / Math.max(one.length, other.length)
}

function respell(group: OnScreenTextGroup, { text, key }: { text: string; key: string }): void {
  const note = (other: string) => {
    if (!group.alternates.includes(other)) group.alternates.push(other)
  }
  if (group.text === text) return
  const isSpaced = !group.text.includes(' ') && text.includes(' ')
  if (isSpaced && lettersOf(group.text) === lettersOf(text)) {
    note(group.text)
    Object.assign(group, { text, key, respelled: true })
  } else if (group.key !== key) note(text)
}

type Read = Pick<OnScreenTextGroup, 'key' | 'text' | 'centre' | 'first' | 'last' | 'frames' | 'sources'>
const readOnce = (read: Read): OnScreenTextGroup => ({
  ...read,
  bbox: null,
  reads: 1,
  centres: [],
  driftPx: null,
  alternates: [],
})

/** Adds what the shots' own pictures say: another reading of a known text, or a text that was missed. */
function addSceneText(groups: OnScreenTextGroup[], scene: AnalysisStages['scene']) {
  for (const read of sceneTextReads(scene)) {
    const { text, key, centre, start, end } = read
    const known = groups.find(
      (group) =>
        isNear(group.centre, centre) &&
        group.first <= end &&
        start <= group.last &&
        editDistance(group.key, key) <= ALIKE,
    )
    if (known) {
      known.reads++
      if (!known.sources.includes('scene')) known.sources = [...known.sources, 'scene']
      respell(known, read)
    } else {
      const seen = { key, text, centre, first: start, last: end, frames: 1 }
      groups.push({ ...readOnce({ ...seen, sources: ['scene'] }), singleFrame: true })
    }
  }
}

const writingOf = ({ stages }: Vdm2Record) =>
  (stages?.ocr?.events ?? []).flatMap((event) => (event.text ? [{ ...event, text: event.text }] : []))

/** What is written in the film, each text once with how long it stands and how far it moves. */
export function onScreenTextGroups(
  record: Vdm2Record,
  cap = 24,
): { groups: OnScreenTextGroup[]; dropped: number } {
  const frame = ocrSampleFrame(record)
  const groups: OnScreenTextGroup[] = []
  for (const { text, bbox, start_s = 0, end_s = 0, frames = 1 } of writingOf(record)) {
    const key = keyOf(text)
    if (!key) continue
    const centre = centreOf(boxToFrameRect(bbox, frame))
    let group = groups.find((one) => one.key === key && isNear(one.centre, centre))
    if (group) {
      group.first = Math.min(group.first, start_s)
      group.last = Math.max(group.last, end_s)
      group.frames += frames
      group.reads++
    } else {
      const seen = { key, text, centre, first: start_s, last: end_s, frames }
      group = { ...readOnce({ ...seen, sources: ['ocr'] }), bbox: bbox ?? null }
      groups.push(group)
    }
    if (centre) group.centres.push(centre)
  }
  for (const group of groups) {
    if (!frame || group.centres.length < 2) continue
    const [left, right] = extentOf(group.centres.map(({ cx }) => cx * frame.w))
    const [top, bottom] = extentOf(group.centres.map(({ cy }) => cy * frame.h))
    group.driftPx = Math.round(Math.hypot(right - left, bottom - top))
  }
  addSceneText(groups, record.stages?.scene)
  groups.sort((a, b) => a.first - b.first)
  return { groups: groups.slice(0, cap), dropped: Math.max(0, groups.length - cap) }
}

const known = new WeakMap<Vdm2Record, ReturnType<typeof onScreenTextGroups>>()

/** How a text is written where a shot's own picture was read better; asked for each of thousands of shots. */
export function shownForms(record: Vdm2Record): (text: string) => string {
  const { groups } = getOrMake(known, record, () => onScreenTextGroups(record))
  return (text) => groups.findLast((one) => one.respelled && one.alternates.includes(text))?.text ?? text
}

export function textsInRange(record: Vdm2Record, start: number, end: number, cap = 4): string[] {
  const shown = shownForms(record)
  const texts = new Map<string, string>()
  for (const { text, start_s = 0, end_s = 0 } of writingOf(record)) {
    if (texts.size >= cap) break
    if (start_s < end && end_s > start && !texts.has(keyOf(text))) texts.set(keyOf(text), shown(text))
  }
  return [...texts.values()]
}
