import { expect, test, vi } from 'vitest'
import { provideWorld, world } from '@/making/world'
import { speakText } from './speakText'

const tts = vi.hoisted(() => ({ speak: vi.fn(), preflight: async () => ({}) }))
vi.mock('@/making/voices', async (original) => ({
  ...(await original<object>()),
  createDefaultTts: async () => tts,
}))

test('a text that was stopped halfway goes on there; one that was spoken whole is spoken anew', async () => {
  provideWorld({ media: { ...world.media, read: async () => null } })
  const join = vi.fn(async ({ lines }: { lines: object[] }) => ({
    ok: true,
    wavPath: '/a.wav',
    lines,
    skipped: [],
  }))
  vi.stubGlobal('desktopApi', { narration: { join } })
  const said: string[] = []
  let stop = new AbortController()
  tts.speak.mockImplementation(async (text: string) => {
    if (said.push(text) === 2) stop.abort()
    return new Blob([text])
  })
  const speak = () =>
    speakText({
      text: 'Eins.\n\nZwei.\n\nDrei.',
      language: 'de',
      narrator: { id: 'anna', name: 'Anna', provider: 'openai' },
      signal: stop.signal,
      onProgress: () => {},
      onNotice: () => {},
    })
  await expect(speak()).rejects.toThrow('Abgebrochen')
  expect(said).toEqual(['Eins.', 'Zwei.'])
  stop = new AbortController()
  await speak()
  expect(said.slice(2)).toEqual(['Drei.'])
  expect(join.mock.lastCall![0].lines).toHaveLength(3)
  await speak()
  expect(said.slice(3)).toEqual(['Eins.', 'Zwei.', 'Drei.'])
})
