import { expect, test } from 'vitest'
import { createEditorState, type MediaItem } from '@/common/project'
import { clip, track } from '@/common/project/testing'
import { unfitFormat } from './firstFormat'

test.each([
  ['as the project', 1920, 1080, 30, null],
  ['smaller, with twice the pictures of a television', 1280, 720, 59.94, null],
  ['of a cinema camera', 3840, 2160, 24, { fps: 24 }],
  ['of a phone held upright', 1080, 1920, 29.98, { width: 1080, height: 1920 }],
  ['upright and in another rate', 1080, 1920, 50, { width: 1080, height: 1920, fps: 50 }],
])('a first film %s asks for another format only where one would see it', (_, width, height, fps, wanted) => {
  const film: MediaItem = { id: 'm', name: 'film', type: 'video', width, height, fps }
  const state = createEditorState()
  expect(unfitFormat(state, film)).toEqual(wanted)
  const tracks = [track('inner', [clip('own', 0, 4)])]
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'scene', tracks }]
  expect(unfitFormat({ ...state, compositions }, film)).toBeNull()
})
