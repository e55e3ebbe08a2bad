/** An edit makes new records on the way to what it changes, and leaves all others as they are. */
const texts = new WeakMap<object, string | undefined>()

function knownText(value: object): string | undefined {
  if (!texts.has(value)) texts.set(value, JSON.stringify(value))
  return texts.get(value)
}

/**
 * What `JSON.stringify` says of a state that is never changed in place, at the cost of what is new in it. Records
 * this deep are written once.
 */
export function workText(value: unknown, depth: number): string | undefined {
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  if (depth === 0 || 'toJSON' in value) return knownText(value)
  if (Array.isArray(value)) return `[${value.map((item) => workText(item, depth - 1) ?? 'null').join()}]`
  const members = Object.entries(value).flatMap(([name, member]) => {
    const text = workText(member, depth - 1)
    return text === undefined ? [] : [`${JSON.stringify(name)}:${text}`]
  })
  return `{${members.join()}}`
}
