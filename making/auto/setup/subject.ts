import type { AutoBrief } from '../brief'
import type { ReferenceStyle } from '../records'
import type { AskJson } from '../transport'
import { wishedEpisode } from './episode'

const SYSTEM =
  'Somebody orders a film and gives another film as its reference. Say whether the order names people, a story or a subject of its own, so that the reference only shows how the film is to be made. It does not when the film is to tell what happens in the reference: again, shorter, changed, from there on, or with others in the same roles. Where the order names no subject, it is that of the reference. What is said later replaces what it contradicts. Answer as JSON: {"ownSubject": boolean}'
const LETTERS_TOLD = 1500

/** Whoever orders a film about something else wants it made like the reference, and not its story. */
export async function hasOwnSubject(
  order: Pick<AutoBrief, 'prompt' | 'reading'>,
  { story }: Pick<ReferenceStyle, 'story'>,
  askJson: AskJson | null,
): Promise<boolean> {
  // A further episode goes on with a story.
  if (!askJson || !story?.text || !order.prompt.trim() || wishedEpisode(order)) return false
  const user = `THE ORDER: ${order.prompt}\n\nTHE REFERENCE: ${story.text.slice(0, LETTERS_TOLD)}`
  const answer = await askJson({ system: SYSTEM, user })
  return answer !== null && 'ownSubject' in answer && answer.ownSubject === true
}

/** A reference film that only shows how another one is to be made. */
export const withoutStory = (style: ReferenceStyle): ReferenceStyle => ({
  ...style,
  story: null,
  isOnlyLook: true,
})
