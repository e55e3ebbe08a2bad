import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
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
