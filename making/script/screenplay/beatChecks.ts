import { type Check, check } from '../checks/check'
import type { Entity } from '../records'
import { countStrongMotionVerbs } from '../words/motion'
import { wordsOf } from '../words/sentences'
import { type NumberedBeat, voicedCharacters } from './beats'

interface BeatContext extends NumberedBeat {
  /** How faults call it. */
  label: string
  entities: readonly Entity[]
  language: string
}

const isSpoken = ({ sound }: BeatContext) => sound === 'speech'
const isSilent = ({ sound }: BeatContext) => sound !== 'speech'
const speakerOf = ({ speaker, entities }: BeatContext) => entities.find(({ id }) => id === speaker)

export const BEAT_CHECKS: readonly Check<BeatContext>[] = [
  check({
    find: ({ beat }) => (wordsOf(beat.action).length < 3 ? beat : null),
    text: ({ action }, context) => {
      const wanted = `${context.label}: "action" must be at least 3 words of something we see`
      if (!isSpoken(context)) return `${wanted}.`
      const name = speakerOf(context)?.name ?? 'Kael'
      return `${wanted} — not "${action}": what the body DOES while the words are said, such as "${name} leans over to the other and raises a finger".`
    },
  }),
  check({
    find: ({ beat, language }) => {
      const count = countStrongMotionVerbs(beat.action, language)
      return count >= 2 ? count : null
    },
    text: (count, { label }) =>
      `${label}: ${count} actions in one beat. ONE action per beat — the second is the next beat, with its own picture.`,
  }),
  check({
    find: ({ bodies }) => (bodies.length === 0 ? bodies : null),
    text: (_, { label }) => `${label}: "in_frame" is empty — who is in the picture?`,
  }),
  check({
    when: isSpoken,
    find: (context) => (context.speaker ? null : context.beat.line),
    text: ({ speaker }, { label, entities }) => {
      const names = voicedCharacters(entities).map(({ name }) => name)
      return `${label}: "line.speaker" "${speaker}" is not in the cast. The speakers are exactly: ${names.join(', ')}.`
    },
  }),
  check({
    when: isSpoken,
    find: (context) => {
      const speaker = speakerOf(context)
      return speaker && !speaker.voice ? speaker : null
    },
    text: ({ name }, { label }) =>
      `${label}: ${name} has no voice and cannot speak. Give the line to a character with a voice, or make this an "sfx" or "silence" beat.`,
  }),
  check({
    when: isSilent,
    find: ({ beat }) => (beat.sound === 'speech' ? beat : null),
    text: (_, { label }) => `${label}: a "speech" beat needs "line.text".`,
  }),
]
