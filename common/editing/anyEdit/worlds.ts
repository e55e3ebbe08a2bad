import type { EditorState, TimelineClip } from '@/common/project'
import { interview } from '../anyInterview/film'
import type { EditorAction } from '../reducer/table'
import { project, run, track } from '../testing'
import { film, MEDIA, medium, shown } from './film'

const PICTURES = ['a', 'b', 'c', 'd']
const RECORDER = medium('recorder', 'audio', 90)

const recorder = (): TimelineClip => shown(RECORDER, 'recorder', 0, 24)
const pictures = () => PICTURES.map((id, i) => shown(MEDIA[0]!, id, i * 5, 5))

/** One recorder that was linked to the four pictures above it. */
function recorded(): EditorState {
  const tracks = [track('t1', pictures()), track('a1', [recorder()])]
  const links = PICTURES.map(
    (clipId1): EditorAction => ({ type: 'LINK_CLIPS', payload: { clipId1, clipId2: 'recorder' } }),
  )
  return run(project(tracks, { media: [...MEDIA, RECORDER] }), ...links)
}

/** Two cameras and a recorder, open and cut twice. */
function multicam(): EditorState {
  const cameras = ['left', 'right'].map((id) => medium(id, 'video', 30))
  const tracks = [
    ...cameras.map((camera) => track(camera.id, [shown(camera, camera.id, 0, 30)])),
    track('a1', [recorder()]),
  ]
  const clipIds = ['left', 'right', 'recorder']
  const made = run(project(tracks, { media: [...MEDIA, ...cameras, RECORDER] }), {
    type: 'CREATE_MULTICAM_SEQUENCE',
    payload: { clipIds },
  })
  const key = (newMediaId: string, splitTime: number): EditorAction => ({
    type: 'RECORD_MULTICAM_CUT',
    payload: { newMediaId, splitTime, trackId: null },
  })
  return run(
    made,
    { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: made.compositions.at(-1)!.id } },
    { type: 'START_MULTICAM_RECORDING', payload: undefined },
    key('right', 8),
    key('left', 15),
  )
}

/** Films as people have them. */
export const WORLDS: ((seed: number) => EditorState)[] = [film, film, interview, recorded, multicam]
