/*
 * Builds the system and user text that ask a model to name people of a film who have none yet. The
 * user text runs from the film as read, through the real people it parodies and the naming rules,
 * to one block per person with the current name, looks and a few quoted lines. The wanted JSON is
 * keyed by current name, so whoever reads the answer needs those names unchanged.
 */
import type { ReferencePerson, ReferenceStory } from '@/making/script'

const MOST_TURNS = 3

/** Whom the film parodies. */
export interface RealPeople {
  /**
   * An entry counts only with both character and realPerson; facts are an optional addition.
   */
  who?: readonly { character?: string; realPerson?: string; facts?: string }[]
}

/** What somebody says, with what is said right before and after it. */
function linesAround({ turns }: Pick<ReferenceStory, 'turns'>, label: string): string[] {
  const lines: string[] = []
  const quoted = (text = '') => `"${text.trim()}"`
  // Keeps positions in turns, not the turns themselves, so that the neighbours can be looked up
  // below.
  const own = turns.flatMap(({ person }, index) => (person === label ? [index] : []))
  for (const index of own) {
    // At the first or last turn a neighbour is undefined, and its line is left out.
    const [before, turn, after] = [turns[index - 1], turns[index]!, turns[index + 1]]
    if (before?.text.trim()) lines.push(`  (just before, someone else: ${quoted(before.text)})`)
    lines.push(`  SAYS: ${quoted(turn.text)}`)
    if (after?.text.trim()) lines.push(`  (just after, someone else: ${quoted(after.text)})`)
    // Stops after the third quoted turn: with own = [4, 9, 12, 20], the loop ends at 12.
    if (own.indexOf(index) + 1 === MOST_TURNS) break
  }
  return lines
}

const SYSTEM = 'You name the characters of a film from what is said in it. Answer as strict JSON only.'
const RULES = [
  'These people have no name yet. Give each the name or title that the film itself would use for them: a name said to them or about them in the dialogue, else their role in this world in the film\'s own style of naming (such as "the Royal Herald", "Brother of House X", "Lord Y").',
  'Whoever is addressed right after a line that names someone is often that someone. But a line that ANNOUNCES someone ("Lord X of House Y.") is said BY a herald or servant ABOUT the one arriving: the speaker is the herald.',
  'Every name differs from the names that the film already gives to others.',
]

/** Asks for the names of people who have none. */
export function castNamingPrompt({
  people,
  story,
  worldCtx,
}: {
  people: readonly ReferencePerson[]
  story: Pick<ReferenceStory, 'text' | 'turns'>
  worldCtx?: RealPeople | null
}): { system: string; user: string } {
  // A missing or null worldCtx gives an empty list, which drops the heading below as well.
  const real = (worldCtx?.who ?? []).filter(({ character, realPerson }) => character && realPerson)
  const user = [
    'THE FILM, AS READ:',
    story.text,
    ...(real.length > 0 ? ['WHO THE FILM PARODIES (research):'] : []),
    ...real.map(
      ({ character, realPerson, facts }) => `${character}: ${realPerson}${facts ? ` — ${facts}` : ''}`,
    ),
    ...RULES,
    ...people.flatMap(({ label, name, looks }) => [
      `${label}: currently "${name}"; looks: ${looks.trim() || 'unknown'}`,
      ...linesAround(story, label),
    ]),
    'Answer ONLY for the people listed just above, keyed by their current name in quotes:',
    '{"names": {"current name": "new name"}, "roles": {"current name": "one short role"}}',
  ]
  return { system: SYSTEM, user: user.join('\n') }
}
