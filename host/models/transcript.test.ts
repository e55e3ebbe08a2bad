/*
 * Checks what the transcript writes for a call, when it starts its file over and that a failing
 * disk stays unnoticed. `record` replaces the file by a string, so no test touches the disk.
 */
import { expect, it } from 'vitest'
import { createTranscript, type ModelCall } from './transcript'

function record(call: ModelCall, size = 0, maxChars?: number) {
  let text = 'old\n'
  const transcript = createTranscript({
    file: 'f',
    maxBytes: 100,
    maxChars,
    size: () => size,
    append: (_path, more) => {
      text += more
    },
    write: (_path, whole) => {
      text = whole
    },
  })
  transcript.append(call)
  // One call added to 'old' splits into three parts: 'old', the entry and the empty rest after the
  // last line break.
  return text.split('\n')
}

it('keeps the last question, the start of the instructions and the answer, cut where they are long', () => {
  const [, line] = record(
    {
      requestId: 'r',
      model: 'm',
      messages: [
        { role: 'system', content: 's'.repeat(5000) },
        { role: 'user', content: 'first' },
        { role: 'assistant', content: 'a' },
        { role: 'user', content: [{ text: 'part' }] },
      ],
      fullText: 'x'.repeat(1001),
    },
    0,
    1000,
  )
  const entry = JSON.parse(line!)
  expect(entry).toEqual({
    t: expect.stringMatching(/Z$/),
    requestId: 'r',
    model: 'm',
    msgCount: 4,
    system: 's'.repeat(400),
    ask: '[{"text":"part"}]',
    reply: `${'x'.repeat(1000)}…[+1 chars]`,
  })
  expect(JSON.parse(record({ error: 'oops' })[1]!)).toMatchObject({ error: 'oops', ask: '', msgCount: 0 })
})

it('starts over past its size, and never breaks a call', () => {
  // Exactly 100 bytes is still within the limit. At 101 the old text is wiped first, which leaves
  // the entry and the empty rest.
  expect(record({}, 100)).toHaveLength(3)
  expect(record({}, 101)).toHaveLength(2)
  const broken = () => {
    throw new Error('disk full')
  }
  // Passing means only that neither call throws.
  createTranscript({ file: 'f', append: broken, size: () => 0 }).append({})
  createTranscript({ file: '', append: broken }).append({})
})
