import { getOrMake } from '@/common/basics'
import { mediaOf } from './clipFields'
import type { EditorState } from './editorState'
import type { MediaItem } from './media'
import type { TimelineTrack } from './track'

const lists = new WeakMap<readonly MediaItem[], readonly MediaItem[]>()

/** The media that people choose from: without those that only clips still play. */
export const listedMedia = (media: readonly MediaItem[]): readonly MediaItem[] =>
  getOrMake(lists, media, () => media.filter(({ removed }) => !removed))

type Counts = ReadonlyMap<string, number>

const counted = new WeakMap<readonly TimelineTrack[], Counts>()

function countIn(tracks: readonly TimelineTrack[]): Counts {
  const known = counted.get(tracks)
  if (known) return known
  const counts = new Map<string, number>()
  for (const { clips } of tracks)
    for (const clip of clips)
      for (const mediaId of mediaOf(clip)) counts.set(mediaId, (counts.get(mediaId) ?? 0) + 1)
  counted.set(tracks, counts)
  return counts
}

let last: { key: readonly (readonly TimelineTrack[])[]; sum: Counts } | null = null

/** The picture behind all clips is one more use of its medium. */
const grounds = new WeakMap<readonly MediaItem[], Map<string, readonly TimelineTrack[]>>()
function groundOf({ media, canvasSettings }: Pick<EditorState, 'media' | 'canvasSettings'>) {
  const address = canvasSettings?.backgroundImage
  if (!address) return NOTHING
  const known = grounds.get(media) ?? new Map<string, readonly TimelineTrack[]>()
  grounds.set(media, known)
  const mediaId = media.find(({ url }) => url === address)?.id
  const clips = [{ id: 'ground', start: 0, duration: 0, mediaId }] as TimelineTrack['clips']
  if (!known.has(address)) known.set(address, [{ id: 'ground', name: '', type: 'video', clips }])
  return known.get(address)!
}
const NOTHING: readonly TimelineTrack[] = []

/** How many clips use each medium, over all compositions; the same map while that stays so. */
export function mediaUsageCounts(state: EditorState): Counts {
  const { tracks, compositions, activeCompositionId } = state
  const key = [
    groundOf(state),
    tracks,
    ...compositions.filter(({ id }) => id !== activeCompositionId).map((comp) => comp.tracks),
  ]
  if (last && last.key.length === key.length && last.key.every((entry, index) => entry === key[index]))
    return last.sum
  const sum = new Map<string, number>()
  for (const list of key) for (const [id, count] of countIn(list)) sum.set(id, (sum.get(id) ?? 0) + count)
  const isSame = last?.sum.size === sum.size && [...sum].every(([id, count]) => last!.sum.get(id) === count)
  last = { key, sum: isSame ? last!.sum : sum }
  return last.sum
}

/** Whether clips, also cut out ones, or media that were cut from it, need a medium whose card is gone. */
export const isMediumNeeded = (state: EditorState, mediaId: string): boolean =>
  Boolean(mediaUsageCounts(state).get(mediaId)) ||
  state.clipboard?.some((clip) => mediaOf(clip).includes(mediaId)) ||
  state.media.some(({ excerptOf, parentMediaId }) => excerptOf === mediaId || parentMediaId === mediaId)

/** All media but those whose card is gone and that nothing needs any more: only undo brings them back. */
export const neededMedia = (state: EditorState): MediaItem[] =>
  state.media.filter(({ id, removed }) => !removed || isMediumNeeded(state, id))
