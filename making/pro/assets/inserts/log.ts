import type { OutsideMedia, Slot } from '../types'
import { SOURCES, type SourceId } from './sources'

interface Told {
  /** What the web search says of the slot. */
  web: string
  source: SourceId | null
  media: OutsideMedia | null
  errors: readonly string[]
}

/** What became of a slot, in one line for people. */
export function slotLog({ name, query = '' }: Slot, { web, source, media, errors }: Told): string {
  const head = name ? `${name}: ` : ''
  if (source === 'webSearch' && web) return head + web
  const searched = web ? web.replace(/ → genommen:[\s\S]*$/, '') : `gesucht: „${query}“`
  if (media && source)
    return `${head}${searched} → genommen: „${media.title || query}“ (${SOURCES[source].label})`
  return `${head}${searched} → genommen: nichts${errors.length > 0 ? ` (${errors.join('; ')})` : ''}`
}
