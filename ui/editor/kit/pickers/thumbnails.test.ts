import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { project } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import { useThumbnail } from './thumbnails'

const history = createEditorHistory(project([]))
vi.mock('react', async (original) => ({
  ...(await original<typeof import('react')>()),
  useEffect: (effect: () => void) => effect(),
}))
vi.mock('@/ui/editor/state', () => ({
  useEditor: () => ({ ...history, view: { get: () => ({ currentProjectPath: '/p' }) } }),
}))
vi.mock('@/ui/pictures', () => ({
  mediaThumbnail: async ({ path }: MediaItem) => (path ? `${path}.jpg` : 'small.jpg'),
}))

test('a medium whose import is undone while its small picture is made shows it when the import is done again', async () => {
  const small = () => history.getState().media[0]?.thumbnail
  const payload: MediaItem = { id: 'm', name: 'Prüfung', type: 'video', url: 'x:m' }
  history.dispatch({ type: 'ADD_MEDIA', payload })
  useThumbnail(history.getState().media[0])
  history.undo()
  await new Promise((done) => setTimeout(done, 300))
  history.redo()
  expect(small()).toBeUndefined()
  useThumbnail(history.getState().media[0])
  await expect.poll(small).toBe('small.jpg')
})

test('a medium that is pointed back to its file while the other one is read keeps its own small picture', async () => {
  const payload: MediaItem = { id: 'film', name: 'Film', type: 'video', path: '/a' }
  history.dispatch({ type: 'ADD_MEDIA', payload })
  const film = () => history.getState().media.find(({ id }) => id === 'film')
  history.dispatch({ type: 'RELINK_MEDIA', payload: { mediaId: 'film', newPath: '/b' } })
  const other = film()
  history.undo()
  useThumbnail(film())
  useThumbnail(other)
  await new Promise((done) => setTimeout(done, 300))
  expect(film()!.thumbnail).toBe('/a.jpg')
})
