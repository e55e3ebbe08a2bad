import { uniqueProjectName } from '@/common/names'

const LETTERS = 80

/** A name for a project that a run makes: usable as a folder, and taken by no other project. */
export function uniqueName(wished: string | null | undefined, existing: readonly string[] = []): string {
  const clean = (wished ?? '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they come with pasted text
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    // A dot in front would hide it.
    .replace(/^[. ]+/, '')
    .slice(0, LETTERS)
    .trim()
  return uniqueProjectName(clean || 'KI-Schnitt', existing)
}
