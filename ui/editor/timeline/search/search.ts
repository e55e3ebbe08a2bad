/*
 * Finds the clips of a timeline by text, by type or by both. For each clip it gathers the texts of
 * all that clipsWithin yields for it, then keeps the clip if one of them contains the query. Query
 * and texts go through the same searchable function, so they are compared in the same form. The
 * result is a flat list over all tracks that holds what a list of hits has to show.
 */
import { searchable } from '@/common/basics'
import {
  CLIP_KINDS,
  type ClipType,
  clipTypesWhere,
  type EditorState,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { textsOf } from '@/common/text'
import { clipsWithin } from '@/common/timeline'

export type TimelineSearchResult = ReturnType<typeof searchTimeline>[number]

export type SearchType = 'all' | ClipType

export const SEARCH_TYPES: readonly { value: SearchType; label: string }[] = [
  { value: 'all', label: 'Alle' },
  ...clipTypesWhere(() => true).map((value) => ({ value, label: CLIP_KINDS[value].name })),
]

/**
 * The first that is not empty wins, so a clip without title and name is still shown and found by
 * its id.
 */
const nameOf = (clip: TimelineClip) => clip.title || clip.name || clip.id

/**
 * Can yield undefined, for example for missing notes; the caller treats that as an empty text.
 */
function* searchedTexts(clip: TimelineClip): Generator<string | undefined> {
  yield nameOf(clip)
  // A long text is named by its first letters only.
  if (clip.type === 'text') for (const { text } of textsOf(clip)) yield text
  yield clip.notes
  for (const effect of clip.effectInstances ?? []) {
    yield effect.name
    yield effect.effectId
  }
  for (const effect of clip.effects ?? []) yield effect.name || effect.id
}

/** Clips whose name, file, notes or effects contain the query, by start time; a composition has those of all its clips. */
export function searchTimeline(
  tracks: readonly TimelineTrack[],
  query: string,
  type: SearchType,
  { media = [], compositions }: Partial<Pick<EditorState, 'media' | 'compositions'>> = {},
) {
  const wanted = searchable(query.trim())
  // An empty query finds nothing by itself, but together with a type it lists all clips of that
  // type.
  if (!wanted && type === 'all') return []
  const files = new Map(media.map(({ id, name }) => [id, name]))
  const textsIn = (clip: TimelineClip, track: TimelineTrack) =>
    clipsWithin([{ ...track, clips: [clip] }], compositions).flatMap((one) => [
      files.get(one.mediaId ?? ''),
      ...searchedTexts(one),
    ])
  // A hit is the clip on the track itself, even if the text was found further inside. The sort is
  // stable, so clips with the same start stay in track order.
  return tracks
    .flatMap((track) =>
      track.clips
        .filter(
          (clip) =>
            (type === 'all' || clip.type === type) &&
            (!wanted || textsIn(clip, track).some((text) => searchable(text ?? '').includes(wanted))),
        )
        .map((clip) => ({
          clipId: clip.id,
          trackId: track.id,
          trackName: track.name,
          clipName: nameOf(clip),
          clipType: clip.type,
          startTime: clip.start,
        })),
    )
    .sort((a, b) => a.startTime - b.startTime)
}
