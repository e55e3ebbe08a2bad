import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

type SavedRecord = Readonly<Record<string, unknown>>

const mapList = (list: unknown, change: (entry: SavedRecord) => unknown) =>
  Array.isArray(list) ? list.map((entry) => (isRecord(entry) ? change(entry) : entry)) : list

/** A change of clips as one of saved timelines: of those in the film, and in all compositions. */
export function inEachClip(change: (clip: TimelineClip) => TimelineClip): (file: SavedRecord) => SavedRecord {
  const inTracks = <Owner extends SavedRecord>(owner: Owner): Owner => ({
    ...owner,
    ...('tracks' in owner && {
      tracks: mapList(owner.tracks, (track) => ({
        ...track,
        ...('clips' in track && {
          clips: mapList(track.clips, (clip) => change(clip as unknown as TimelineClip)),
        }),
      })),
    }),
  })
  return (file) => {
    const { editorExtensions } = file
    if (!isRecord(editorExtensions) || !editorExtensions.compositions) return inTracks(file)
    const compositions = mapList(editorExtensions.compositions, inTracks)
    return { ...inTracks(file), editorExtensions: { ...editorExtensions, compositions } }
  }
}
