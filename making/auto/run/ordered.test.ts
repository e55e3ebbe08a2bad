import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BAKERY, sampleAnswer } from '@/platform/standins/llm/samples'
import { importer, makeFilm, ordered } from './testing'

beforeEach(() => void vi.stubGlobal('desktopApi', importer()))
afterEach(() => void vi.unstubAllGlobals())

const film = (order: Parameters<typeof ordered>[0]) =>
  ordered({ ...BAKERY.brief, engineId: 'ltx-2.5-local', ...order })
const make = async (from: ReturnType<typeof film>) => {
  const { orders } = await makeFilm(from, (request) => sampleAnswer(BAKERY, request))
  return orders.filter((order) => order.startsWith('clip '))
}

test.each([
  ['what its script says', {}, 'music: one low string'],
  ['none, as the chat was told', { musicWord: '' }, null],
  ['none, as its order says', { prompt: 'Zwei Schwestern erben eine Bäckerei. Ohne Musik.' }, null],
  ['what was named', { musicWord: 'Jazz' }, 'music: Jazz'],
])('a film whose clips bring their own sound has this music: %s', async (_, order, music) => {
  const clips = await make(film(order))
  expect(clips).toHaveLength(14)
  for (const clip of clips)
    if (music) expect(clip).toContain(music)
    else expect(clip).not.toContain('music:')
})

test('each clip in which somebody speaks knows how they shall sound, also when it is made again', async () => {
  const from = film({})
  from.run = {
    ...from.run,
    notes: { voices: { toni: { words: 'higher' } } },
    reworkNotes: { sc1_s2: 'more smoke' },
  }
  const wished = (await make(from)).filter((clip) => clip.includes("Toni's voice: higher"))
  expect(wished).toHaveLength(5)
  expect(wished[0]).toContain('more smoke')
})
