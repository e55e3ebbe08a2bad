import { generateId } from '@/common/basics'
import { clipEnd, type EditorState, emptyTrack, isMainTrack } from '@/common/project'
import { compositionClip, wouldBury } from '../ops/nesting'
import { replaceByOne } from '../ops/replace'
import { overlaps } from '../ops/ripple'
import { step } from '../reducer/definition'

interface PrecomposeClips {
  clipIds: string[]
  name: string
  compositionId?: string
}

/** Moves pictures into a composition of their own and leaves one clip of it where they lay. */
function precompose(
  state: EditorState,
  { clipIds, name, compositionId = generateId('comp') }: PrecomposeClips,
): EditorState {
  const ids = new Set(clipIds)
  const layers = state.tracks
    .filter((track) => track.type !== 'audio' && !track.locked)
    // Captions lie over the whole film, and are drawn, written and checked there.
    .map((track) => ({ track, clips: track.clips.filter((clip) => ids.has(clip.id) && !clip.captionData) }))
    .filter(({ clips }) => clips.length > 0)
  const home = layers.at(-1)
  if (!home || wouldBury(home.track, ids)) return state

  const clips = layers.flatMap((layer) => layer.clips)
  const start = Math.min(...clips.map((clip) => clip.start))
  const duration = Math.max(...clips.map(clipEnd)) - start
  const { composition, clip: nested } = compositionClip(state, {
    id: compositionId,
    name,
    tracks: layers.map(({ track, clips: own }, index) => ({
      ...track,
      id: `${compositionId}-${index + 1}`,
      // Inside, the clips keep their gaps.
      name: isMainTrack(track) ? 'Video' : track.name,
      isMainTrack: false,
      clips: own.map((clip) => ({ ...clip, start: clip.start - start })),
    })),
    start,
    duration,
  })

  const moved = new Set(clips.map((clip) => clip.id))
  const [first] = home.clips
  const emptied = replaceByOne(state, [first!, ...clips.filter((clip) => clip !== first)], nested)
  // Clips from above may reach further than the one that made room for them.
  const isFree = !home.track.clips.some((clip) => !moved.has(clip.id) && overlaps(clip, start, duration))
  const above = emptyTrack({ id: generateId('track_video'), name, type: 'video' })
  const tracks = isFree
    ? emptied.tracks
    : emptied.tracks.flatMap((track) =>
        track.id === home.track.id
          ? [
              { ...above, clips: [nested] },
              { ...track, clips: track.clips.filter((clip) => clip !== nested) },
            ]
          : [track],
      )
  return {
    ...emptied,
    tracks,
    compositions: [...emptied.compositions, composition],
    selectedClipId: nested.id,
    selectedClipIds: [nested.id],
  }
}

export const precomposeActions = { PRECOMPOSE_CLIPS: step(precompose, 'Vorkomponieren') }
