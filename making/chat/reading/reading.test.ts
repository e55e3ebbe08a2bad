import { expect, test, vi } from 'vitest'
import type { ModelCallSuccess } from '@/common/models'
import { scriptedTransport } from '@/common/models/testing'
import { startLlm } from '@/platform/standins/llm'
import { readMessage } from '.'

const NOTHING = {
  want: 'talk',
  when: null,
  first: null,
  also: null,
  clip: null,
  scene: null,
  film: null,
  all: false,
  choice: null,
  about: null,
  seconds: null,
  language: null,
  format: null,
  music: null,
  subtitles: null,
  cuts: null,
  spoken: null,
  voice: null,
  kind: null,
  series: null,
  episode: null,
}

test.each([
  [
    { want: 'film', about: 'Wale', seconds: '60', language: 'EN', format: '9:16', music: 'none' },
    { want: 'film', about: 'Wale', seconds: 60, language: 'en', format: '9:16', music: '' },
  ],
  [
    String.raw`{"want": "film", "about": "$\lambda$ = 633 nm", "seconds": 90}`,
    { want: 'film', about: String.raw`$\lambda$ = 633 nm`, seconds: 90 },
  ],
  ['<think>Hm.</think>```json\n{"want": "clip", "clip": -1}\n```', { want: 'clip', clip: -1 }],
  // "was passiert wenn ich jetzt abbreche und was anderes will"
  [{ want: 'talk', when: 'instead' }, {}],
  // The message itself is no second wish.
  [{ want: 'film', first: 'Hallo', also: 'hallo' }, { want: 'film' }],
  // "Ja, ohne Musik", "nein, 30 Sekunden" and "yes, please"
  [
    { want: 'accept', music: 'none' },
    { want: 'reorder', music: '' },
  ],
  [
    { want: 'decline', seconds: 30 },
    { want: 'reorder', seconds: 30 },
  ],
  [
    { want: 'accept', language: 'en' },
    { want: 'accept', language: 'en' },
  ],
  // What nobody knows is left out, not guessed.
  [
    { want: 'film', format: 'round', kind: 'opera', seconds: -3, when: 'soon', subtitles: 'yes' },
    { want: 'film' },
  ],
])('the answer %j is read as %j', async (said, read) => {
  const { transport } = scriptedTransport(() => said)
  expect(await readMessage('Hallo', { place: 'empty' }, { transport })).toEqual({ ...NOTHING, ...read })
})

test.each(['Gerne! Ich mache dir ein Video.', { want: 'everything' }, '[]', { ok: false, status: 500 }])(
  'the answer %j says nothing',
  async (said) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const { transport } = scriptedTransport(() => said)
    expect(await readMessage('Hallo', { place: 'empty' }, { transport })).toBeNull()
  },
)

test('a late answer counts as none, and the model need not go on', async () => {
  const { transport, cancelled } = scriptedTransport(() => new Promise<string>(() => {}))
  expect(await readMessage('Hallo', { place: 'empty' }, { transport, withinMs: 20 })).toBeNull()
  expect(cancelled).toHaveLength(1)
})

test('the model hears what is there', async () => {
  const { transport, requests } = scriptedTransport(() => ({ want: 'answer', choice: 'Hafen' }))
  const state = { place: 'asked', question: 'Welcher Clip?', choices: ['Strand', 'Hafen'] } as const
  await readMessage('der mit den booten', state, { transport })
  const said = requests[0]!.messages[1]!.content
  expect(said).toContain('Welcher Clip? [Strand | Hafen]')
  expect(said).toContain('MESSAGE: der mit den booten')
  await readMessage(`Film: ${'Wale. '.repeat(3000)}Ohne Musik`, { place: 'empty' }, { transport })
  expect(requests[1]!.messages[1]!.content).toMatch(/MESSAGE: Film: .{1000,3000}Ohne Musik$/)
})

test('the model that stands in for tests knows the question by its instructions', async () => {
  const llm = await startLlm([{ reads: 'Bienen', text: '{"want": "talk"}' }, 'Dein Drehbuch.'])
  const transport = {
    async chatBlocking(request: object) {
      const answer = await fetch(`${llm.url}/v1/chat/completions`, {
        method: 'POST',
        body: JSON.stringify(request),
      })
      const { choices } = (await answer.json()) as { choices: { message: { content: string } }[] }
      return { ok: true, fullText: choices[0]!.message.content } as ModelCallSuccess
    },
    cancelBlocking() {},
  }
  const wants = async (text: string, place: 'empty' | 'film') =>
    (await readMessage(text, { place }, { transport }))?.want
  expect([
    await wants('Was fressen Bienen?', 'empty'),
    await wants('Wale', 'empty'),
    await wants('Wale', 'film'),
  ]).toEqual(['talk', 'film', 'talk'])
  await llm.close()
})
