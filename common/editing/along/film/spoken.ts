import { clipsById, type EditorState, leadsFilm, type TimelineClip } from '@/common/project'
import { isAtSameTime } from '../rule'
import { heardIn } from './pictures'
import { sharedWith } from './speakers'

/** The film as it is heard: in place of a picture the sound that is its own, without silent ones over which others speak. */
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
  const soundOf = ({ id }: TimelineClip) => clips.get(sounds.get(id) ?? '')
  const isHeard = heardIn(state)
  const tracks = state.tracks.map((track) => {
    if (!leadsFilm(track)) return track
    // Nothing else is seen while a sound plays just with its own picture.
    const said = track.clips.flatMap((clip) => {
      const sound = soundOf(clip)
      return sound && !isAtSameTime(sound, clip) ? sound : []
    })
    const isOver = (clip: TimelineClip) => sharedWith(clip, said) > clip.duration / 2 && !isHeard(clip)
    return { ...track, clips: track.clips.flatMap((clip) => soundOf(clip) ?? (isOver(clip) ? [] : clip)) }
  })
  return { ...state, tracks }
}
