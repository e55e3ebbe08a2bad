import { expect, test, vi } from 'vitest'
import { clipOf, project } from '@/common/editing/testing'
import { createEditorState, type MediaItem } from '@/common/project'
import { clip, track } from '@/common/project/testing'
import { openEditor } from '@/making/world/projects/testing'
import { globalToast } from '@/ui/shell/toast'
import { offerFormat, unfitFormat } from './firstFormat'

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
  const others = [clip('photo', 0, 4, { type: 'image' }), clip('title', 4, 4, { type: 'text' })]
  expect(unfitFormat({ ...state, tracks: [track('v', others)] }, film)).toEqual(wanted)
  const tracks = [track('inner', [clip('own', 0, 4)])]
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'scene', tracks }]
  expect(unfitFormat({ ...state, compositions }, film)).toBeNull()
})

test('a title that waited for the first film stands in its upright format where it stood', () => {
  const title = clip('title', 0, 4, { type: 'text', props: { text: 'Urlaub', posY: 270 } })
  const { history } = openEditor('/p', project([track('t', [title], { type: 'text' })]))
  const offer = vi.spyOn(globalToast, 'warning').mockImplementation(() => {})
  const film: MediaItem = { id: 'm', name: 'film', type: 'video', width: 1080, height: 1920, fps: 30 }
  offerFormat(history, createEditorState(), film)
  offer.mock.calls[0]![2]!.run()
  expect(history.getState()).toMatchObject({ canvasWidth: 1080, canvasHeight: 1920 })
  expect(clipOf(history.getState(), 'title').props?.posY).toBe(480)
})
