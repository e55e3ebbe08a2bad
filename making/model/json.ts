import { jsonOrNull } from '@/common/basics'
import { closedJson, openIn } from '@/common/text'

/** The words of formulas that begin like a line break or a tab; people also go on with "u" in a new line. */
const FORMULA = String.raw`(?<=[\s"$({=+*/-]\\)n(?:u|abla|eq|eg|ot(?:in)?)(?![a-zA-Z])|r[a-zA-Z]|t(?:heta|au|imes|ilde|o|ext(?=\{))(?![a-zA-Z])`
const BACKSLASH = new RegExp(String.raw`\\(["\\/]|u[\da-fA-F]{4}|(?!${FORMULA})[nrt])?`, 'g')

/** JSON by a model, which copies formulas as they stand. */
export const withFormulas = (json: string): string =>
  json.replace(BACKSLASH, (all, isEscape) => (isEscape ? all : '\\\\'))

/** The JSON in a model's text: a fenced block, the stretch between braces, or all of it. */
export function extractModelJson(given: unknown): unknown {
  if (typeof given !== 'string' || !given) return null
  const text = withFormulas(given)
  const fenced = /```(?:json)?[ \t]*\r?\n([\s\S]*?)```/i.exec(text)?.[1]
  const from = text.indexOf('{')
  const to = text.lastIndexOf('}')
  const braces = from >= 0 && to > from ? text.slice(from, to + 1) : undefined
  return jsonOrNull(fenced) ?? jsonOrNull(braces) ?? jsonOrNull(text)
}

/** Closes an answer that was cut off, after its last complete element. */
export function repairTruncatedJson(text: unknown): unknown {
  if (typeof text !== 'string' || !text.includes('{')) return null
  const json = withFormulas(text.slice(text.indexOf('{')))
  const { open, lastEnd } = openIn(json)
  return open.length > 0 && lastEnd >= 0 ? jsonOrNull(closedJson(json.slice(0, lastEnd + 1))) : null
}

export const parseModelJson = (text: unknown): unknown => extractModelJson(text) ?? repairTruncatedJson(text)
