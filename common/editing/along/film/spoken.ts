import { clipsById, type EditorState, leadsFilm, type TimelineClip } from '@/common/project'

/** The film as it is heard: in place of a picture the sound that is its own. */
export function spokenFilm(state: EditorState): EditorState {
  const pictures = new Map(state.linkedPairs.map((pair) => [pair.audioClipId, pair.videoClipId]))
  // A recorder that others have as well is nobody's own.
  const shared = new Set(
    state.linkedPairs.flatMap((pair) =>
      pictures.get(pair.audioClipId) === pair.videoClipId ? [] : pair.audioClipId,
    ),
  )
  const sounds = new Map([...pictures].flatMap(([id, picture]) => (shared.has(id) ? [] : [[picture, id]])))
  const clips = clipsById(state.tracks)
  const heard = (clip: TimelineClip) => clips.get(sounds.get(clip.id) ?? '') ?? clip
  const tracks = state.tracks.map((track) =>
    leadsFilm(track) ? { ...track, clips: track.clips.map(heard) } : track,
  )
  return { ...state, tracks }
}
