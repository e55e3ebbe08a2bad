import { jsonOrNull } from '@/common/basics'
import { closedJson, openIn } from '@/common/text'

/** The JSON in a model's text: a fenced block, the stretch between braces, or all of it. */
export function extractModelJson(text: unknown): unknown {
  if (typeof text !== 'string' || !text) return null
  const fenced = /```(?:json)?[ \t]*\r?\n([\s\S]*?)```/i.exec(text)?.[1]
  const from = text.indexOf('{')
  const to = text.lastIndexOf('}')
  const braces = from >= 0 && to > from ? text.slice(from, to + 1) : undefined
  // "\lambda" is no JSON, but models copy formulas as they stand.
  const escaped = braces?.replace(/\\(["\\/bfnrtu])|\\/g, (all, isKnown) => (isKnown ? all : '\\\\'))
  return jsonOrNull(fenced) ?? jsonOrNull(braces) ?? jsonOrNull(text) ?? jsonOrNull(escaped)
}

/** Closes an answer that was cut off, after its last complete element. */
export function repairTruncatedJson(text: unknown): unknown {
  if (typeof text !== 'string' || !text.includes('{')) return null
  const json = text.slice(text.indexOf('{'))
  const { open, lastEnd } = openIn(json)
  return open.length > 0 && lastEnd >= 0 ? jsonOrNull(closedJson(json.slice(0, lastEnd + 1))) : null
}

export const parseModelJson = (text: unknown): unknown => extractModelJson(text) ?? repairTruncatedJson(text)
