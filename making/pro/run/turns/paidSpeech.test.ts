import { expect, test, vi } from 'vitest'
import type { SpeechOptions, TtsService } from '@/making/voices'
import { withKeptSpeech } from './paidSpeech'

test('a line that was paid for is not paid for again, unless its voice changes', async () => {
  const files = new Map<string, Uint8Array>()
  vi.stubGlobal('desktopApi', {
    system: { getPath: async () => '/data' },
    fs: {
      async readFile(path: string) {
        const data = files.get(path)
        return data ? { success: true, data } : { success: false, error: 'gone' }
      },
      async writeFile(path: string, data: ArrayBuffer) {
        // Where runs stood, only the host reads and writes.
        if (path.startsWith('/data/pro-runs/')) return { success: false, error: 'Access denied' }
        files.set(path, new Uint8Array(data))
        return { success: true }
      },
    },
  })
  const speak = vi.fn(
    async (text: string, { voiceId }: SpeechOptions = {}) => new Blob([text, voiceId ?? '']),
  )
  const tts = withKeptSpeech({ provider: 'openai', speak } as unknown as TtsService)
  const spoken = async (options: SpeechOptions) => (await tts.speak('Ahoi ', options)).text()
  const lines = [{ voiceId: 'echo' }, { voiceId: 'echo' }, { voiceId: 'nova' }]
  const paid = []
  for (const line of lines) paid.push(await spoken({ provider: 'openai', ...line }))
  expect(paid).toEqual(['Ahoi echo', 'Ahoi echo', 'Ahoi nova'])
  expect(speak).toHaveBeenCalledTimes(2)
  for (let take = 0; take < 2; take++) await spoken({ provider: 'piper', voiceId: 'thorsten' })
  expect([speak.mock.calls.length, files.size]).toEqual([4, 2])
})
