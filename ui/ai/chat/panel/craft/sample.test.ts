import { expect, test, vi } from 'vitest'
import { globalToast } from '@/ui/shell/toast'
import { playVoiceSample, stopVoiceSample } from './sample'

const voice = vi.hoisted(() => ({ sample: async (): Promise<string | null> => null }))
vi.mock('@/making/voices', () => ({ voiceSample: () => voice.sample() }))
vi.stubGlobal(
  'Audio',
  class {
    src = ''
    pause() {}
  },
)

const noConnection = async () => {
  throw new TypeError('Failed to fetch')
}

test.each([
  ['has no sample', async () => null, ['Für diese Stimme gibt es keine Probe.']],
  [
    'is out of reach',
    noConnection,
    ['Die Probe konnte nicht geladen werden: Keine Verbindung zum Internet.'],
  ],
  [
    'was stopped meanwhile',
    () => {
      stopVoiceSample()
      return noConnection()
    },
    [],
  ],
])('who wants to hear a voice that %s is told why not', async (_, sample, told) => {
  const toasts: string[] = []
  for (const kind of ['info', 'error'] as const)
    vi.spyOn(globalToast, kind).mockImplementation((text: string) => void toasts.push(text))
  voice.sample = sample
  expect(await playVoiceSample({ provider: 'kokoro' })).toBe(false)
  expect(toasts).toEqual(told)
})
