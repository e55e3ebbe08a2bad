import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

type SavedRecord = Readonly<Record<string, unknown>>

const mapList = (list: unknown, change: (entry: SavedRecord) => unknown) =>
  Array.isArray(list) ? list.map((entry) => (isRecord(entry) ? change(entry) : entry)) : list

/** All clips of a saved timeline. */
const clipsOf = ({ tracks }: SavedRecord): TimelineClip[] =>
  [tracks].flat().flatMap((track) => (isRecord(track) ? [track.clips].flat().filter(isRecord) : [])) as never

/** A change of clips as one of saved timelines: of those in the film, and in all compositions. */
export function inEachClip(
  change: (clip: TimelineClip, beside: readonly TimelineClip[]) => TimelineClip,
): (file: SavedRecord) => SavedRecord {
  const inTracks = <Owner extends SavedRecord>(owner: Owner): Owner => {
    const beside = clipsOf(owner)
    return {
      ...owner,
      ...('tracks' in owner && {
        tracks: mapList(owner.tracks, (track) => ({
          ...track,
          ...('clips' in track && {
            clips: mapList(track.clips, (clip) => change(clip as unknown as TimelineClip, beside)),
          }),
        })),
      }),
    }
  }
  return (file) => {
    const { editorExtensions } = file
    if (!isRecord(editorExtensions) || !editorExtensions.compositions) return inTracks(file)
    const compositions = mapList(editorExtensions.compositions, inTracks)
    return { ...inTracks(file), editorExtensions: { ...editorExtensions, compositions } }
  }
}
