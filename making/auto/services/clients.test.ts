import { expect, onTestFinished, test, vi } from 'vitest'
import { ServiceError } from '@/making/world/services'
import type { PictureOrder, VideoClient } from '../deps'
import { patient } from './clients'
import { pictureServices } from './pictures'

const generateStill = vi.hoisted(() => vi.fn())
vi.mock('@/making/generation', async (original) => ({
  ...(await original<object>()),
  loadCloud: async () => ({
    createDefaultImageClients: async () => ({}),
    generateStill,
    imageToReference: async (made: object) => made,
  }),
}))

const refusal = (status: number, text = 'Rate limit reached') => new ServiceError('OpenAI', text, status)

test.each<[string, Error, boolean, number]>([
  ['too many requests', refusal(429), false, 2],
  [
    'too many requests, and where to raise their limit',
    refusal(429, 'Rate limit reached, see https://openai.example/account/billing'),
    false,
    2,
  ],
  ['a lost connection', refusal(500, 'getaddrinfo ENOTFOUND api.openai.example'), false, 2],
  ['too many questions about what is ordered and paid for', refusal(429), true, 1],
  ['an empty account', refusal(429, 'You exceeded your current quota'), false, 1],
  ['a refused picture', refusal(400), false, 1],
])('after %s', async (_, error, isOrdered, calls) => {
  const generate = vi.fn<VideoClient['generate']>(async (_prompt, { onJob }) => {
    if (generate.mock.calls.length > 1) return { url: '/clip' }
    if (isOrdered) onJob?.({ id: 'a' })
    throw error
  })
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const onEvent = vi.fn()
  const made = patient({ generate }).generate('x', { onEvent })
  made.catch(() => {})
  await vi.advanceTimersByTimeAsync(15_000)
  if (calls > 1) await expect(made).resolves.toEqual({ url: '/clip' })
  else await expect(made).rejects.toBe(error)
  expect(generate).toHaveBeenCalledTimes(calls)
  expect(onEvent).toHaveBeenCalledTimes(calls - 1)
})

test.each([
  ['has no time for comes a moment later, and isn’t left out of the film', false],
  ['has made, and that gets lost on its way, isn’t paid twice', true],
])('a picture that its service %s', async (_, isOrdered) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  generateStill.mockReset().mockResolvedValue({ dataUrl: 'data:,a' })
  generateStill.mockImplementationOnce(async ({ onJob }) => {
    if (isOrdered) onJob({ at: '/a' })
    throw refusal(429)
  })
  const onEvent = vi.fn()
  const order = { prompt: 'x', signal: new AbortController().signal, onEvent }
  const drawn = pictureServices().drawPicture(order as unknown as PictureOrder)
  const seen = isOrdered
    ? expect(drawn).rejects.toThrow('Rate limit')
    : expect(drawn).resolves.toMatchObject({ dataUrl: 'data:,a' })
  await vi.advanceTimersByTimeAsync(60_000)
  await seen
  expect(onEvent).toHaveBeenCalledTimes(isOrdered ? 0 : 1)
})

test('whoever has no network at all waits once, and not for each picture', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const away = refusal(500, 'getaddrinfo ENOTFOUND api.openai.example')
  const generate = vi.fn<VideoClient['generate']>().mockRejectedValue(away)
  const order = () => expect(patient({ generate }).generate('x', {})).rejects.toBe(away)
  const first = order()
  await vi.advanceTimersByTimeAsync(300_000)
  await first
  generate.mockClear()
  await order()
  expect(generate).toHaveBeenCalledOnce()
})
