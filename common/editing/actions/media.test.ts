import { expect, test } from 'vitest'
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
