/*
 * Puts what is known of a reference into words for whoever writes the script. Things are sorted by
 * how people deal with them, and a group without things loses its heading too. Apart from that,
 * the line that says what a video is gets cut out of the text of a story.
 */
import type { ReferenceItem } from '@/making/script'

const PLACE: readonly ReferenceItem['role'][] = ['furniture', 'room', 'screen', 'vehicle']

/**
 * No thing fits two groups. Worn things, and those with the role "other", appear only if somebody
 * uses them.
 */
const GROUPS: readonly { heading: string; holds: (item: ReferenceItem) => boolean }[] = [
  {
    heading: 'Part of the place — they stay where they are, nobody picks them up or carries them:',
    holds: ({ role }) => PLACE.includes(role),
  },
  {
    heading: 'Held by people — only by the one who holds them in the reference:',
    holds: ({ role, usedBy }) => role === 'held' || (role === 'other' && usedBy !== ''),
  },
  {
    heading: "Worn — part of that person's costume:",
    holds: ({ role, usedBy }) => role === 'worn' && usedBy !== '',
  },
]

/**
 * Gives "- throne (seat of the king): centre; the king sits on it"; empty parts take their
 * punctuation with them.
 */
const lineOf = ({ name, what, where, usedBy }: ReferenceItem) =>
  `- ${name}${what && ` (${what})`}${where && `: ${where}`}${usedBy && `; ${usedBy}`}`

/** The things of a reference film for whoever writes the script. */
export function referenceItemsText(items: readonly ReferenceItem[]): string {
  const groups = GROUPS.flatMap(({ heading, holds }) => {
    const lines = items.filter((item) => item.name && holds(item)).map(lineOf)
    return lines.length > 0 ? [heading, ...lines] : []
  })
  if (groups.length === 0) return ''
  return [
    'THINGS IN THE REFERENCE (looked at in every shot — what they really are):',
    ...groups,
    'Use them as the reference does: as part of this world, shown where the reference shows them.',
  ].join('\n')
}

/** Some say behind the capitals what they are for. */
const HEADING = /^[\p{Lu}\s]{2,}[:(—]/u

/** What a story says of itself, as one line. */
export function whatItIsText(story: string): string {
  const lines = story.split('\n').map((line) => line.trim())
  const start = lines.findIndex((line) => /^WHAT IT IS:?$/i.test(line))
  if (start === -1) return ''
  const rest = lines.slice(start + 1)
  // Headings are looked for while the dashes still stand, so a list line is not taken for one.
  // Without a further heading the text runs to its end.
  const end = rest.findIndex((line) => HEADING.test(line))
  return rest
    .slice(0, end === -1 ? undefined : end)
    .map((line) => line.replace(/^- /, ''))
    .filter(Boolean)
    .join(' ')
}
