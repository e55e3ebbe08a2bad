import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EditorState } from '@/common/project'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { importer, type Left, makeFilm, ordered } from './testing'

beforeEach(() => {
  vi.stubGlobal('desktopApi', importer())
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const make = (from: Left) => makeFilm(from, (request) => sampleAnswer(ADVERT, request))

const clipsIn = ({ tracks }: EditorState) => tracks.map(({ name, clips }) => [name, clips.length])

test.each(['ltx-2.5-local', 'gen4.5'])(
  'an advanced film of %s, killed whenever something was kept, goes on and orders nothing twice',
  async (engineId) => {
    const whole = await make(ordered({ ...ADVERT.brief, pipeline: 'advanced', engineId }))
    const kinds = whole.orders.map((order) => order.split(' ')[0])
    expect(new Set(kinds)).toEqual(
      new Set(engineId === 'gen4.5' ? ['line', 'picture', 'clip'] : ['picture', 'clip']),
    )
    for (const left of whole.kills) {
      const { orders, film } = await make(left)
      const all = [...whole.orders.slice(0, left.orders), ...orders]
      const moment = `behind ${left.steps.done.at(-1)}, with ${left.orders} orders`
      expect(all.sort(), moment).toEqual([...whole.orders].sort())
      expect(clipsIn(film), moment).toEqual(clipsIn(whole.film))
    }
  },
)
