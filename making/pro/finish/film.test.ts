import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { clip, run as edited, layout, project, track } from '@/common/editing/testing'
import type { EditorState } from '@/common/project'
import { checkedFilm, type FilmWork } from './film'
import { finishingPasses } from './passes'

const video = { outputPath: '/p/Renders/film.mp4' }
const look = vi.hoisted(() => ({ checkFinishedEdit: vi.fn() }))
vi.mock('./check', () => look)
const empty = async () => project([])
vi.mock('@/making/pro/render', () => ({ renderProject: async () => video }))

test('a film that is made stays, also when the run is stopped while somebody looks at it', async () => {
  const run = new AbortController()
  look.checkFinishedEdit.mockImplementation(async () => {
    run.abort()
    throw run.signal.reason
  })
  const project = { projectPath: '/p', state: empty } as unknown as FilmWork['project']
  const film = await checkedFilm({ project, requestId: 'r1', signal: run.signal }, [])
  expect(film).toEqual({ video, videoError: null })
})

test('a film that nobody could look at says so where it is shown', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  look.checkFinishedEdit.mockRejectedValue(new Error('Gateway 502'))
  const project = { projectPath: '/p', state: empty } as unknown as FilmWork['project']
  const film = await checkedFilm({ project, requestId: 'r1' }, [])
  expect(film.videoError).toBeNull()
  expect(film.video!.engineNotice).toMatch(/^Dieses Video hat niemand geprüft/)
})

test('whoever looks at a film sees the one that its run has made, and not that in front of it', async () => {
  look.checkFinishedEdit.mockResolvedValue({ checked: false })
  const [first, second] = [{ runId: 'r1' }, { runId: 'r2' }]
  const state = project([
    track('u', [clip('u1', 1, 2, first), clip('u2', 5, 2, second)], { type: 'text' }),
    track('t1', [clip('a', 0, 4, first), clip('b', 4, 4, second)], { name: 'Main Track' }),
  ])
  const work = { projectPath: '/p', runId: 'r2', state: async () => state } as unknown as FilmWork['project']
  await checkedFilm({ project: work, requestId: 'r2' }, [])
  const { tracks } = look.checkFinishedEdit.mock.lastCall![0].state as EditorState
  expect(tracks.flatMap(({ clips }) => clips.map(({ id }) => id))).toEqual(['u2', 'b'])
})

/** The project of a run, without a disk. */
function workOn(state: EditorState) {
  let now = state
  const work = {
    projectPath: '/p',
    done: { changes: [], steps: [] },
    state: async () => now,
    change: async (actionsFor: (now: EditorState) => EditorAction[]) =>
      (now = edited(now, ...actionsFor(now))),
  } as unknown as FilmWork['project']
  return { work, now: () => now }
}

test.each<[string, number, boolean, object, string]>([
  ['with its last picture', 1, false, { video, videoError: null }, 'm 0–4'],
  [
    'not at all without any',
    0,
    false,
    { video: null, videoError: expect.stringContaining('kein einziges Bild') },
    'm 0–9',
  ],
  ['as it is heard where the user wants that', 0, true, { video, videoError: null }, 'm 0–9'],
])('after clips were deleted by hand, a film is made %s', async (_, left, mayBeBlack, film, music) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const made = { runId: 'r' }
  const clips = [clip('a', 0, 4, made)].slice(0, left)
  const song = clip('m', 0, 9, { type: 'audio', ...made })
  const state = project([
    track('t1', clips, { name: 'Main Track' }),
    track('t2', [song], { name: 'Music', type: 'audio' }),
  ])
  const { work, now } = workOn(state)
  const done = await finishingPasses({ project: work, mayBeBlack: async () => mayBeBlack })
  expect(done).toMatchObject(film)
  expect(layout(now(), 't2')).toBe(music)
})

test('a short picture that somebody has locked stays in a finished film, and is not called a flash that was removed', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const made = { runId: 'r' }
  const clips = [
    clip('a', 0, 4, made),
    clip('short', 4, 0.1, { ...made, locked: true }),
    clip('b', 4.1, 4, made),
  ]
  const { work, now } = workOn(project([track('t1', clips)]))
  const { report } = await finishingPasses({ project: work })
  expect(layout(now(), 't1')).toBe('a 0–4, short 4–4.1, b 4.1–8.1')
  expect(report.join()).not.toContain('Blitzer')
})
