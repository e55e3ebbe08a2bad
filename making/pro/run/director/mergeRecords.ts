import type { AnalysisStages, Box, Vdm2Record } from '@/common/analysis'
import { isRecord, mapValues } from '@/common/basics'
import { ocrSampleFrame, type Windows } from '@/making/analysis'
import { type Fields, spanOf } from './findings'
import { type Look, mergedList } from './mergeLists'
import { EDGE_S, mergedShots, numbered, renewed } from './mergeShots'
import { mergedSpeech } from './mergeSpeech'
import { joined, shared } from './windows'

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

function merged(base: unknown, given: unknown, look: Look): unknown {
  if (!isRecord(base)) return given
  if (!isRecord(given)) return given ?? base
  const part = renumbered(base, given)
  const result: Fields = { ...base, ...part }
  for (const [name, before] of Object.entries(base)) {
    const after = part[name]
    if (isRecord(before) && isRecord(after)) result[name] = merged(before, after, look)
    else if (Array.isArray(before) && Array.isArray(after))
      result[name] =
        name === 'groups' && part !== given ? [...before, ...after] : mergedList(before, after, look)
    // What is told of the whole film, such as its tempo, no stretch of it knows better.
    else result[name] = before ?? after
  }
  return result
}

/** A sharper file has more pixels, and a stretch of a film lasts for less of it than of itself. */
function inTermsOf(base: Vdm2Record, part: Vdm2Record): Vdm2Record['stages'] {
  const [own, given] = [ocrSampleFrame(base), ocrSampleFrame(part)]
  const pixels = own && given ? own.w / given.w : 1
  const time = (part.media?.duration_s || 1) / (base.media?.duration_s || part.media?.duration_s || 1)
  const { ocr, track } = part.stages ?? {}
  const events = ocr?.events?.map((event) => ({
    ...event,
    ...(event.bbox && { bbox: event.bbox.map((side) => side * pixels) as Box }),
  }))
  const tracks = track?.tracks?.map((one) => ({
    ...one,
    ...(one.screen_time_fraction && { screen_time_fraction: one.screen_time_fraction * time }),
  }))
  return {
    ...part.stages,
    ...(events && { ocr: { ...ocr, events } }),
    ...(tracks && { track: { ...track, tracks } }),
  }
}

/** The texts of a film, without those that are read in another way by now. */
function readNow(before: Vdm2Record['stages'], stages: AnalysisStages): AnalysisStages {
  const { ocr } = stages
  if (!ocr?.unique_text) return stages
  const now = new Set(ocr.events?.map(({ text }) => text))
  const misread = new Set(before?.ocr?.events?.flatMap(({ text }) => (now.has(text) ? [] : text)))
  const unique_text = ocr.unique_text.filter((one) => !misread.has(typeof one === 'string' ? one : one.text))
  return { ...stages, ocr: { ...ocr, unique_text } }
}

const shotsOf = ({ stages }: Vdm2Record) => (stages?.shots?.shots ?? []) as Fields[]

/** Without what is told of shots that the windows don't show. */
function seenIn(stage: object, own: readonly Fields[], windows: Windows): object {
  const isSeen = (entry: unknown) => {
    if (!isRecord(entry) || !('shot' in entry)) return true
    const shot = own.find(({ index }) => index === entry.shot)
    return !shot || shared([spanOf(shot)], windows).some(([from, to]) => to - from > EDGE_S)
  }
  return mapValues(stage as Fields, (found) => (Array.isArray(found) ? found.filter(isSeen) : found))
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
  const [own, given] = [shotsOf(base), shotsOf(part)]
  const shots = own.length > 0 && given.length > 0 ? mergedShots(own, given, windows) : [...own, ...given]
  const stages: Fields = {}
  for (const [stage, found] of Object.entries(base.stages ?? {}))
    stages[stage] = isRecord(found) ? renewed(found, own, shots) : found
  const coverage: Coverage = { ...base.run?.stageCoverage }
  for (const [stage, found] of Object.entries(inTermsOf(base, part) ?? {})) {
    // Sentences that go on beyond a window were heard whole before.
    const isHeard = stage === 'asr' && stages.asr && coverage.asr?.ranges === null
    if (stage === 'probe' || isHeard) continue
    const seen = isRecord(found) ? numbered(seenIn(found, given, windows), given, shots) : found
    const pauses = (record: Vdm2Record) => looksAt(record, stage, windows).map(({ every_s = 0 }) => every_s)
    const look = {
      windows: joined(windows),
      shots,
      pause: Math.max(0, ...pauses(part)),
      pauseBefore: Math.min(...pauses(base)),
    }
    const all = stage in stages ? merged(stages[stage], seen, look) : seen
    stages[stage] = stage === 'asr' ? { ...(all as Fields), ...mergedSpeech(stages.asr, seen, windows) } : all
    const { ranges = [], looks = [] } = coverage[stage] ?? {}
    const every = [...looks, ...looksAt(part, stage, windows)]
    coverage[stage] = {
      // Null: the whole video has been looked at.
      ranges: ranges && joined([...ranges, ...windows]),
      ...(every.length > 0 && { looks: every }),
    }
  }
  if (isRecord(stages.shots) && shots.length > 0) stages.shots = { ...stages.shots, shots }
  const about = { windows, shots, pause: 0, pauseBefore: 0 }
  const analysis = merged(base.analysis, part.analysis, about) as Vdm2Record['analysis']
  const { duration_s } = base.analysis ?? {}
  const sharp = base.run?.sharpWindows ?? []
  return {
    ...base,
    stages: readNow(base.stages, stages as AnalysisStages),
    ...(analysis && { analysis: duration_s === undefined ? analysis : { ...analysis, duration_s } }),
    run: { ...base.run, stageCoverage: coverage, sharpWindows: [...sharp, ...windows] },
  }
}
