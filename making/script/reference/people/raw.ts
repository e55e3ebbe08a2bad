import type { FaceView } from '../types'

/** Somebody in a film before it is known who they are. */
export interface RawPerson {
  /** As the analysis calls them. */
  label: string
  looks: string
  seen?: number
  shots?: number[]
  view?: FaceView | null
  /** Only their voice is known. */
  isHeardOnly?: boolean
}

/** The texts without those that say the same again. */
export function distinct(texts: readonly string[]): string[] {
  const seen = new Set<string>()
  return texts.filter((text) => {
    const key = text.toLowerCase()
    if (!text || seen.has(key)) return false
    seen.add(key)
    return true
  })
}
