import { createListeners } from '@/common/store'

/** What was wrong when each property's custom code last ran, by clip and property. */
const errors = new Map<string, string>()
const listeners = createListeners()
let isTold = true

const keyOf = (layerId: string, property: string) => `${layerId}:${property}`

/** Code runs while a page is drawn, so whoever shows its errors hears of them afterwards. */
function tell() {
  if (!isTold) return
  isTold = false
  queueMicrotask(() => {
    isTold = true
    listeners.tell()
  })
}

export function noteExpressionError(layerId: string, property: string, message: string | null) {
  const key = keyOf(layerId, property)
  if ((errors.get(key) ?? null) === message) return
  if (message === null) errors.delete(key)
  else errors.set(key, message)
  tell()
}

export const expressionErrorOf = (layerId: string, property: string): string | null =>
  errors.get(keyOf(layerId, property)) ?? null

export const onExpressionErrors = listeners.subscribe

/** Property → what is wrong with its custom code. */
export function expressionErrorsFor(layerId: string): Map<string, string> {
  const prefix = keyOf(layerId, '')
  return new Map(
    [...errors].flatMap(([key, message]) =>
      key.startsWith(prefix) ? [[key.slice(prefix.length), message]] : [],
    ),
  )
}
