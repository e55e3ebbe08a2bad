import { expect, test, vi } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import { openEditor } from '@/making/world/projects/testing'
import { globalToast } from '@/ui/shell/toast'
import { findFocus } from './findFocus'

const media: MediaItem[] = [{ id: 'm', name: 'Düne', type: 'video', path: '/Düne.mp4' }]

test('a format that is taken back while a face is sought does not come back with it', async () => {
  const reframed = { autoReframe: { enabled: true, targetAspect: '9:16' } }
  const dune = clip('a', 0, 4, { mediaId: 'm', type: 'video', props: { quality: reframed } })
  const { history: editor } = openEditor('/p', project([track('t', [dune])], { media }))
  const payload = { clipId: 'a', property: 'quality', value: undefined }
  const focus = async () => {
    editor.dispatch({ type: 'UPDATE_CLIP_PROPS', payload })
    return [{ time: 0, x: 50, y: 50 }]
  }
  vi.stubGlobal('desktopApi', { motion: { focus } })
  await findFocus(dune, 'face')
  expect(editor.getState().tracks[0]!.clips[0]!.props?.quality).toBeUndefined()
})

test('whoever looks at another clip by now is told in which one no face was found', async () => {
  const focus = () => Promise.reject(new Error('Hier ist kein Gesicht zu sehen.'))
  vi.stubGlobal('desktopApi', { motion: { focus } })
  const dune = clip('a', 0, 4, { title: 'Düne', mediaId: 'm' })
  openEditor('/p', project([track('t', [dune])], { media }))
  const told = vi.spyOn(globalToast, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await findFocus(dune, 'face')
  expect(told).toHaveBeenCalledWith('Auto-Reframe von „Düne“: Hier ist kein Gesicht zu sehen.')
})

test('in a picture that stands, and in a photo, the face is sought that is seen there', async () => {
  const asked: object[] = []
  vi.stubGlobal('desktopApi', {
    motion: { focus: async (wish: object) => void asked.push(wish) },
  })
  const dune = clip('a', 0, 4, { mediaId: 'm', type: 'video', inPoint: 20, outPoint: 24, path: '/Düne.mp4' })
  const photo = clip('p', 20, 4, { mediaId: 'p', type: 'image', path: '/Foto.jpg' })
  const freeze = { type: 'FREEZE_FRAME', payload: { clipId: 'a', freezeTime: 3, duration: 2 } } as const
  const state = run(project([track('t', [dune, photo])], { media }), freeze)
  openEditor('/p', state)
  for (const id of ['a_freeze', 'p']) await findFocus(clipOf(state, id), 'face')
  expect(asked).toEqual([
    { path: '/Düne.mp4', start: 23, end: 23, on: 'face' },
    { path: '/Foto.jpg', start: 0, end: 0, on: 'face' },
  ])
})
