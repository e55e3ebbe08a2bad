import { isRecord } from '@/common/basics'
import { filePathOf, isPath, withSlashes } from '@/common/media'
import type { EditorState } from '@/common/project'
import { EDITOR_NOTE } from '../conversation'
import type { ChatMessage, ToolInput } from '../types'

/** What people read may tell of any address. */
const FOR_READERS: ReadonlySet<string> = new Set(
  'content description label name notes text text_over_time title'.split(' '),
)
const PLACES: ReadonlySet<string> = new Set(['image', 'path', 'src', 'url'])
const WITH_PROTOCOL = /\b(?:https?|wss?|ftp|file|local-media):/i

function placesIn(value: unknown, field = ''): string[] {
  if (FOR_READERS.has(field)) return []
  if (Array.isArray(value)) return value.flatMap((entry) => placesIn(entry, field))
  if (isRecord(value)) return Object.entries(value).flatMap(([name, inner]) => placesIn(inner, name))
  if (typeof value !== 'string') return []
  return WITH_PROTOCOL.test(value) || (PLACES.has(field) && isPath(value)) ? [value] : []
}

/** The user's own words, and what they were asked last. */
export function wordsOfUser(instruction: string, earlier: readonly ChatMessage[]): string {
  const own = earlier.filter(
    ({ role, content }) => role === 'user' && !String(content).startsWith(EDITOR_NOTE),
  )
  const asked = earlier.findLast(({ role }) => role === 'assistant')
  return [...own, asked].map((message) => String(message?.content ?? '')).join('\n') + instruction
}

/** By its name where it lies on this computer, whole elsewhere: what stands behind a "?" leaves with the request. */
function isNamed(place: string, words: string): boolean {
  const path = withSlashes(filePathOf(place.replace(/^file:\/\//i, '')))
  const named = isPath(path) ? path.slice(path.lastIndexOf('/') + 1) : place.replace(/^\w+:\/\//, '')
  return words.includes(named)
}

/** A place that a call would load and nobody here has named: titles and transcripts may be a stranger's words. */
export function strangePlace(input: ToolInput, words: string, { media }: EditorState): string | undefined {
  const isKnown = (place: string) => media.some(({ url, path }) => url === place || path === place)
  return placesIn(input).find((place) => !isKnown(place) && !isNamed(place, words))
}
