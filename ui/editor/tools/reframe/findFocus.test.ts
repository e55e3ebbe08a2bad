import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import { openEditor } from '@/making/world/projects/testing'
import { globalToast } from '@/ui/shell/toast'
import { findFocus } from './findFocus'

test('whoever looks at another clip by now is told in which one no face was found', async () => {
  const focus = () => Promise.reject(new Error('Hier ist kein Gesicht zu sehen.'))
  vi.stubGlobal('desktopApi', { motion: { focus } })
  const dune = clip('a', 0, 4, { title: 'Düne', mediaId: 'm' })
  const media: MediaItem[] = [{ id: 'm', name: 'Düne', type: 'video', path: '/Düne.mp4' }]
  openEditor('/p', project([track('t', [dune])], { media }))
  const told = vi.spyOn(globalToast, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await findFocus(dune, 'face')
  expect(told).toHaveBeenCalledWith('Auto-Reframe von „Düne“: Hier ist kein Gesicht zu sehen.')
})
