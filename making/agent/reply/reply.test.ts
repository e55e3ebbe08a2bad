/*
 * Runs answers through parseModelReply, from whole and broken blocks to native calls, and compares
 * the calls and the text that remain. Each row holds a title, the full text, the native calls or
 * null, the expected calls and the expected text.
 */
import { expect, test } from 'vitest'
import { parseModelReply } from '.'
import { newToolCallId } from './ids'

const split = { name: 'split_clip', input: { clipId: 'a', splitTime: 2 } }
/**
 * Reads back as the call in "split". Rows bend it to their case: slice(0, -1) takes off the outer
 * brace, and replace puts the arguments under another key.
 */
const json = '{"name":"split_clip","arguments":{"clipId":"a","splitTime":2}}'
/**
 * The empty arguments have to become an empty input without a parseError, and the id has to stay.
 */
const native = [{ id: 'n1', type: 'function', function: { name: 'list_state', arguments: '' } }]

test.each<[string, string, Record<string, unknown>[] | null, object[], string]>([
  ['a block without its last brace and end tag', `<tool_call>${json.slice(0, -1)}`, null, [split], ''],
  [
    'two blocks between words',
    `Ok. <tool_call>${json}</tool_call> <TOOL_CALL> ${json} </TOOL_CALL>`,
    null,
    [split, split],
    'Ok.',
  ],
  [
    'a readable block beside a broken one',
    `<tool_call>?</tool_call><tool_call>${json}</tool_call>`,
    null,
    [split],
    '',
  ],
  [
    'only broken blocks',
    '<tool_call>?</tool_call>',
    null,
    [{ name: '', parseError: 'tool_call block was not {name, arguments}' }],
    '',
  ],
  [
    'a bare fenced object',
    `\`\`\`json\n${json.replace('arguments', 'parameters')}\n\`\`\``,
    null,
    [split],
    '',
  ],
  ['an object inside of words', `Ich würde ${json} rufen.`, null, [], `Ich würde ${json} rufen.`],
  [
    'native calls, which win over text',
    `<tool_call>${json}`,
    native,
    [{ id: 'n1', name: 'list_state', input: {} }],
    `<tool_call>${json}`,
  ],
  ['native calls without names, which are none', json, [{ function: { name: ' ' } }], [split], ''],
  [
    'a list as arguments',
    '',
    [{ name: 'x', arguments: '[1,2]' }],
    [{ input: {}, parseError: 'arguments were not a JSON object' }],
    '',
  ],
  [
    'a number as arguments',
    '',
    [{ name: 'x', arguments: 5 }],
    [{ input: {}, parseError: 'arguments were number' }],
    '',
  ],
])('reads %s', (_, fullText, toolCalls, calls, text) => {
  const reply = parseModelReply({ fullText, toolCalls })
  expect(reply.text).toBe(text)
  // Rows leave out the ids that are made anew, since these hold the time and differ from run to
  // run; toMatchObject passes over fields that a row doesn't name.
  expect(reply.calls).toHaveLength(calls.length)
  expect(reply.calls).toMatchObject(calls)
})

// Both ids are usually made within one millisecond, so it is the counter that keeps them apart.
test('no two calls share an id', () => expect(newToolCallId()).not.toBe(newToolCallId()))
