import type { TimelineState } from './timelineFile'

/** Down to each clip, or to each layer of a graphic. */
const TIMELINE_DEPTH = 4
const GRAPHIC_DEPTH = 7
/** Each is like a timeline: written as a whole, every step within one would keep a text of all its clips. */
const COMPOSITIONS_DEPTH = TIMELINE_DEPTH + 1

/** An edit makes new records on the way to what it changes, and leaves all others as they are. */
const texts = new WeakMap<object, string | undefined>()

/** What `JSON.stringify` says of a record that is never changed in place, written once. */
export function knownText(value: object): string | undefined {
  if (!texts.has(value)) texts.set(value, JSON.stringify(value))
  return texts.get(value)
}

/**
 * What `JSON.stringify` says of a state that is never changed in place, at the cost of what is new in it. Records
 * this deep are written once, each as a piece of its own.
 */
export function jsonPieces(value: object, depth: number): string[] {
  const pieces: string[] = []
  let between = ''
  /** Answers whether there is anything to say of the value. */
  const add = (member: unknown, left: number, before: string): boolean => {
    const isRecord = typeof member === 'object' && member !== null
    if (!isRecord || left === 0 || 'toJSON' in member) {
      const text = isRecord ? knownText(member) : JSON.stringify(member)
      if (text === undefined) return false
      between += before
      if (isRecord) {
        pieces.push(between, text)
        between = ''
      } else between += text
      return true
    }
    if (Array.isArray(member)) {
      between += `${before}[`
      member.forEach((item, index) => {
        const comma = index > 0 ? ',' : ''
        if (!add(item, left - 1, comma)) between += `${comma}null`
      })
      between += ']'
      return true
    }
    between += `${before}{`
    let comma = ''
    for (const [name, item] of Object.entries(member)) {
      const within = name === 'compositions' ? COMPOSITIONS_DEPTH : left - 1
      if (add(item, within, `${comma}${JSON.stringify(name)}:`)) comma = ','
    }
    between += '}'
    return true
  }
  add(value, depth, '')
  return [...pieces, between]
}

/** The text of a project's timeline file as the editor hands it over. */
export const workPieces = (timeline: TimelineState): string[] =>
  jsonPieces(timeline, timeline.editorExtensions?.graphicDocument ? GRAPHIC_DEPTH : TIMELINE_DEPTH)
