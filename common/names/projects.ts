import { oneLine } from '@/common/basics'
import { withoutThoughts } from '@/common/models'
import { firstFreeName } from './free'
import { asFolderName } from './rules'

/** A request without what no folder's name may hold. */
const plain = (text: string) => oneLine(text.replace(/[<>:"/\\|?*]+/g, ' ')).replace(/^[. ]+/, '')

const MOST_LETTERS = 40

/** Cut to what fits into a list, with "…" where something is missing. Half an emoji would be no letter. */
export const shortName = (text: string): string =>
  text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS).replace(/[\uD800-\uDBFF]$/, '')}…` : text

export function uniqueProjectName(
  name: string | null | undefined,
  existing: readonly string[],
  { now = Date.now() } = {},
): string {
  const base = name?.trim() || 'Projekt'
  const taken = new Set(existing.map((other) => other.trim()))
  const free = firstFreeName(base, (candidate) => taken.has(candidate), { lastResort: String(now) })
  return free === `${base} (${now})` ? `${base} ${now}` : free
}

interface Listing {
  projects?: readonly { name?: string | null; projectName?: string | null; path?: string | null }[]
}

export const namesFromListing = (listing?: Listing | null): string[] =>
  (listing?.projects ?? []).map(({ name, projectName }) => name || projectName || '').filter(Boolean)

/** What a new project can't be called: a renamed project's folder keeps its first name. */
export const takenNames = (listing?: Listing | null): string[] => [
  ...namesFromListing(listing),
  ...(listing?.projects ?? []).flatMap(({ path }) => path?.split(/[\\/]/).at(-1) || []),
]

/** Whether a name is only the request, cut short, as an automatic name is. */
export function isPromptName(name: string | null | undefined, request: string | null | undefined): boolean {
  const wanted = shortName(plain(request ?? ''))
  return wanted !== '' && (name ?? '').trim().replace(/ \(\d+\)$/, '') === wanted
}

const INSTRUCTION_OPENER =
  /^(?:(?:please|bitte)\s+)?(?:i want (?:that )?you (?:to )?)?(?:edit|make|create|cut|mach|erstelle|schneide|bearbeite)\s+(?:the|this|my|an|a|das|den|dieses|mein\w*|ein\w*)\s+(?:video|clip|film)\b\s*(?:(?:so that|so|that|where|wo|dass|damit|,)\s+)?/i
const AROUND = /^["'„“”«»*`]+|["'„“”«»*`]+$/g

export function cleanTitle(text: string | null | undefined): string {
  const lines = withoutThoughts(text ?? '').split('\n')
  const first = lines.map((line) => line.trim()).find(Boolean) ?? ''
  return oneLine(
    first
      .replace(/^(?:project ?name|projektname|name|title|titel)\s*:\s*/i, '')
      .replace(AROUND, '')
      .replace(INSTRUCTION_OPENER, '')
      .replace(/[<>:"/\\|?*]+/g, '-'),
  )
    .replace(/[.。]+$/, '')
    .trim()
}

interface FirstNameOptions {
  title?: string | null
  prompt?: string | null
  existing?: readonly string[]
  fileNames?: readonly string[]
}

/** What a project is called until a better title is known. */
export function provisionalProjectName(options: FirstNameOptions): string {
  const { title, prompt, existing = [], fileNames = [] } = options
  const file = fileNames.find((name) => name.trim())?.replace(/\.[a-z0-9]{2,5}$/i, '')
  const fallback = shortName(plain(prompt?.trim() || file || ''))
  return uniqueProjectName(asFolderName(cleanTitle(title)) || fallback || 'Neues Projekt', existing)
}
