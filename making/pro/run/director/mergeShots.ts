/*
 * Joins the shots of an earlier look at a video with those of a later look at some windows, then
 * moves findings onto the joined list. mergedShots renumbers from 1, so numbered and renewed need
 * both the list that the old numbers point into and the new one. inItsShots finds the new shot by
 * time, not by number.
 */
import { isRecord, mapValues } from '@/common/basics'
import type { Windows } from '@/making/analysis'
import { endOf, type Fields, momentOf, spanOf, startOf } from './findings'
import { joined, shared } from './windows'

/** Shorter than a picture. */
export const EDGE_S = 0.02

/**
 * New cuts count within the windows, old ones elsewhere. A window's edge is no cut, so a shot that goes on beyond it
 * stays whole.
 */
export function mergedShots(before: readonly Fields[], after: readonly Fields[], windows: Windows): Fields[] {
  const known = joined(before.map(spanOf))
  const isKnown = (at: number) => known.some(([from, to]) => at > from - EDGE_S && at < to - EDGE_S)
  const isCutIn = (shot: Fields, [from, to]: Windows[number]) =>
    startOf(shot)! > from + EDGE_S && startOf(shot)! < to - EDGE_S
  const found = windows.flatMap((window) =>
    after.flatMap((shot) => {
      if (isCutIn(shot, window)) return [shot]
      // A shot that runs into the window from before would begin at the window's edge. With an old
      // shot from 40 to 70 and a window from 50, 50 lies in known time, so the piece is dropped
      // and the old shot stays.
      const [[start_s] = []] = shared([spanOf(shot)], [window])
      // Nobody had looked there before.
      return start_s === undefined || isKnown(start_s) ? [] : [{ ...shot, start_s }]
    }),
  )
  const kept = before.filter((shot) => !windows.some((window) => isCutIn(shot, window)))
  const all = [...kept, ...found].sort((one, other) => startOf(one)! - startOf(other)!)
  const seen = joined([...known, ...shared(after.map(spanOf), windows)])
  return all.map((shot, index) => {
    const [start, end = 0] = [startOf(shot)!, endOf(shot)]
    const [, last = end] = seen.find(([from, to]) => start > from - EDGE_S && start < to) ?? []
    // A shot ends where the next one starts, but not beyond the stretch that was looked at. A cut
    // found at 52 ends the shot from 40 to 70 at 52, and the new one runs on to 70.
    const end_s = Math.min(last, startOf(all[index + 1]) ?? last)
    // Frames shrink with the length: 900 in 30 s become 360 in 12 s. Without a count this is NaN,
    // and the field is not set.
    const frames = Math.round((Number(shot.frames) * (end_s - start)) / (end - start))
    return { ...shot, index: index + 1, end_s, ...(Number.isFinite(frames) && { frames }) }
  })
}

const inShot = (entry: Fields, { index, start_s, end_s }: Fields): Fields => ({
  ...entry,
  shot: index,
  ...('start_s' in entry && 'end_s' in entry && { start_s, end_s }),
})

function inItsShots(entry: unknown, own: readonly Fields[], shots: readonly Fields[]): unknown {
  if (!isRecord(entry)) return entry
  if ('shot' in entry) {
    // An entry without a time of its own is placed by the old shot that it names, so `own` must be
    // the list that its number counts in.
    const timed = startOf(entry) === undefined ? own.find(({ index }) => index === entry.shot) : entry
    const at = timed && momentOf(timed)
    const shot = at !== undefined && shots.find((one) => startOf(one)! <= at && at < (endOf(one) ?? 0))
    return shot ? inShot(entry, shot) : entry
  }
  if (!('shots' in entry) || startOf(entry) === undefined) return entry
  const [start, end] = spanOf(entry)
  const seen = shots.filter((shot) => startOf(shot)! < end && (endOf(shot) ?? 0) > start)
  return seen.length > 0 ? { ...entry, shots: seen.map(({ index }) => index) } : entry
}

/** Findings name their shots by numbers, which count from where an analysis began: `own` are those of theirs. */
export const numbered = (stage: object, own: readonly Fields[], shots: readonly Fields[]) =>
  mapValues(stage as Fields, (found) =>
    Array.isArray(found) ? found.map((entry) => inItsShots(entry, own, shots)) : found,
  )

/**
 * What was known before other cuts were found, told once for each shot; a picture shows only the part that it is from.
 */
export function renewed(stage: object, own: readonly Fields[], shots: readonly Fields[]) {
  const ofWhole = (found: readonly unknown[], shot: Fields) => {
    const at = momentOf(shot)!
    const before = own.find((one) => startOf(one)! <= at && at < (endOf(one) ?? 0))
    return found.find((entry) => isRecord(entry) && !('time_s' in entry) && entry.shot === before?.index)
  }
  const told = (found: readonly unknown[], entries: readonly unknown[]) =>
    shots.flatMap((shot) => {
      const known = entries.find((entry) => isRecord(entry) && entry.shot === shot.index)
      // An entry that has already landed in this shot goes first. Otherwise that of the old shot
      // is copied, so both parts of a divided shot are told of.
      const whole = known ?? ofWhole(found, shot)
      return isRecord(whole) ? [inShot(whole, shot)] : []
    })
  const isOfShots = (found: unknown): found is Fields[] =>
    Array.isArray(found) && found.length > 0 && found.every((entry) => isRecord(entry) && 'shot' in entry)
  const now = numbered(stage, own, shots)
  return mapValues(stage as Fields, (found, name) =>
    isOfShots(found) && own.length > 0 ? told(found, now[name] as Fields[]) : now[name],
  )
}
