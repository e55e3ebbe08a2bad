import { isRecord, listIn, mapValues, textIn } from '@/common/basics'

/** What a story refers to, as a model reads it from the story alone. */
export interface Identification {
  people: { character: string; realPerson?: string; knownFor?: string; check?: string }[]
  source?: { title?: string }
  topics: { name: string; search?: string }[]
  misheard: Misheard[]
}

/** A word of a transcript, and what was really said. */
export interface Misheard {
  heard: string
  meant: string
}

export interface Finding {
  /** What it was looked up for. */
  about: string
  source: 'Wikipedia' | 'web'
  url: string
  text: string
}

/** Who and what a story is about in the real world. */
export interface StoryFacts {
  who: { character: string; realPerson?: string; facts?: string }[]
  series: string
  events: { name: string; now?: string; inTheVideo?: string }[]
  misheard: Misheard[]
  nextEpisode: string
}

export interface WorldContext extends StoryFacts {
  identified: Identification
  findings: Finding[]
  /** All of it for a script's prompt. */
  text: string
}

/** "Figure 2" names nobody. */
export const isFigureLabel = (name: string) => /^figure \d+$/i.test(name.trim())

/** The records of a list that a model wrote, with texts only. */
export const rowsIn = <Row>(value: unknown): Row[] =>
  listIn(value)
    .filter(isRecord)
    .map((row) => mapValues(row, (one) => textIn(one)) as Row)
