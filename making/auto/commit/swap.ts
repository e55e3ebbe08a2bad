import { generateId, joinedSpans } from '@/common/basics'
import { buildCaptionClips, captionLike, languageOfTrack } from '@/common/captions'
import { actionWith, type EditorAction, heldClips, newSourceOf } from '@/common/editing'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  type MediaItem,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
  takeOf,
} from '@/common/project'
import { textOf } from '@/common/text'
import { clipWindow } from '@/common/timeline'
import type { AutoVideoManifest, ShotAsset, StoredFile } from '../records'

/** A new file may be a little shorter than the old one: then a piece begins earlier in it. */
function windowIn(clip: TimelineClip, seconds: number) {
  const { start, end } = clipWindow(clip) ?? { start: 0, end: 0 }
  if (end <= seconds) return {}
  const newInPoint = Math.max(0, start - (end - seconds))
  return { newInPoint, newOutPoint: Math.min(seconds, newInPoint + end - start) }
}

type Film = Pick<EditorState, 'tracks' | 'media' | 'compositions' | 'activeCompositionId'>

/** Edits of the film and of each composition. */
function editPlaces(
  { tracks, compositions, activeCompositionId }: Omit<Film, 'media'>,
  editsIn: (place: readonly TimelineTrack[]) => EditorAction[],
): EditorAction[] {
  const others = compositions.filter(({ id }) => id !== activeCompositionId)
  return [
    ...editsIn(tracks),
    ...others.flatMap(({ id: compositionId, ...inner }) =>
      editsIn(inner.tracks).map((action): EditorAction => {
        return { type: 'IN_COMPOSITION', payload: { compositionId, action } }
      }),
    ),
  ]
}

const clipsFrom = (place: readonly TimelineTrack[], mediaId: string) =>
  place.flatMap(({ clips }) => clips.filter((clip) => takeOf(clip) === mediaId))

/** Edits of all clips that show or play a medium, or another file of it, in nested compositions too. */
export const editClipsOf = (
  film: Omit<Film, 'media'>,
  mediaId: string,
  edit: (clip: TimelineClip) => EditorAction[],
): EditorAction[] => editPlaces(film, (place) => clipsFrom(place, mediaId).flatMap(edit))

/** The subtitles over the clips of a medium have other words, broken like those of the whole film; their look stays. */
export const rewordCaptions = (
  film: Omit<Film, 'media'>,
  mediaId: string,
  text: string,
  { brief, storyboard }: Pick<AutoVideoManifest, 'brief' | 'storyboard'>,
): EditorAction[] =>
  editPlaces(film, (place) => {
    const held = heldClips(place)
    const shown = clipsFrom(place, mediaId).map((clip) => [clip.start, clipEnd(clip)] as const)
    // A clip that is shown twice says it twice.
    return joinedSpans(shown, SAME_TIME_S).flatMap(([from, to]) => {
      const isOver = ({ id, start, duration, isCaption }: TimelineClip) =>
        isCaption && !held.has(id) && from <= start + duration / 2 && start + duration / 2 < to
      const written = place.filter(({ clips }) => clips.some(isOver))
      // Those of another language keep their words.
      const track =
        written.find((one) => languageOfTrack(one)?.startsWith(brief.language)) ??
        written.find((one) => !languageOfTrack(one))
      const captions = inTimeOrder(track?.clips.filter(isOver) ?? [])
      const [old] = captions
      if (!track || !old) return []
      const end = clipEnd(captions.at(-1)!)
      // Who speaks was named where somebody else had spoken before.
      const speaker = storyboard?.entities.find(({ name }) => textOf(old).startsWith(`${name}: `))
      const made = buildCaptionClips({
        lineResults: [{ lineId: 'new', text, durationS: end - old.start, speaker: speaker?.id }],
        lineTimings: { new: { startS: old.start } },
        speakerNames: speaker && { [speaker.id]: speaker.name },
        batchId: generateId(),
        language: brief.language,
        style: brief.subtitleStyle,
      })
      return [
        ...captions.map(({ id }) => actionWith('DELETE_CLIP', { clipId: id, forceRipple: false })),
        ...made.map((cue) => {
          const duration = Math.min(cue.duration, end - cue.start)
          const clip = captionLike({ ...cue, groupId: old.groupId, duration }, old)
          return actionWith('ADD_CLIP_TO_TRACK', { trackId: track.id, clip })
        }),
      ]
    })
  })

/** Every piece of the old clip shows the new one, each at its place and as long as before, in nested compositions too. */
export function swapClips(
  film: Film,
  mediaId: string,
  file: StoredFile & Pick<ShotAsset, 'thumbnail'> & { durationS: number | null },
  name: string,
  type: 'video' | 'audio' = 'video',
): EditorAction[] {
  const { mediaId: id, url, path, thumbnail, width, height } = file
  const duration = file.durationS ?? 0
  const { masterClipEffects } = film.media.find((old) => old.id === mediaId) ?? {}
  const item: MediaItem = {
    id,
    name,
    type,
    url,
    path,
    ...(thumbnail && { thumbnail }),
    duration,
    ...(width && { width, height }),
    source: 'ai-generated',
    ...(masterClipEffects && { masterClipEffects }),
  }
  return [
    { type: 'ADD_MEDIA', payload: item },
    ...editClipsOf(film, mediaId, (clip) => {
      const { id: clipId, renderedFrom } = clip
      const range = windowIn(renderedFrom ?? clip, duration)
      const payload = { clipId, ...newSourceOf(item), ...range, isSameShot: true }
      return [
        // Its effects are in the film of the old one.
        ...(renderedFrom ? [actionWith('RESTORE_RENDERED_CLIP', { clipId })] : []),
        { type: 'REPLACE_CLIP_SOURCE', payload },
      ]
    }),
  ]
}
