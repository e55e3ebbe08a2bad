/*
 * Works out in two model questions what a story refers to in the real world. The first reads
 * people, source and topics from the story; these are looked up when fetching is possible, and the
 * second question joins the findings into facts. If the second answer is missing, the facts come
 * from the first alone. A cancel passes through as an error, while other failures of a question
 * only cost its answer.
 */
import { isRecord, textIn } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import type { FetchBytes } from '../fetch'
import { worldContextBlock } from './block'
import { findFacts } from './findings'
import { contextPrompt, identifyPrompt } from './prompts'
import {
  type Identification,
  isFigureLabel,
  type Misheard,
  rowsIn,
  type StoryFacts,
  type WorldContext,
} from './records'

/** Answers a model's JSON object, null when it gives none; a cancel raises. */
export type AskJson = (question: { system: string; user: string; label: string }) => Promise<unknown>

export interface ContextOptions {
  story: { text?: string }
  /** Films whose look the video has. */
  films?: string
  /**
   * Null means that no model is at hand, and then there is no context.
   */
  askJson: AskJson | null
  fetchBytes?: FetchBytes | null
  onNotice?: (text: string) => void
  now?: Date
  signal?: AbortSignal
}

/** What was cancelled stops the run; whatever else fails only leaves the answer out. */
async function answerOf(askJson: AskJson, question: Parameters<AskJson>[0], signal?: AbortSignal) {
  const failed = unlessStopped(null, `[worldContext] ${question.label}:`, signal)
  const answer = await askJson(question).catch(failed)
  // An answer that is no object, such as a bare string, counts as none.
  return isRecord(answer) ? answer : null
}

/**
 * The answer is a model's, so its shape is not relied on: rows without a character or topic name
 * are dropped, as are people known only by a figure label.
 */
function identificationOf(answer: Record<string, unknown>): Identification {
  const title = isRecord(answer.source) ? textIn(answer.source.title) : ''
  return {
    people: rowsIn<Identification['people'][number]>(answer.people).filter(
      ({ character }) => character && !isFigureLabel(character),
    ),
    source: { title },
    topics: rowsIn<Identification['topics'][number]>(answer.topics).filter(({ name }) => name),
    misheard: rowsIn<Misheard>(answer.misheard),
  }
}

/** What was read from the story alone, for when nobody could make more of it. */
const factsRead = ({ people, source, topics, misheard }: Identification): StoryFacts => ({
  who: people
    .filter(({ realPerson }) => realPerson)
    .map(({ character, realPerson, knownFor }) => ({ character, realPerson, facts: knownFor ?? '' })),
  series: source?.title ?? '',
  events: topics.map(({ name }) => ({ name })),
  misheard,
  nextEpisode: '',
})

function factsOf(answer: Record<string, unknown>, identified: Identification): StoryFacts {
  // An empty list in the second answer does not wipe out what the first one found.
  const misheard = rowsIn<Misheard>(answer.misheard)
  return {
    who: rowsIn(answer.who),
    series: textIn(answer.series),
    events: rowsIn(answer.events),
    misheard: misheard.length > 0 ? misheard : identified.misheard,
    nextEpisode: textIn(answer.nextEpisode),
  }
}

/** Finds out what a story refers to outside of it; null when there is nothing to say. */
export async function buildWorldContext(options: ContextOptions): Promise<WorldContext | null> {
  const { story, films = '', askJson, fetchBytes, onNotice, now = new Date(), signal } = options
  const storyText = story.text?.trim() ?? ''
  if (!storyText || !askJson) return null
  // The date in UTC, for example '2026-12-24'.
  const today = now.toISOString().slice(0, 10)
  const read = await answerOf(
    askJson,
    { ...identifyPrompt({ storyText, films, today }), label: 'world:identify' },
    signal,
  )
  if (!read) return null
  const identified = identificationOf(read)

  // Without fetchBytes the second question is still asked, just with no findings.
  const findings = fetchBytes
    ? await findFacts(identified, { fetchBytes, year: now.getUTCFullYear(), signal })
    : []
  // The notice reports a search, so it stays away when none took place. Only people with a real
  // name are counted as such.
  if (fetchBytes) {
    const { people, source, topics } = identified
    const named = people.filter(({ realPerson }) => realPerson).length
    const series = source?.title ? `Serie „${source.title}", ` : ''
    onNotice?.(
      `Recherche zur Vorlage: ${named} echte Personen, ${series}${topics.length} Themen — ${findings.length} Fundstellen.`,
    )
  }

  const answer = await answerOf(
    askJson,
    { ...contextPrompt({ storyText, identified, findings, today }), label: 'world:context' },
    signal,
  )
  const facts = answer ? factsOf(answer, identified) : factsRead(identified)
  const text = worldContextBlock(facts)
  // An empty block means that nothing worth telling was found, so callers get null instead of an
  // empty context.
  return text ? { ...facts, identified, findings, text } : null
}
