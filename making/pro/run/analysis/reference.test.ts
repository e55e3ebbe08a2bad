import { expect, test, vi } from 'vitest'
import { type DirectorMove, recordOf, runDirector } from '../director'
import { fakeRun } from '../testing'
import { runReferenceWork } from '.'

const sign = (text: string, start_s: number) => ({ text, start_s, end_s: start_s + 1 })
const seen = (jsonPath: string, ...events: object[]) => {
  const record = { run: {}, stages: { ocr: { events } } }
  return { jsonPath, record, reportBlob: null, analysisBlob: new Blob([JSON.stringify(record)]) }
}
const reference = { path: '/v/r.mp4', name: 'r.mp4' }
const quick: DirectorMove = { move: 'look', video: 'reference', look: 'quick', vdm2: {} }
const sharp: DirectorMove = { ...quick, look: 'detail', quality: 'high', windows: [[300, 320]] }
const close: DirectorMove = { ...quick, look: 'detail', windows: [[300, 320]] }

test.each([
  ['sharply', [quick, sharp]],
  ['closely', [quick, close]],
  ['sharply, then closely', [quick, sharp, close]],
])('what the director saw %s of a reference stays beside its full analysis', async (_, looks) => {
  const saved = new Map([['/keep/r', seen('/keep/r', sign('Markt', 200))]])
  vi.stubGlobal('desktopApi', {
    fs: {
      writeFile: async (path: string, text: string) => {
        saved.set(path, seen(path, ...JSON.parse(text).stages.ocr.events))
        return { success: true }
      },
    },
    vdm2: {
      analyze() {},
      readRecord: async ({ jsonPath }: { jsonPath: string }) =>
        new TextEncoder().encode(JSON.stringify(saved.get(jsonPath)!.record)),
    },
  })
  const { chat } = fakeRun()
  const moves = [...looks, { move: 'plan' }]
  const deps = {
    durationOf: async () => 600,
    step: async () => moves.shift(),
    loadSection: async () => ({ path: '/part' }),
    // The first look runs beside the full analysis, later ones build on it.
    analyse: async ({ path }: { path: string }, { alongside }: { alongside?: boolean }) => {
      if (path === '/part') return seen('/keep/part', sign('Preis', 310))
      if (alongside) return seen('/keep/r-look')
      // What is added to a record is there before the next analysis.
      await new Promise((resolve) => setTimeout(resolve))
      const { events } = saved.get('/keep/r')!.record.stages.ocr
      return seen(
        '/keep/r',
        ...events.filter((one) => !('text' in one && one.text === 'Preis')),
        sign('Preis', 310),
      )
    },
  }
  const { results } = await runReferenceWork({
    chat,
    full: async () => saved.get('/keep/r')!,
    pictureBox: null,
    director: (referenceFull) =>
      runDirector({
        chat,
        reference,
        targets: [],
        sourceUrls: { reference: 'https://film.example', targets: [] },
        prompt: '',
        referenceFull,
        deps: deps as never,
      }),
  })
  expect(await results.reference!.reportBlob?.text()).toContain('Preis')
  const record = await recordOf(results.reference)
  expect(record?.stages?.ocr?.events?.map(({ text }) => text)).toEqual(['Markt', 'Preis'])
})
