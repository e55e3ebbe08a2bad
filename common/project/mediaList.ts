import { keptFor } from '@/common/basics'
import { mediaOf } from './clipFields'
import type { EditorState } from './editorState'
import type { MediaItem } from './media'
import type { TimelineTrack } from './track'

/** The media that people choose from: without those that only clips still play. */
export const listedMedia = keptFor((media: readonly MediaItem[]): readonly MediaItem[] =>
  media.filter(({ removed }) => !removed),
)

type Counts = ReadonlyMap<string, number>

const countIn = keptFor((tracks: readonly TimelineTrack[]): Counts => {
  const counts = new Map<string, number>()
  for (const mediaId of tracks.flatMap(({ clips }) => clips.flatMap(mediaOf)))
    counts.set(mediaId, (counts.get(mediaId) ?? 0) + 1)
  return counts
})

let last: { key: readonly unknown[]; sum: Counts } | null = null

/** How many clips use each medium, over all compositions, and the ground behind them; the same map while that stays so. */
export function mediaUsageCounts(state: EditorState): Counts {
  const { tracks, compositions, activeCompositionId, media, canvasSettings } = state
  const picture = canvasSettings?.backgroundImage
  const ground = picture ? media.find(({ url }) => url === picture)?.id : undefined
  const others = compositions.filter(({ id }) => id !== activeCompositionId)
  const lists = [tracks, ...others.map((comp) => comp.tracks)]
  const key = [ground, ...lists]
  if (last && last.key.length === key.length && last.key.every((entry, index) => entry === key[index]))
    return last.sum
  const sum = new Map<string, number>(ground ? [[ground, 1]] : [])
  for (const list of lists) for (const [id, count] of countIn(list)) sum.set(id, (sum.get(id) ?? 0) + count)
  const isSame = last?.sum.size === sum.size && [...sum].every(([id, count]) => last!.sum.get(id) === count)
  last = { key, sum: isSame ? last!.sum : sum }
  return last.sum
}

/** Whether clips, also cut out ones, or media that are a piece or a part of it, need a medium whose card is gone. */
export const isMediumNeeded = (state: EditorState, mediaId: string): boolean =>
  Boolean(mediaUsageCounts(state).get(mediaId)) ||
  state.clipboard?.some((clip) => mediaOf(clip).includes(mediaId)) ||
  state.media.some(({ excerptOf, parentMediaId, partOf }) =>
    [excerptOf, parentMediaId, partOf?.mediaId].includes(mediaId),
  )

/** All media but those whose card is gone and that nothing needs any more: only undo brings them back. */
export const neededMedia = (state: EditorState): MediaItem[] =>
  state.media.filter(({ id, removed }) => !removed || isMediumNeeded(state, id))
