import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

type SavedRecord = Readonly<Record<string, unknown>>

/** The record itself where its field stays the same. */
export const withField = <Owner extends SavedRecord>(owner: Owner, name: string, value: unknown): Owner =>
  owner[name] === value ? owner : { ...owner, [name]: value }

/** The list itself where no entry changes. */
export function mapList(list: unknown, change: (entry: SavedRecord) => unknown): unknown {
  if (!Array.isArray(list)) return list
  const next = list.map((entry) => (isRecord(entry) ? change(entry) : entry))
  return next.some((entry, i) => entry !== list[i]) ? next : list
}

const clipsOf = ({ tracks }: SavedRecord): TimelineClip[] =>
  [tracks].flat().flatMap((track) => (isRecord(track) ? [track.clips].flat().filter(isRecord) : [])) as never

/** A change of timelines as one of saved projects: of the film, and of all compositions. */
export const inEachTimeline =
  (change: <Owner extends SavedRecord>(owner: Owner) => Owner) =>
  (file: SavedRecord): SavedRecord => {
    const { editorExtensions } = file
    const next = change(file)
    if (!isRecord(editorExtensions)) return next
    const compositions = mapList(editorExtensions.compositions, change)
    return withField(next, 'editorExtensions', withField(editorExtensions, 'compositions', compositions))
  }

/** A change of clips as one of saved projects, also of those that play a film which was made of them. */
export const inEachClip = (change: (clip: TimelineClip, beside: readonly TimelineClip[]) => TimelineClip) =>
  inEachTimeline((owner) => {
    const beside = clipsOf(owner)
    const inClip = (clip: SavedRecord): SavedRecord => {
      const next = change(clip as never, beside) as never as SavedRecord
      return isRecord(next.renderedFrom) ? withField(next, 'renderedFrom', inClip(next.renderedFrom)) : next
    }
    const inTrack = (track: SavedRecord) => withField(track, 'clips', mapList(track.clips, inClip))
    return withField(owner, 'tracks', mapList(owner.tracks, inTrack))
  })
