import { expect, test } from 'vitest'
import { listedMedia, type MediaItem, sourceRange, timelineStateOf } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { createEditorHistory } from '../history/history'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, run, track } from '../testing'

test('a medium that its project knows already is not listed twice', () => {
  const twice = run(
    project([]),
    { type: 'ADD_MEDIA', payload: { id: 'a', name: 'meer.mp4', type: 'video' } },
    { type: 'ADD_MEDIA', payload: { id: 'a', name: 'Das Meer', type: 'video' } },
  )
  expect(twice.media).toMatchObject([{ id: 'a', name: 'Das Meer' }])
})

test('the original that a rendered clip can have back follows its medium to a new place', () => {
  const state = project([track('v2', [clip('A', 0, 4, { path: '/alt/m.mp4' })])], {
    media: [{ id: 'm', name: 'm', type: 'video', path: '/alt/m.mp4' }],
  })
  const back = run(
    state,
    { type: 'REPLACE_WITH_RENDER', payload: { clipId: 'A', mediaId: 'r', format: 'mp4' } },
    { type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/neu/m.mp4' } },
    { type: 'RESTORE_RENDERED_CLIP', payload: { clipId: 'A' } },
  )
  expect(clipOf(back, 'A').path).toBe('/neu/m.mp4')
})

const medium = (id: string, facts?: object): MediaItem => ({ id, name: id, type: 'video', ...facts })

test.each<[string, EditorAction]>([
  ['has left the media', { type: 'REMOVE_MEDIA', payload: 'm' }],
  ['was found elsewhere', { type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/neu/m.mp4' } }],
])('what was cut out is pasted with its film, also when that %s meanwhile', (_, change) => {
  const path = '/alt/m.mp4'
  const film = project([track('v1', [clip('A', 0, 4, { path })])], { media: [medium('m', { path })] })
  const pasted = run(
    film,
    { type: 'SELECT_CLIPS', payload: ['A'] },
    { type: 'COPY_CLIPS' },
    { type: 'DELETE_CLIP', payload: { clipId: 'A' } },
    change,
    { type: 'PASTE_CLIPS', payload: { pasteTime: 0 } },
  )
  const { media, tracks } = timelineStateOf(pasted)
  expect(media.map((item) => item.path)).toEqual(tracks[0]!.clips.map((one) => one.path))
})

test('what was copied shows the same pictures when its film runs at another pace by now', () => {
  const film = project([track('v1', [clip('A', 0, 4, { path: '/m.mp4', ...sourceRange(10, 14) })])], {
    media: [medium('m', { path: '/m.mp4' })],
  })
  const { tracks } = run(
    film,
    { type: 'SELECT_CLIPS', payload: ['A'] },
    { type: 'COPY_CLIPS' },
    { type: 'REPLACE_MEDIA_FILE', payload: { mediaId: 'm', path: '/slow.mp4', pace: 0.5 } },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 9 } },
  )
  expect(tracks[0]!.clips.map((one) => [one.path, sourceRangeOf(one).in])).toEqual([
    ['/slow.mp4', 20],
    ['/slow.mp4', 20],
  ])
})

test('the other languages of a film run as fast as its picture does by now', () => {
  const film = project(
    [
      track('v1', [clip('A', 0, 4, { ...sourceRange(10, 14) })]),
      track('a2', [clip('EN', 0, 4, { type: 'audio', mediaId: 'en', ...sourceRange(10, 14) })], {
        type: 'audio',
      }),
    ],
    { media: [medium('m'), medium('en', { type: 'audio', soundOf: { mediaId: 'm', title: 'English' } })] },
  )
  const faster = (pace: number) => ({
    type: 'REPLACE_MEDIA_FILE' as const,
    payload: { mediaId: 'm', path: `/${pace}.mp4`, pace },
  })
  const heard = ({ tracks, media }: typeof film) => {
    const { duration, speed } = tracks[1]!.clips[0]!
    return [duration, sourceRangeOf(tracks[1]!.clips[0]!), speed?.rate, media[1]!.soundOf?.pace]
  }
  const fast = run(film, faster(2))
  // In the fast copy the picture begins at 5 s, which is 10 s of the recording.
  expect(heard(fast)).toEqual([4, { in: 10, out: 18 }, 2, 2])
  expect(heard(run(fast, faster(0.5)))).toEqual([4, { in: 10, out: 14 }, 1, 1])
})

test.each([
  ['is played by a clip', [clip('A', 0, 4)], [], true],
  ['is the whole of a piece', [], [medium('piece', { excerptOf: 'm' })], true],
  ['nobody needs', [], [], false],
])('a medium that %s has no card any more once it is removed', (_, clips, pieces, isKept) => {
  const film = project([track('v1', clips)], { media: [medium('m'), ...pieces] })
  const history = createEditorHistory(film)
  const isIn = (media: readonly MediaItem[]) => media.some(({ id }) => id === 'm')
  const isSaved = () => isIn(timelineStateOf(history.getState()).media)
  history.dispatch({ type: 'REMOVE_MEDIA', payload: 'm' })
  const { media } = history.getState()
  expect([isIn(listedMedia(media)), isIn(media), isSaved()]).toEqual([false, isKept, isKept])
  if (clips.length > 0) {
    history.dispatch({ type: 'DELETE_CLIP', payload: { clipId: 'A' } })
    expect(isSaved()).toBe(false)
    history.undo()
  }
  history.undo()
  expect(isIn(listedMedia(history.getState().media))).toBe(true)
})
