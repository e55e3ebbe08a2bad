import { expect, test } from 'vitest'
import { project, run } from '../testing'

test('a medium that its project knows already is not listed twice', () => {
  const twice = run(
    project([]),
    { type: 'ADD_MEDIA', payload: { id: 'a', name: 'meer.mp4', type: 'video' } },
    { type: 'ADD_MEDIA', payload: { id: 'a', name: 'Das Meer', type: 'video' } },
  )
  expect(twice.media).toMatchObject([{ id: 'a', name: 'Das Meer' }])
})
