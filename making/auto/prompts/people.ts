import { type Entity, wholeWords } from '@/making/script'

const DESCRIPTOR_WORD_LIMIT = 10
/** A shortened description doesn't end in one of these. */
const DESCRIPTOR_STOP_WORDS = new Set(
  (
    'with and or of in on at for the a an its his her their to from by as mit und oder der die das ein eine ' +
    'auf an'
  ).split(' '),
)

const CROWD_WORDS = wholeWords(
  (
    'people person persons crowd crowds figure figures man men woman women guest guests audience audiences ' +
    'spectator spectators onlooker onlookers courtier courtiers guard guards soldier soldiers attendee attendees ' +
    'delegate delegates worshipper worshippers member members children kid kids visitor visitors servant servants ' +
    'monk monks priest priests official officials dignitaries leute menschen personen zuschauer gäste publikum ' +
    'figur figuren'
  ).split(' '),
)
const CLAUSE_JOINERS =
  /\s(?:with|filled|crowded|packed|occupied|lined|full of|where|while|and|in which|mit|voller|wo|und)(?![\p{L}\p{N}])/giu

/** A name with a few words on how it looks. */
export function nameWithDescriptor({ name, descriptor, real }: Entity): string {
  if (real) return `${name} (the real ${name})`
  const words = descriptor.split(/\s+/).filter(Boolean).slice(0, DESCRIPTOR_WORD_LIMIT)
  while (
    words.length > 1 &&
    DESCRIPTOR_STOP_WORDS.has(
      words
        .at(-1)!
        .toLowerCase()
        .replace(/[,;:.]+$/, ''),
    )
  )
    words.pop()
  const short = words.join(' ').replace(/[,;:.]+$/, '')
  return short ? `${name} (${short})` : name
}

/** Models like to add passers-by. */
export function peopleCountLine(subjects: readonly Entity[]): string {
  const people = subjects.filter(({ kind }) => kind === 'character')
  if (people.length === 0) return 'NOBODY is in this picture: no person anywhere in the frame.'
  const [one, many] = people.some(({ animal }) => animal) ? ['character', 'characters'] : ['person', 'people']
  const count = people.length === 1 ? `ONE ${one}` : `${people.length} ${many}`
  const names = people.map(({ name }) => name).join(' and ')
  return `EXACTLY ${count} in this picture: ${names} — nobody else anywhere in the frame, no passer-by, no second copy of them.`
}

function clauseWithoutCrowd(clause: string): string {
  const crowd = CROWD_WORDS.exec(clause)
  if (!crowd) return clause
  const joiner = [...clause.matchAll(CLAUSE_JOINERS)].findLast(({ index }) => index < crowd.index)
  const kept = clause
    .slice(0, joiner?.index ?? 0)
    .trim()
    .replace(/[,;:]+$/, '')
  return kept && !CROWD_WORDS.test(kept) ? kept + (/[,;.]$/.exec(clause)?.[0] ?? '') : ''
}

/** How a place looks while nobody is there. */
export const withoutCrowds = (text: string): string =>
  text
    .split(/(?<=[,;.])\s+/)
    .map(clauseWithoutCrowd)
    .filter(Boolean)
    .join(' ')
    .replace(/[,;]$/, '')
    .trim()
