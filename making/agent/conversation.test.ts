import { expect, test } from 'vitest'
import { trimAgentConversation } from './conversation'
import { runScript } from './testing'
import type { ChatMessage } from './types'

/** A wish that took the assistant a look and a change. */
const wish = (text: string, index: number): ChatMessage[] => [
  { role: 'user', content: text },
  ...['list_state', 'set_title'].flatMap((name): ChatMessage[] => {
    const id = `${name}${index}`
    return [
      { role: 'assistant', content: '', tool_calls: [{ id, function: { name, arguments: '{}' } }] },
      { role: 'tool', tool_call_id: id, content: 'x'.repeat(3000) },
    ]
  }),
  { role: 'assistant', content: `Erledigt: ${text}. ${'Gern geschehen. '.repeat(50)}` },
]

test('what somebody has said once holds on after many other wishes, which stay answered', () => {
  let conversation: ChatMessage[] = []
  const wishes = ['Alle Titel immer in Gelb', ...Array.from({ length: 30 }, (_, index) => `Titel ${index}`)]
  // Each request goes on from what is left of those before it.
  for (const [index, text] of wishes.entries())
    conversation = trimAgentConversation([...conversation, ...wish(text, index)])
  const said = conversation.filter(({ role }) => role === 'user').map(({ content }) => content)
  expect(said).toEqual(wishes)
  expect(conversation.filter(({ content }) => String(content).startsWith('Erledigt'))).toHaveLength(31)
  expect(JSON.stringify(conversation).length).toBeLessThan(25_000)
})

test.each([
  [true, 1, []],
  [true, 1, wish('Titel dazu', 0)],
  [false, 2, wish('Titel dazu', 0)],
])(
  'a message that was read as talk (%s) is answered by asking the model %i times',
  async (isTalk, times, conversation) => {
    const { requests, result } = await runScript(['Zwölf Sekunden.', 'Zwölf Sekunden lang.'], {
      conversation,
      isTalk,
    })
    expect([requests.length, result.kind]).toEqual([times, 'final'])
  },
)
