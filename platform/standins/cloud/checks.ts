/** What is wrong with a value, in the words of whoever checks it; null for a good one. */
export type Check = (value: unknown) => string | null

export const text =
  ({ least = 1, most = Infinity } = {}): Check =>
  (value) => {
    if (typeof value !== 'string') return 'Input should be a valid string'
    if (value.length < least) return `String should have at least ${least} characters`
    return value.length > most ? `String should have at most ${most} characters` : null
  }

export const oneOf =
  (...values: unknown[]): Check =>
  (value) =>
    values.includes(value)
      ? null
      : `Input should be ${values.map((one) => JSON.stringify(one)).join(', ')}, not ${JSON.stringify(value)}`

export const number =
  (least: number, most: number, step = 0): Check =>
  (value) => {
    if (typeof value !== 'number' || Number.isNaN(value)) return 'Input should be a valid number'
    if (value < least || value > most) return `Input should be between ${least} and ${most}`
    return step && value % step ? `Input should be a multiple of ${step}` : null
  }

export const flag = oneOf(true, false)

/** A form has only words. */
export const inWords =
  (check: Check): Check =>
  (value) =>
    typeof value === 'string' ? check(JSON.parse(value)) : 'Input should be written as text'

export const file =
  (kind: RegExp, most = Infinity): Check =>
  (value) => {
    const { type, size = 0 } = (value ?? {}) as { type?: string; size?: number }
    if (type === undefined) return 'A file is expected'
    if (!kind.test(type)) return `Unsupported file type: ${type}`
    return size > most ? `File size too large. Got ${size}. Maximum is ${most}.` : null
  }

/** A web address, or a picture written as one. */
export const address =
  (most = Infinity): Check =>
  (value) => {
    if (typeof value !== 'string' || !/^(https?:|runway:|data:\w+\/[\w.+-]+;base64,)/.test(value))
      return 'Input should be a valid URL'
    return value.length > most ? `Data URIs have at most ${most} characters` : null
  }

/** Bare bytes, without the head of a data address. */
export const base64: Check = (value) =>
  typeof value === 'string' && /^[\w+/]+=*$/.test(value) ? null : 'Invalid base64 image'

/** Names that end in "?" may be left out. */
export type Fields = Readonly<Record<string, Check>>

export const record =
  (fields: Fields): Check =>
  (value) =>
    typeof value === 'object' && value !== null
      ? (faultIn(Object.entries(value), fields)?.message ?? null)
      : 'Input should be an object'

export const listOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.length > 0
      ? (value.map(check).find(Boolean) ?? null)
      : 'Input should be a list with something in it'

export interface Fault {
  field: string
  message: string
}

/** The first thing that a service would refuse: a name that it doesn't know, one that is missing, a wrong value. */
export function faultIn(given: readonly (readonly [string, unknown])[], fields: Fields): Fault | null {
  for (const [field, value] of given) {
    const check = fields[field] ?? fields[`${field}?`]
    const message = check ? check(value) : `Unknown parameter: '${field}'.`
    if (message) return { field, message: `${field}: ${message}` }
  }
  const missing = Object.keys(fields).find(
    (name) => !name.endsWith('?') && !given.some(([field]) => field === name),
  )
  return missing ? { field: missing, message: `${missing}: Field required` } : null
}
