import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

type SavedRecord = Readonly<Record<string, unknown>>

const mapList = (list: unknown, change: (entry: SavedRecord) => unknown) =>
  Array.isArray(list) ? list.map((entry) => (isRecord(entry) ? change(entry) : entry)) : list

/** All clips of a saved timeline. */
const clipsOf = ({ tracks }: SavedRecord): TimelineClip[] =>
  [tracks].flat().flatMap((track) => (isRecord(track) ? [track.clips].flat().filter(isRecord) : [])) as never

/** A change of timelines as one of saved projects: of the film, and of all compositions. */
export const inEachTimeline =
  (change: <Owner extends SavedRecord>(owner: Owner) => Owner) =>
  (file: SavedRecord): SavedRecord => {
    const { editorExtensions } = file
    if (!isRecord(editorExtensions) || !editorExtensions.compositions) return change(file)
    const compositions = mapList(editorExtensions.compositions, change)
    return { ...change(file), editorExtensions: { ...editorExtensions, compositions } }
  }

/** A change of clips as one of saved projects. */
export const inEachClip = (change: (clip: TimelineClip, beside: readonly TimelineClip[]) => TimelineClip) =>
  inEachTimeline((owner) => {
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
  })
