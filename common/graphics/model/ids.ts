import { generateId, isSeeded } from '@/common/basics'

let made = 0

const random36 = () => Math.floor(Math.random() * 2147483647).toString(36)

/** Unique wherever graphics are made, so that documents can be merged and copied into each other. */
export function makeGraphicId(prefix: string): string {
  if (isSeeded()) return generateId(prefix)
  // Pages of a plain address have no `randomUUID`.
  if (typeof globalThis.crypto?.randomUUID === 'function') return `${prefix}_${crypto.randomUUID()}`
  made += 1
  return `${prefix}_${Date.now().toString(36)}-${made.toString(36)}-${random36()}${random36()}`
}
