import {
  deadCharacters,
  lostPlacesAndObjects,
  normalizeProjectDetails,
  type ProjectDetails,
  projectDetailsForPrompt,
} from '@/common/details'

/** The facts of a project folder at the head of a question: what is true, and who can't come back. */
export function detailsCanonBlock(
  details: ProjectDetails | null | undefined,
  { maxChars = 12_000 }: { maxChars?: number } = {},
): string {
  if (!details) return ''
  const canon = normalizeProjectDetails(details)
  const { period, year, language, rules } = canon.world
  const dead = deadCharacters(canon).map(
    ({ name, status }) => name + (status.since ? ` (since episode ${status.since})` : ''),
  )
  const lost = lostPlacesAndObjects(canon).map(({ name, status }) => `${name} (${status.state})`)
  const lines = [
    "PROJECT DETAILS — the facts of this project folder. Everything in them is TRUE for this video: keep every character's look, nature, knowledge, skills and way of speaking; keep the time period, the place, the technology and the language exactly as written; continue from what has happened.",
    period && `- The story takes place in: ${period}${year && ` (${year})`}. Nothing from a later time.`,
    language.name && `- Spoken language: ${language.name}${language.register && ` — ${language.register}`}.`,
    dead.length > 0 &&
      `- DEAD — never alive or speaking again (only in a memory, a grave, a picture): ${dead.join(', ')}.`,
    lost.length > 0 && `- DESTROYED / LOST — they appear only as they are now: ${lost.join(', ')}.`,
    rules.length > 0 && `- World rules: ${rules.join(' ')}`,
  ]
  return [...lines.filter(Boolean), '', projectDetailsForPrompt(canon, { maxChars })].join('\n')
}
