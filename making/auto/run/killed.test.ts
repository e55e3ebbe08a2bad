import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ModelCallRequest } from '@/common/models/calls'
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

test('a film whose server has no room any more makes the rest as if nothing had happened', async () => {
  const order = ordered({ ...ADVERT.brief, pipeline: 'advanced', engineId: 'ltx-2.5-local' })
  const whole = await make(order)
  const clips = whole.orders.flatMap((what, at) => (what.startsWith('clip ') ? [at] : []))
  const startPicture = whole.orders.findIndex((what, at) => at > clips[0]! && what.startsWith('picture '))
  const made: string[] = []
  const kills: Left[] = []
  const check = (what: string) => {
    if (made.length >= startPicture) throw new Error('Out of memory')
    made.push(what)
  }
  const answer = (request: ModelCallRequest) => sampleAnswer(ADVERT, request)
  await expect(makeFilm(order, answer, { check, kills })).rejects.toThrow(/keinen Platz/)
  const { orders } = await make(kills.at(-1)!)
  expect([...made, ...orders].sort()).toEqual([...whole.orders].sort())
})
