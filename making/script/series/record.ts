import { listIn, recordIn } from '@/common/basics'
import { scriptLinesForDetails } from '../canon/update'
import type { Storyboard } from '../records'
import { wordsOf } from '../words/sentences'
import { cleanList, cleanText, memberOf } from '../words/values'

/** How an episode ended, for whoever writes the next one. */
export interface EpisodeRecord {
  summary: string
  endState: { characters: Record<string, string>; places: Record<string, string> }
  openThreads: string[]
  planted: string[]
  /** What earlier episodes had left open or planted, and this one has come back to. */
  resolved?: string[]
}

function statesOf(value: unknown): Record<string, string> {
  const states = Object.entries(recordIn(value)).map(([id, text]) => [id, cleanText(text, 300)])
  return Object.fromEntries(states.filter(([, text]) => text))
}

/** Models name it by its number, or repeat its words. */
const pickedFrom = (open: readonly string[], value: unknown): string[] => {
  const said = listIn(value).map(String)
  return open.filter((text, at) =>
    said.some((word) => Number.parseInt(word, 10) === at + 1 || word.trim() === text),
  )
}

export function normalizeEpisodeRecord(answer: unknown, open: readonly string[] = []): EpisodeRecord {
  const item = recordIn(answer)
  const state = recordIn(memberOf(item, 'end_state', 'endState'))
  return {
    summary: cleanText(item.summary, 1200),
    endState: { characters: statesOf(state.characters), places: statesOf(state.places) },
    openThreads: cleanList(memberOf(item, 'open_threads', 'openThreads'), 6, 240),
    planted: cleanList(item.planted, 4, 240),
    resolved: pickedFrom(open, item.resolved),
  }
}

export function episodeRecordFaults(answer: unknown): string[] {
  const { summary, openThreads } = normalizeEpisodeRecord(answer)
  return [
    ...(wordsOf(summary).length < 25
      ? [
          '"summary" is too short: four to six sentences that say what happened, in order, naming who did what.',
        ]
      : []),
    ...(openThreads.length === 0
      ? ['"open_threads" is empty: at least the hook the episode ends on is an open thread.']
      : []),
  ]
}

export const episodeRecordSystemPrompt = (): string =>
  [
    'You are the story editor of a series, writing the record of a finished episode for the writers of the next one.',
    'You do not invent; you record what the screenplay shows. Output JSON only.',
  ].join('\n')

interface RecordQuestion {
  storyboard: Pick<Storyboard, 'title' | 'logline' | 'spine' | 'entities' | 'scenes'>
  episodeNo: number | string
  /** What earlier episodes have left open or planted. */
  open?: readonly string[]
}

export function episodeRecordUserPrompt({ storyboard, episodeNo, open = [] }: RecordQuestion): string {
  const { title, logline, spine, entities } = storyboard
  const listed = (kind: string) =>
    JSON.stringify(entities.filter((entity) => entity.kind === kind).map(({ id, name }) => ({ id, name })))
  return [
    `EPISODE ${episodeNo}: ${title ?? ''} — ${logline ?? ''}`,
    `ITS SPINE: ${JSON.stringify(spine ?? {})}`,
    `THE CAST (by id): ${listed('character')}`,
    `THE PLACES (by id): ${listed('environment')}`,
    'THE SCREENPLAY:',
    ...scriptLinesForDetails(storyboard, 'Narrator'),
    ...(open.length > 0
      ? ['LEFT OPEN OR PLANTED BY EARLIER EPISODES:', ...open.map((text, at) => `  ${at + 1}. ${text}`)]
      : []),
    '',
    'Return:',
    '{ "summary": string,',
    '  "end_state": { "characters": { "<id>": string }, "places": { "<id>": string } },',
    '  "open_threads": [string], "planted": [string], "resolved": [number] }',
    '"summary": four to six sentences — what happened, in order, who did what to whom, what was said that matters.',
    '"end_state.characters": for every character by id, where they are, what they now know and what they want, at the last beat.',
    '"end_state.places": for every place by id, what is different in it now (a broken thing, an open door, who is left there).',
    '"open_threads": every question that THIS episode raises and leaves open, the hook first; none that stands above already.',
    '"planted": things shown or said that a later episode can pay off — an object, a promise, a secret; empty when none.',
    '"resolved": the numbers of what stands above as left open or planted and is answered or paid off in this screenplay, for good; empty when none.',
  ].join('\n')
}
