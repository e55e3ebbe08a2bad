import { isRecord } from '@/common/basics'

const KEY = 'vdm2_record_index'

function read(): Record<string, unknown> {
  try {
    const index: unknown = JSON.parse(localStorage.getItem(KEY) ?? '{}')
    return isRecord(index) ? index : {}
  } catch {
    return {}
  }
}

/** Where the latest record of a file lies. */
export function indexedRecord(key: string): string | null {
  const path = read()[key]
  return typeof path === 'string' && path ? path : null
}

/** The file whose latest record lies there. */
export const keyOfRecord = (path: string) => Object.entries(read()).find(([, own]) => own === path)?.[0]

export function indexRecord(key: string, path: string): void {
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...read(), [key]: path }))
  } catch {
    // Without it the next analysis only takes longer.
  }
}
