/*
 * Checks the scripted language model over real HTTP: a test starts a server with its own script,
 * asks it with `fetch` and compares what comes back. The server sits in one shared variable, which
 * has to be set in each test because the hook closes it afterwards. Covered are the forms of an
 * answer, streams, the order in which entries are used up, and clients that hang up.
 */
import { afterEach, expect, it } from 'vitest'
import { OUT_OF_MEMORY, type ScriptEntry, type ScriptedLlm, startLlm } from '.'

let llm: ScriptedLlm
afterEach(() => llm.close())

/**
 * The given body is spread last, so a test can replace the message or add options such as
 * `stream`.
 */
const ask = (body: object = {}, signal?: AbortSignal) =>
  fetch(`${llm.url}/v1/chat/completions`, {
    method: 'POST',
    body: JSON.stringify({ model: 'm', messages: [{ role: 'user', content: 'Hallo' }], ...body }),
    signal,
  })

const call = { name: 'add_clip', arguments: { track: 1 } }

// Each row holds a name, the script's entry and the part of the choice that matters;
// `toMatchObject` lets further fields pass.
it.each<[string, ScriptEntry, object]>([
  ['text', 'Guten Tag', { message: { content: 'Guten Tag' }, finish_reason: 'stop' }],
  ['a text that was cut', { text: 'Gu', finishReason: 'length' }, { finish_reason: 'length' }],
  [
    'native calls',
    { calls: [call] },
    {
      message: { content: null, tool_calls: [{ function: { name: 'add_clip', arguments: '{"track":1}' } }] },
      finish_reason: 'tool_calls',
    },
  ],
  [
    'calls in tags',
    { calls: [call], callsAs: 'tag' },
    { message: { content: '<tool_call>{"name":"add_clip","arguments":{"track":1}}</tool_call>' } },
  ],
  [
    'a call as bare JSON',
    { calls: [call], callsAs: 'json' },
    { message: { content: '{"name":"add_clip","arguments":{"track":1}}' } },
  ],
])('answers %s', async (_name, entry, choice) => {
  llm = await startLlm([entry])
  const { choices } = (await (await ask()).json()) as { choices: object[] }
  expect(choices[0]).toMatchObject(choice)
})

it('streams text in pieces, and breaks off where the script says so', async () => {
  // Entries are used up one per request, so the whole stream has to be asked for before the broken
  // one.
  llm = await startLlm([
    { text: 'Guten Tag', pieceLength: 5 },
    { text: 'Guten Tag', breakAfter: 200 },
  ])
  const whole = await (await ask({ stream: true })).text()
  // Nine letters in pieces of five give two frames. The first frame carries just the role and
  // doesn't match.
  expect(whole.match(/"content":"[^"]*"/g)).toEqual(['"content":"Guten"', '"content":" Tag"'])
  expect(whole).toContain('data: [DONE]\n\n')
  // The head may arrive well before the break, so reading the text belongs to the promise that
  // must fail.
  await expect(ask({ stream: true }).then((answer) => answer.text())).rejects.toThrow()
})

it('answers in order, by what was asked, and says when nothing is left', async () => {
  // The entry for titles has one use left at the end, yet doesn't serve "Hallo"; that is why the
  // last request finds nothing.
  llm = await startLlm([{ when: 'Titel', text: 'T', times: 2 }, 'first', OUT_OF_MEMORY])
  const about = (content: string) => ask({ messages: [{ role: 'user', content }] })
  expect(await (await about('Ein Titel?')).text()).toContain('"content":"T"')
  expect(await (await about('Hallo')).text()).toContain('first')
  const refusal = await about('Hallo')
  expect([refusal.status, await refusal.text()]).toEqual([500, expect.stringContaining('out of memory')])
  expect(await (await about('Hallo')).text()).toContain('no answer left for: Hallo')
  // Refusals and the lack of an answer count as answered too.
  expect(llm.requests.map(({ end }) => end)).toEqual(Array(4).fill('answered'))
})

it('sees who gives up', async () => {
  // The wait is far longer than the client's 200 ms, so no answer can come first.
  llm = await startLlm([{ waitMs: 30_000 }])
  await expect(ask({}, AbortSignal.timeout(200))).rejects.toThrow()
  // Polled, because the client's error may come before the server notices the closed connection.
  await expect.poll(() => llm.requests[0]?.end, { timeout: 60_000 }).toBe('given up')
})
