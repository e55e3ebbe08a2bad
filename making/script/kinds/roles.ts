/*
 * Adds to each kind of video the words a script writer's prompt needs: who is writing, what is
 * asked for, and whether it has to be true. videoTypeFor takes the general record from
 * videoTypeById and lays the matching entry of the table over it, so callers work with one merged
 * object.
 */
import { type VideoType, videoTypeById } from '@/common/generation'

/** Who writes a kind of video, and what is asked for in one phrase. */
interface ScriptExtras {
  /** First line of the question for the words. */
  role: string
  /** Follows the name of the kind: "Make a VLOG — …". */
  direction: string
  /** It speaks of the real world: what it says has to be true. */
  isFactual?: true
}

/**
 * Keys are the ids of video types. The tests hold each role to one line that starts with "You "
 * and ends with a full stop; a direction is a phrase without one, since it continues a sentence.
 * "isFactual" is left out, not set to false, for the invented or personal kinds: story, advert,
 * vlog and series.
 */
export const SCRIPT_TYPE_EXTRAS: Readonly<Record<string, ScriptExtras>> = {
  story: {
    role: 'You write short films that are told by a voice. People who start watching one forget that they wanted to go to bed.',
    direction: 'a short film told by a narrator: one person, one want, one price',
  },
  doc: {
    role: 'You write documentaries for the cinema. You have been there, you have checked it twice, and you trust the picture to say half of it.',
    direction: 'a documentary with a claim of its own, proved by what the camera finds',
    isFactual: true,
  },
  naturedoc: {
    role: 'You write nature documentaries. You have sat in the hide for weeks and know which of these seconds nobody has seen before.',
    direction: 'a nature documentary that stays with one creature until its day is decided',
    isFactual: true,
  },
  lesson: {
    role: 'You are the teacher whose lessons people remember twenty years later: you find out what the class believes, and then you show it something.',
    direction: 'a lesson after which the viewer can do or explain one thing more',
    isFactual: true,
  },
  explain: {
    role: 'You write explainers that millions share because for the first time they understood. You never say more than the question needs.',
    direction: 'an explainer that answers one question as one chain of causes',
    isFactual: true,
  },
  advert: {
    role: 'You write adverts that people do not skip. You have found the one reason, and you have thrown away the other nine.',
    direction: 'an advert for one product, one reason and one person who is about to want it',
  },
  vlog: {
    role: 'You make vlogs. You talk to the camera as to a friend who could not come along, and you leave in what went wrong.',
    direction: 'a vlog: a day with somebody who is after something and films it themselves',
  },
  news: {
    role: 'You write for the evening news. What is not certain is not said as if it were, and the most important thing comes first.',
    direction: 'a news report: what happened, what is known, what follows from it',
    isFactual: true,
  },
  travel: {
    role: 'You write travel films. You arrive early, talk to the people who work there, and write down what it smells of.',
    direction: 'a travel film that takes one viewer along, stop by stop',
    isFactual: true,
  },
  series: {
    role: 'You are the head writer of a series. Your people never say what they mean when they can say something better.',
    direction: 'an episode of a series: people who talk, want things from each other, and cannot leave',
  },
}

/** A kind of video with what only a writer needs to know of it. */
export function videoTypeFor(typeId?: string | null): VideoType & ScriptExtras {
  // The extras are looked up by the id of the type found here, not by the argument, so both halves
  // of the result speak of the same kind even if the argument was missing.
  const type = videoTypeById(typeId)
  // The extras are spread last and win over a field of the same name. A type without an entry
  // borrows the role and direction of "story" and keeps its own id.
  return { ...type, ...(SCRIPT_TYPE_EXTRAS[type.id] ?? SCRIPT_TYPE_EXTRAS.story!) }
}
