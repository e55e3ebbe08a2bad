import { storedJson, storeJson } from '@/common/basics'

const KEY = 'vdm2_record_index'

const read = () => storedJson<Record<string, unknown>>(KEY) ?? {}

export function indexedRecord(key: string): string | null {
  const path = read()[key]
  return typeof path === 'string' && path ? path : null
}

/** The file whose latest record lies there. */
export const keyOfRecord = (path: string) => Object.entries(read()).find(([, own]) => own === path)?.[0]

export function indexRecord(key: string, path: string): void {
  // Without it the next analysis only takes longer.
  storeJson(KEY, { ...read(), [key]: path })
}
