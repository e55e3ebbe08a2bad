/*
 * Turns the arguments of a tool call into an input record; what can't be read gives an empty input
 * with a parseError beside it, so bad JSON from a model doesn't throw.
 */
import { isRecord, messageOf } from '@/common/basics'
import { withFormulas } from '@/making/model'
import type { ParsedToolCall } from '../types'

/** The arguments of a call, which come as a record or as its JSON text. */
export function parseToolArguments(given: unknown): Pick<ParsedToolCall, 'input' | 'parseError'> {
  if (given === null || given === undefined) return { input: {} }
  if (typeof given === 'object') return { input: given }
  if (typeof given !== 'string') return { input: {}, parseError: `arguments were ${typeof given}` }
  // Blank text means no arguments; JSON.parse would throw on it.
  if (!given.trim()) return { input: {} }
  try {
    const value: unknown = JSON.parse(withFormulas(given))
    return isRecord(value) ? { input: value } : { input: {}, parseError: 'arguments were not a JSON object' }
  } catch (error) {
    return { input: {}, parseError: `arguments were not valid JSON: ${messageOf(error)}` }
  }
}
