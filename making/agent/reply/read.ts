/*
 * Reads the tool calls out of a model's answer, together with the text that is left for people.
 * Calls that came as a list of their own are normalized first; only when none of them has a name
 * is the text searched for tool_call blocks, and then for a bare JSON object. Faults in a call
 * travel along as its parseError instead of being thrown.
 */
import { isRecord, messageOf, textIn } from '@/common/basics'
import type { ModelCallSuccess } from '@/common/models'
import { extractModelJson, withFormulas } from '@/making/model'
import type { ParsedToolCall } from '../types'
import { newToolCallId } from './ids'

/** The arguments of a call, which come as a record or as its JSON text. */
function parseToolArguments(given: unknown): Pick<ParsedToolCall, 'input' | 'parseError'> {
  if (given === null || given === undefined) return { input: {} }
  if (typeof given === 'object') return { input: given }
  if (typeof given !== 'string') return { input: {}, parseError: `arguments were ${typeof given}` }
  if (!given.trim()) return { input: {} }
  try {
    const value: unknown = JSON.parse(withFormulas(given))
    return isRecord(value) ? { input: value } : { input: {}, parseError: 'arguments were not a JSON object' }
  } catch (error) {
    return { input: {}, parseError: `arguments were not valid JSON: ${messageOf(error)}` }
  }
}

/** Calls as the server took them out of the answer; entries without a name are none. */
const normalizeNativeToolCalls = (list: readonly unknown[]): ParsedToolCall[] =>
  list.filter(isRecord).flatMap((entry) => {
    // The name and arguments may lie under "function" or directly in the entry.
    const called = isRecord(entry.function) ? entry.function : entry
    const name = textIn(called.name)
    if (!name) return []
    const id = typeof entry.id === 'string' && entry.id ? entry.id : newToolCallId()
    return [{ id, name, ...parseToolArguments(called.arguments) }]
  })

function toolCallFromObject(value: unknown): ParsedToolCall | null {
  if (!isRecord(value) || !textIn(value.name)) return null
  // Only null and undefined fall through to the next key, so an empty text under "arguments" still
  // wins over "input".
  const given = value.arguments ?? value.input ?? value.parameters
  return { id: newToolCallId(), name: textIn(value.name), ...parseToolArguments(given) }
}

/**
 * The content ends at the closing tag or, if that is missing, at the end of the whole text, so an
 * answer that was cut off still gives its last block.
 */
const BLOCK = /<tool_call>\s*([\s\S]*?)\s*(?:<\/tool_call>|$)/gi

/**
 * A second try adds one brace. What still gives no named call becomes one with an empty name, so
 * that the block leaves a trace.
 */
const readBlock = (content: string): ParsedToolCall =>
  // Small models lose the last brace.
  toolCallFromObject(extractModelJson(content) ?? extractModelJson(`${content}}`)) ?? {
    id: newToolCallId(),
    name: '',
    input: {},
    parseError: 'tool_call block was not {name, arguments}',
  }

function parseTextToolCalls(text: unknown) {
  if (typeof text !== 'string' || !text) return { calls: [], text: '' }
  const blocks = [...text.matchAll(BLOCK)]
  if (blocks.length > 0) {
    const calls = blocks.map(([, content]) => readBlock(content!))
    // One named call is enough to drop the nameless ones; if all are nameless they stay, for their
    // parseError is all there is to report.
    const named = calls.filter(({ name }) => name)
    return { calls: named.length > 0 ? named : calls, text: text.replace(BLOCK, '').trim() }
  }
  const bare = text
    .replace(/^```[a-z]*[ \t]*(?:\r?\n)?/i, '')
    .replace(/(?:\r?\n)?```$/, '')
    .trim()
  // The object must be the whole answer. JSON between words is talk about a call and stays text.
  const call = /^\{[\s\S]*\}$/.test(bare) ? toolCallFromObject(extractModelJson(bare)) : null
  return call ? { calls: [call], text: '' } : { calls: [], text }
}

/** The calls of an answer; those that the server read win over what stands in the text. */
export function parseModelReply({ toolCalls, fullText }: Pick<ModelCallSuccess, 'toolCalls' | 'fullText'>) {
  const calls = Array.isArray(toolCalls) ? normalizeNativeToolCalls(toolCalls) : []
  if (calls.length > 0) return { calls, text: typeof fullText === 'string' ? fullText : '' }
  return parseTextToolCalls(fullText)
}
