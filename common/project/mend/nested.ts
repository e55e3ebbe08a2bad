import type { Composition } from '../composition'
import type { TimelineFile } from '../timelineFile'
import type { TimelineTrack } from '../track'
import type { Report } from './shape'

/** Fifty times as many as a long film has, all that lie in others counted each time. */
const MOST_CLIPS = 100_000

/** Whether compositions that show each other ten times each are more than anybody can wait for. */
function isFlood(tracks: readonly TimelineTrack[], compositions: ReadonlyMap<string, Composition>) {
  let left = MOST_CLIPS
  const isBearable = (inner: readonly TimelineTrack[], around: readonly Composition[]): boolean =>
    inner.every(({ clips }) =>
      clips.every(({ type, compositionId }) => {
        const shown = type === 'precomp' ? compositions.get(compositionId ?? '') : undefined
        if (left-- <= 0) return false
        return !shown || around.includes(shown) || isBearable(shown.tracks, [...around, shown])
      }),
    )
  return !isBearable(tracks, [])
}

/** A timeline whose compositions show no others where that would never end. */
export function withoutFlood(file: TimelineFile, report: Report): TimelineFile {
  const compositions = (file.editorExtensions?.compositions ?? []) as Composition[]
  const byId = new Map(compositions.map((one) => [one.id, one]))
  if (![file, ...compositions].some(({ tracks }) => isFlood(tracks, byId))) return file
  const alone = (track: TimelineTrack) => {
    const clips = track.clips.filter(({ type }) => type !== 'precomp')
    report.losses.Clip = (report.losses.Clip ?? 0) + track.clips.length - clips.length
    return { ...track, clips }
  }
  report.isWhole = false
  const apart = compositions.map((one) => ({ ...one, tracks: one.tracks.map(alone) }))
  return { ...file, editorExtensions: { ...file.editorExtensions, compositions: apart } }
}
