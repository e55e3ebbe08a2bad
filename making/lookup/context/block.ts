/*
 * Writes the researched facts as lines of text for a script prompt. Incomplete entries are
 * filtered out first, then headings and rows are laid out in a fixed order, and the two standing
 * instructions close the block.
 */
import { isFigureLabel, type StoryFacts } from './records'

const USE =
  "Use this: the episode continues the reference's OWN conflict — the same dispute, the same stakes, the same people, in the same place — told in the parodied series' style and the reference's satirical tone. The real events only add facts and jokes to that conflict; never a new, unrelated topic. Every character acts as the person they portray is known to act."
const LOOKS =
  "A character's DESCRIPTION describes only how they look in the reference (face, hair, clothes, colours); never write a real person's name into a description."

/**
 * Leaves out the mark together with the missing text, so a person without facts gives '- Name =
 * Person' and no dangling colon.
 */
const behind = (mark: string, text = '') => (text ? `${mark}${text}` : '')

/** The facts as a part of a script's prompt; empty when nothing is known of the world. */
export function worldContextBlock({
  who = [],
  series = '',
  events = [],
  misheard = [],
  nextEpisode = '',
}: Partial<StoryFacts>): string {
  // A bare figure label tells the model nothing about who is meant.
  const people = who.filter(({ character }) => character && !isFigureLabel(character))
  const named = events.filter(({ name }) => name)
  const words = misheard.filter(({ heard, meant }) => heard && meant)
  // Misheard words or a next episode alone do not make a context.
  if (people.length === 0 && !series && named.length === 0) return ''
  // Absent parts are false or empty here, and the filter below removes them so that no blank lines
  // remain.
  return [
    'WORLD CONTEXT (researched — what the reference video refers to in the real world):',
    people.length > 0 && 'Who is who:',
    ...people.map(
      ({ character, realPerson, facts }) =>
        `- ${character}${behind(' = ', realPerson)}${behind(': ', facts)}`,
    ),
    series && `The series it parodies: ${series}`,
    named.length > 0 && 'The real events the jokes are about:',
    ...named.map(
      ({ name, now, inTheVideo }) =>
        `- ${name}${behind(' — now: ', now)}${behind(' — in the video: ', inTheVideo)}`,
    ),
    words.length > 0 &&
      `Transcript words that were misheard: ${words.map(({ heard, meant }) => `"${heard}" means "${meant}"`).join('; ')}.`,
    nextEpisode && `How the reference's conflict goes on: ${nextEpisode}`,
    USE,
    LOOKS,
  ]
    .filter(Boolean)
    .join('\n')
}
