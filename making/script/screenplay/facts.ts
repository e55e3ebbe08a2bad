import { isRecord, listIn, recordIn } from '@/common/basics'
import { type Asking, secondOpinion } from '../opinion'
import type { Entity } from '../records'
import { meantIn } from '../words/characters'
import { cleanText } from '../words/values'
import { isSpoken } from './beats'
import { introducedIn } from './intro'
import type { Screenplay } from './records'

export interface FactsPrompt {
  spine: unknown
  screenplay: Screenplay
  entities: readonly Entity[]
  series?: string
  episodeNo?: unknown
}

/** Those who are after something, which a first episode has to show. */
function seekersIn({ spine, entities, episodeNo, screenplay }: FactsPrompt) {
  const seen = new Set(screenplay.scenes.flatMap(({ beats }) => beats.flatMap(({ in_frame }) => in_frame)))
  return introducedIn({ spineValue: spine, entities, episodeNo }).filter(
    ({ id, wants }) => wants && seen.has(id),
  )
}

const spineFactsSystemPrompt = (): string =>
  'You are a script editor checking a screenplay against the spine of its story. You do not rewrite; you only judge.\nOutput JSON only.'

function spineFactsUserPrompt(prompt: FactsPrompt): string {
  const { spine, screenplay, entities, series } = prompt
  const seekers = seekersIn(prompt).map(({ name, wants }) => `${name} ("${wants}")`)
  const nameOf = (id: string) =>
    entities.find((entity) => entity.id === id && entity.kind !== 'environment')?.name ?? id
  const beats = screenplay.scenes.flatMap((scene) => scene.beats)
  return [
    `THE SPINE — the facts of this story: ${JSON.stringify(spine ?? {})}`,
    ...(series ? ['', 'THE EARLIER EPISODES — facts too, as true as the spine:', series] : []),
    '',
    'THE SCREENPLAY, one beat per line:',
    ...beats.map((beat, index) => {
      const said = isSpoken(beat) ? ` ${beat.line!.speaker}: "${beat.line!.text}"` : ''
      return `${index + 1}. [${beat.in_frame.map(nameOf).join(', ')}] ${beat.action}${said}`
    }),
    '',
    'Does any beat contradict a fact in the spine or an earlier episode: who did what, who wants what, who is where, what has already happened, what someone already knows? Examples: a line that gives an act to the wrong person; a character who wants the opposite of their want; a place or object that is different without a beat changing it; someone learning again what they learned before.',
    ...(seekers.length > 0
      ? [
          '',
          `And does a viewer who knows nothing of this see or hear what each of them is after, in whatever words, or by what they ask for, refuse, take or hide: ${seekers.join(', ')}?`,
        ]
      : []),
    `Return { "contradictions": [ { "beat": number, "why": string } ]${seekers.length > 0 ? ', "hidden": [string]' : ''} } — "why" in one short clause naming the spine fact; an empty list means the screenplay keeps to its story.${seekers.length > 0 ? ' "hidden" has the names of those of whom nothing shows what they are after; usually it is empty.' : ''}`,
  ].join('\n')
}

export function spineContradictionFaults(answer: unknown, screenplay: Screenplay): string[] {
  const beats = screenplay.scenes.flatMap((scene) => scene.beats)
  const entries = listIn(recordIn(answer).contradictions)
  return entries.filter(isRecord).flatMap((entry) => {
    const beat = beats[Number(entry.beat) - 1]
    const why = cleanText(entry.why).replace(/\.+$/, '')
    if (!beat || !why) return []
    const said = isSpoken(beat) ? ` (${beat.line!.speaker}: "${beat.line!.text}")` : ''
    return [`The beat "${beat.action}"${said} contradicts the spine: ${why}. Change the beat, not the spine.`]
  })
}

export function hiddenWantFaults(answer: unknown, prompt: FactsPrompt): string[] {
  const hidden = isRecord(answer) ? listIn(answer.hidden) : []
  return seekersIn(prompt)
    .filter((seeker) => hidden.some((name) => meantIn([seeker], name)))
    .map(
      ({ name, wants }) =>
        `Nothing shows what ${name} is after ("${wants}"). Let ${name} ask for it, reach for it, refuse something because of it or hide it; nobody explains it.`,
    )
}

/** A second opinion on whether a screenplay keeps to its story; without one, no faults. */
export async function askForFacts(question: FactsPrompt & Asking): Promise<string[]> {
  const [system, user] = [spineFactsSystemPrompt(), spineFactsUserPrompt(question)]
  const asked = { system, user, temperature: 0.2, maxTokens: 1024 }
  const answer = await secondOpinion(question, asked, 'facts check skipped')
  return [...spineContradictionFaults(answer, question.screenplay), ...hiddenWantFaults(answer, question)]
}
