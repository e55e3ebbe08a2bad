import { expect, onTestFinished, test, vi } from 'vitest'
import { wikimediaTurn } from './webImage'

test('the encyclopedia gets one question at a time, and a rest when it asks for one', async () => {
  let open = 0
  let most = 0
  let refusals = 3
  const load = vi.fn(async (address: string) => {
    most = Math.max(most, ++open)
    await null
    open--
    if (address === 'busy' && refusals-- > 0) return { ok: false as const, error: 'HTTP 429' }
    return { ok: true as const, bytes: new Uint8Array(1), contentType: address }
  })
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const begin = Date.now()
  const asked = Promise.all(['a', 'busy', 'b'].map(wikimediaTurn(load)))
  await vi.runAllTimersAsync()
  const answers = await asked
  expect(answers.map((answer) => answer.ok && answer.contentType)).toEqual(['a', 'busy', 'b'])
  expect([most, Date.now() - begin]).toEqual([1, 2000 + 4000 + 8000])
})
