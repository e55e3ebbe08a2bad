import { expect, test, vi } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import { checkedFilm, type FilmWork } from './film'

const looking = vi.hoisted(() => ({ work: () => {}, answer: null as object | null }))
vi.mock('@/making/pro/render', () => ({ renderProject: async () => ({ outputPath: '/p/film.mp4' }) }))
vi.mock('@/making/world/frames', () => ({ frameOf: async () => ({ dataUrl: 'data:' }) }))
vi.mock('@/making/pro/gateway', () => ({
  gatewayBase: async () => 'http://gateway',
  async askResultCheck() {
    looking.work()
    if (looking.answer) return looking.answer
    const wrong = (id: string) => ({ clip: id, t: 1, shift_px: { x: 100, y: 0 } })
    return { ok: false, pictures: [wrong('moved'), wrong('left')] }
  },
}))

test('what the user changes while somebody looks at the film stays', async () => {
  vi.stubGlobal('desktopApi', { exportAPI: { removeRender: async () => {} } })
  const made = (id: string, start: number) =>
    clip(id, start, 3, { type: 'video', runId: 'run', props: { posX: 10 } })
  let state = project([track('m', [made('moved', 0), made('left', 3)], { name: 'Main Track' })])
  looking.work = () => {
    const [{ clips, ...main }] = state.tracks as [(typeof state.tracks)[number]]
    const byHand = clips.map(({ runId, ...one }) =>
      one.id === 'moved' ? { ...one, props: { posX: 300 } } : { ...one, runId },
    )
    state = { ...state, tracks: [{ ...main, clips: byHand }] }
    looking.work = () => {}
  }
  const work = {
    projectPath: '/p',
    state: async () => state,
    change: async (actionsFor: (now: typeof state) => Parameters<typeof run>[1][]) =>
      (state = run(state, ...actionsFor(state))),
  } as unknown as FilmWork['project']
  await checkedFilm({ project: work, requestId: 'r' }, [])
  expect(clipOf(state, 'moved').props?.posX).toBe(300)
  expect(clipOf(state, 'left').props?.posX).toBeGreaterThan(10)
})

test.each([
  [{ checked: false }, false],
  [{ checked: true, ok: true }, true],
])('captions are only said to measure like others that were measured: %o', async (captions, isTold) => {
  looking.answer = { ok: true, pictures: [], captions }
  const caption = clip('u', 0, 2, { type: 'text' })
  const state = project([
    track('u', [caption], { name: 'Untertitel', type: 'text' }),
    track('m', [clip('a', 0, 3)], { name: 'Main Track' }),
  ])
  const report: string[] = []
  const work = { projectPath: '/p', state: async () => state } as unknown as FilmWork['project']
  await checkedFilm({ project: work, requestId: 'r' }, report)
  expect(report.join().includes('die Untertitel messen wie die der Referenz')).toBe(isTold)
})
