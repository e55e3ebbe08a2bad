import type { Box, Vdm2Record } from '@/common/analysis'
import { isRecord } from '@/common/basics'
import { ocrSampleFrame, type Windows } from '@/making/analysis'
import { joined, meets, shared } from './windows'

type Fields = Record<string, unknown>

const STARTS = ['start_s', 'time_s', 'start', 't', 'first_read_s', 'first_s']
const ENDS = ['end_s', 'end', 'last_read_s', 'last_s']

const firstNumber = (entry: unknown, names: readonly string[]) =>
  isRecord(entry) ? (names.map((name) => entry[name]).find(Number.isFinite) as number | undefined) : undefined
const startOf = (entry: unknown) => firstNumber(entry, STARTS)
const endOf = (entry: unknown) => firstNumber(entry, ENDS)

const lasting = (entry: Fields, start: number, end: number): Fields => {
  const nameIn = (names: readonly string[]) => names.find((name) => Number.isFinite(entry[name]))!
  return { ...entry, [nameIn(STARTS)]: start, [nameIn(ENDS)]: end }
}

const isNumbers = (list: readonly unknown[]): list is number[] =>
  list.length > 0 && list.every((entry) => typeof entry === 'number')
const isTimed = (list: readonly unknown[]) =>
  list.length > 0 && list.every((entry) => startOf(entry) !== undefined)

const EDGE_S = 0.02

/**
 * Shots follow one another: within the windows the new cuts count, elsewhere the old ones. Where an analysis began or
 * stopped is no cut, so a shot that goes on beyond a window stays whole.
 */
function mergedShots(before: Fields[], after: Fields[], windows: Windows): Fields[] {
  const spans = (shots: Fields[]) =>
    shots.map((shot): Windows[number] => [startOf(shot)!, endOf(shot) ?? startOf(shot)!])
  const known = joined(spans(before))
  const isKnown = (at: number) => known.some(([from, to]) => at > from - EDGE_S && at < to - EDGE_S)
  const isCutIn = (shot: Fields, [from, to]: Windows[number]) =>
    startOf(shot)! > from + EDGE_S && startOf(shot)! < to - EDGE_S
  const found = windows.flatMap((window) =>
    after.flatMap((shot) => {
      if (isCutIn(shot, window)) return [shot]
      const [[start_s] = []] = shared(spans([shot]), [window])
      // Nobody had looked there before.
      return start_s === undefined || isKnown(start_s) ? [] : [{ ...shot, start_s }]
    }),
  )
  const kept = before.filter((shot) => !windows.some((window) => isCutIn(shot, window)))
  const all = [...kept, ...found].sort((one, other) => startOf(one)! - startOf(other)!)
  const seen = joined([...known, ...shared(spans(after), windows)])
  return all.map((shot, index) => {
    const [start, end = 0] = [startOf(shot)!, endOf(shot)]
    const [, last = end] = seen.find(([from, to]) => start > from - EDGE_S && start < to) ?? []
    const end_s = Math.min(last, startOf(all[index + 1]) ?? last)
    const frames = Math.round((Number(shot.frames) * (end_s - start)) / (end - start))
    return { ...shot, index: index + 1, end_s, ...(Number.isFinite(frames) && { frames }) }
  })
}

/** What is left of an entry outside of the windows; what is told of a shot is told anew. */
function outside(entry: Fields, windows: Windows): Fields[] {
  const [start, end] = [startOf(entry)!, endOf(entry)]
  if (!meets(start, end, windows)) return [entry]
  if (end === undefined || 'shot' in entry) return []
  let pieces: Windows = [[start, end]]
  for (const [from, to] of windows)
    pieces = pieces
      .flatMap(
        ([a, b]): Windows => [
          [a, Math.min(b, from)],
          [Math.max(a, to), b],
        ],
      )
      .filter(([a, b]) => b - a > EDGE_S)
  return pieces.map(([a, b]) => lasting(entry, a, b))
}

/** Pictures are looked at about once a second. */
const REACH_S = 1
const isSame = (one: Fields, other: Fields) =>
  ['text', 'word', 'label'].every((name) => one[name] === other[name])

/** Makes what goes on before or behind a finding one with it; null where nothing does. */
function continued(known: Fields[], found: Fields): Fields[] | null {
  const [start = 0, end] = [startOf(found), endOf(found)]
  if (end === undefined || 'shot' in found) return null
  const alike = known.filter((entry) => endOf(entry) !== undefined && isSame(entry, found))
  const before = alike.find((entry) => startOf(entry)! < start && endOf(entry)! >= start - REACH_S)
  const behind = alike.find((entry) => startOf(entry)! >= start && startOf(entry)! <= end + REACH_S)
  const pieces = [before, behind].filter((entry) => entry !== undefined)
  if (pieces.length === 0) return null
  const from = Math.min(start, ...pieces.map((entry) => startOf(entry)!))
  const to = Math.max(end, ...pieces.map((entry) => endOf(entry)!))
  return [...known.filter((entry) => !pieces.includes(entry)), lasting(pieces[0]!, from, to)]
}

/** What was known outside of the windows, then what is new in them: an analysis also hands back what it knew before. */
function mergedList(before: unknown[], after: unknown[], windows: Windows): unknown[] {
  if (isNumbers(before)) {
    const kept = before.filter((at) => !meets(at, undefined, windows))
    const found = (after as number[]).filter((at) => meets(at, undefined, windows))
    return [...kept, ...found].sort((a, b) => a - b)
  }
  if (before.length === 0) return after
  if (before.every((entry) => typeof entry === 'string')) return [...new Set([...before, ...after])]
  if (!isTimed(before)) return before
  let known = (before as Fields[]).flatMap((entry) => outside(entry, windows))
  const found: Fields[] = []
  for (const entry of after as Fields[]) {
    if (!meets(startOf(entry) ?? 0, endOf(entry), windows)) continue
    const whole = continued(known, entry)
    if (whole) known = whole
    else found.push(entry)
  }
  return [...known, ...found].sort((a, b) => (startOf(a) ?? 0) - (startOf(b) ?? 0))
}

/** Groups of both keep apart: those of the part are counted on. */
function renumbered(base: Fields, part: Fields): Fields {
  const [groups, more, tracks] = [base.groups, part.groups, part.tracks]
  if (![groups, more, tracks, base.tracks].every(Array.isArray)) return part
  const ids = (groups as Fields[]).map(({ id }) => (typeof id === 'number' ? id + 1 : 0))
  const shift = Math.max((groups as Fields[]).length, ...ids)
  const shifted = (value: unknown) => (typeof value === 'number' ? value + shift : value)
  return {
    ...part,
    groups: (more as Fields[]).map((group) => ({ ...group, id: shifted(group.id) })),
    tracks: (tracks as Fields[]).map((track) => ({ ...track, style_group: shifted(track.style_group) })),
  }
}

function merged(base: unknown, given: unknown, windows: Windows): unknown {
  if (!isRecord(base)) return given
  if (!isRecord(given)) return given ?? base
  const part = renumbered(base, given)
  const result: Fields = { ...base, ...part }
  for (const [name, before] of Object.entries(base)) {
    const after = part[name]
    if (isRecord(before) && isRecord(after)) result[name] = merged(before, after, windows)
    else if (Array.isArray(before) && Array.isArray(after))
      result[name] =
        name === 'groups' && part !== given
          ? [...before, ...after]
          : name === 'shots' && isTimed(before) && isTimed(after)
            ? mergedShots(before, after as Fields[], windows)
            : mergedList(before, after, windows)
    // What is told of the whole film, such as its tempo, no stretch of it knows better.
    else result[name] = before ?? after
  }
  return result
}

/** Findings name their shots by numbers, which count from where an analysis began. */
function inItsShots(entry: unknown, shots: readonly Fields[]): unknown {
  const start = startOf(entry)
  if (!isRecord(entry) || start === undefined) return entry
  const end = endOf(entry) ?? start
  if ('shot' in entry) {
    const at = firstNumber(entry, ['time_s']) ?? (start + end) / 2
    const own = shots.find((shot) => startOf(shot)! <= at && at < (endOf(shot) ?? 0))
    return own ? { ...entry, shot: own.index } : entry
  }
  if (!('shots' in entry)) return entry
  const own = shots.filter((shot) => startOf(shot)! < end && (endOf(shot) ?? 0) > start)
  return own.length > 0 ? { ...entry, shots: own.map(({ index }) => index) } : entry
}

const numbered = (stage: object, shots: readonly Fields[]) =>
  Object.fromEntries(
    Object.entries(stage).map(([name, found]) => [
      name,
      Array.isArray(found) ? found.map((entry) => inItsShots(entry, shots)) : found,
    ]),
  )

/** Writing is told in pixels of the file that it was read in; a sharper one has more of them. */
function inPixelsOf(base: Vdm2Record, part: Vdm2Record): Vdm2Record['stages'] {
  const [own, given] = [ocrSampleFrame(base), ocrSampleFrame(part)]
  const { ocr } = part.stages ?? {}
  if (!own || !given || own.w === given.w || !ocr?.events) return part.stages
  const placed = (bbox: Box) => bbox.map((side) => (side * own.w) / given.w) as Box
  const events = ocr.events.map((event) => ({ ...event, ...(event.bbox && { bbox: placed(event.bbox) }) }))
  return { ...part.stages, ocr: { ...ocr, events } }
}

type Coverage = NonNullable<NonNullable<Vdm2Record['run']>['stageCoverage']>

/** How closely a part looked at the windows, in the times of the whole video: later analyses leave that as it is. */
function looksAt({ run, options }: Vdm2Record, stage: string, windows: Windows) {
  const begin = options?.timeOffset_s ?? 0
  return (run?.stageCoverage?.[stage]?.looks ?? []).flatMap((look) => {
    const seen = (look.ranges ?? []).map(([from, to]): Windows[number] => [from + begin, to + begin])
    const ranges = shared(seen, windows)
    return ranges.length > 0 ? [{ ...look, ranges }] : []
  })
}

/** Lays what was seen at some windows into what is known of the whole video. */
export function mergeWindowRecord(
  base: Vdm2Record | null | undefined,
  part: Vdm2Record | null | undefined,
  windows: Windows,
): Vdm2Record | null {
  if (!base || !part) return base ?? part ?? null
  const stages: Fields = { ...base.stages }
  const coverage: Coverage = { ...base.run?.stageCoverage }
  for (const [stage, found] of Object.entries(inPixelsOf(base, part) ?? {})) {
    // Sentences that go on beyond a window were heard whole before.
    const isHeard = stage === 'asr' && stages.asr && coverage.asr?.ranges === null
    if (stage === 'probe' || isHeard) continue
    stages[stage] = stage in stages ? merged(stages[stage], found, windows) : found
    const { ranges = [], looks = [] } = coverage[stage] ?? {}
    const every = [...looks, ...looksAt(part, stage, windows)]
    coverage[stage] = {
      // Null: the whole video has been looked at.
      ranges: ranges && joined([...ranges, ...windows]),
      ...(every.length > 0 && { looks: every }),
    }
  }
  const shots = (stages.shots as { shots?: Fields[] } | undefined)?.shots ?? []
  for (const [stage, found] of Object.entries(stages))
    if (isRecord(found)) stages[stage] = numbered(found, shots)
  const analysis = merged(base.analysis, part.analysis, windows) as Vdm2Record['analysis']
  const { duration_s } = base.analysis ?? {}
  const sharp = base.run?.sharpWindows ?? []
  return {
    ...base,
    stages: stages as Vdm2Record['stages'],
    ...(analysis && { analysis: duration_s === undefined ? analysis : { ...analysis, duration_s } }),
    run: { ...base.run, stageCoverage: coverage, sharpWindows: [...sharp, ...windows] },
  }
}
