import { expect, test } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { film, run } from '@/common/editing/anyEdit/testing'
import { findClip, type MediaItem } from '@/common/project'
import { visibleClipsAt } from '@/common/timeline'
import { clipFilmRequest, isAsFilmed } from './clipFilm'

test('the film of a clip on the main track sounds as the clip does, whatever is mixed around it', () => {
  const fade = { param: 'volume', time: 0, value: 30 }
  const state = run(
    film(),
    { type: 'TOGGLE_MUTE', payload: { trackId: 't2' } },
    { type: 'ADD_AUTOMATION_KEYFRAME', payload: { trackId: 't1', ...fade } },
    { type: 'ADD_AUTOMATION_KEYFRAME', payload: { trackId: 't2', ...fade } },
  )
  const found = state.tracks.flatMap(({ clips }) => clips).find(({ id }) => id === 'b')!
  // Whom it follows moves the film too.
  const clip = { ...found, parentClipId: 'x' }
  const { tracks, editorState } = clipFilmRequest(state, clip, 'mp4').payload
  const shown = visibleClipsAt({ ...editorState, tracks, mediaById: new Map() }, clip.start + 1)
  const matte = { effectId: 'setMatte', enabled: true, params: { matteLayer: 'x' } }
  const masked = { ...clip, effectInstances: [{ instanceId: 'i', name: '', keyframes: {}, ...matte }] }
  expect(() => clipFilmRequest(state, masked, 'mp4')).toThrow('braucht das Bild eines anderen')
  const moved = { ...clip, props: { ...clip.props, posX: 300 } }
  const title = { ...found, id: 'led', parentClipId: 'b' }
  const led = { ...state, tracks: [{ ...state.tracks[0]!, id: 'top', clips: [title] }, ...state.tracks] }
  expect(() => clipFilmRequest(led, moved, 'mp4')).toThrow('richtet sich nach diesem Clip')
  expect(shown.map(({ id, level, parentClipId }) => [id, level, parentClipId])).toEqual([['b', 1, undefined]])
})

test('the film of an HDR clip is as bright, where nothing has to be seen through it', () => {
  const clip = { id: 'c', type: 'video' as const, mediaId: 'm', start: 0, duration: 2 }
  const traits = { hdr: 'pq', lightLevels: { maxCLL: 777 } } as MediaItem['traits']
  const tracks = ['over', 'main'].map((id) => ({
    id,
    name: id,
    type: 'video' as const,
    clips: [{ ...clip, id }],
  }))
  const state = { ...film(), tracks, media: [{ id: 'm', name: '', type: 'video' as const, traits }] }
  const [over, main] = tracks.map(({ clips }) => clips[0]!)
  const encoders = [over!, main!, { ...main!, disabled: true }].map(
    (clip) => clipFilmRequest(state, clip, 'mov').encoder,
  )
  const bright = { codecWord: 'h265', hdrMode: 'hdr10', lightLevels: { maxCLL: 777 } }
  expect(encoders).toMatchObject([{ codecWord: 'prores', hdrMode: undefined }, bright, bright])
})

test.each<[string, boolean, EditorAction]>([
  ['moved', true, { type: 'DELETE_CLIP', payload: { clipId: 'a' } }],
  ['noted', true, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'b', props: { notes: 'Kürzer?' } } }],
  ['trimmed', false, { type: 'TRIM_CLIP', payload: { clipId: 'b', newDuration: 1 } }],
  ['locked', false, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'b', props: { locked: true } } }],
  ['deleted', false, { type: 'DELETE_CLIP', payload: { clipId: 'b' } }],
])('a clip that was %s while its film was rendered can have it: %s', (_, canHave, edit) => {
  const before = film()
  const clip = findClip(before.tracks, 'b')!.clip
  expect(isAsFilmed(run(before, edit), clip)).toBe(canHave)
})
