import { expect, test, vi } from 'vitest'
import { checkedFilm, type FilmWork } from './film'

const video = { outputPath: '/p/Renders/film.mp4' }
const look = vi.hoisted(() => ({ checkFinishedEdit: vi.fn() }))
vi.mock('./check', () => look)
vi.mock('@/making/pro/render', () => ({ renderProject: async () => video }))

test('a film that is made stays, also when the run is stopped while somebody looks at it', async () => {
  const run = new AbortController()
  look.checkFinishedEdit.mockImplementation(async () => {
    run.abort()
    throw run.signal.reason
  })
  const project = { projectPath: '/p', state: async () => ({}) } as unknown as FilmWork['project']
  const film = await checkedFilm({ project, requestId: 'r1', signal: run.signal }, [])
  expect(film).toEqual({ video, videoError: null })
})

test('a film that nobody could look at says so where it is shown', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  look.checkFinishedEdit.mockRejectedValue(new Error('Gateway 502'))
  const project = { projectPath: '/p', state: async () => ({}) } as unknown as FilmWork['project']
  const film = await checkedFilm({ project, requestId: 'r1' }, [])
  expect(film.videoError).toBeNull()
  expect(film.video!.engineNotice).toMatch(/^Dieses Video hat niemand geprüft/)
})
