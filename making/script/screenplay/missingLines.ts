import { isRecord, recordsIn } from '@/common/basics'
import { DELIVERY_TAGS, deliveryTags, languageName } from '@/common/speech'
import { askModelJson, unlessStopped } from '@/making/model'
import type { Asking } from '../opinion'
import type { Entity, ScriptBrief } from '../records'
import { characterIdForName } from '../words/characters'
import { wordsOf } from '../words/sentences'
import { cleanText } from '../words/values'
import { type NumberedBeat, numberedBeats, voicedCharacters } from './beats'
import type { FactsPrompt } from './facts'
import type { Screenplay, ScreenplayBeat } from './records'

/** A silent beat that gets words, and who is to say them. */
interface LineRequest {
  n: number
  speaker: string | null
}

/** Chooses silent beats until everybody speaks, every scene does, and half of the beats do. */
export function beatsToGiveLines(
  screenplay: Screenplay,
  { entities }: { entities: readonly Entity[] },
): LineRequest[] {
  const beats = numberedBeats(screenplay, entities)
  const voiced = voicedCharacters(entities).map(({ id }) => id)
  if (voiced.length === 0 || beats.length < 3) return []
  const voicesIn = ({ bodies }: NumberedBeat) => bodies.filter((id) => voiced.includes(id))
  const candidates = beats.filter(
    (beat) => !beat.opener && beat.sound !== 'speech' && voicesIn(beat).length > 0,
  )
  const taken: LineRequest[] = []
  const isFree = ({ n }: NumberedBeat) => !taken.some((request) => request.n === n)
  const take = (beat: NumberedBeat | undefined, speaker?: string) => {
    if (beat) taken.push({ n: beat.n, speaker: speaker ?? voicesIn(beat)[0]! })
  }

  const speakers = new Set(beats.map(({ speaker }) => speaker))
  for (const id of voiced)
    if (!speakers.has(id))
      take(
        candidates.find((beat) => isFree(beat) && beat.bodies.includes(id)),
        id,
      )

  const scenes = screenplay.scenes.map((_, index) =>
    beats.filter(({ si, opener }) => si === index && !opener),
  )
  const freeIn = (index: number) => candidates.find((beat) => beat.si === index && isFree(beat))
  for (const [index, rest] of scenes.entries())
    if (rest.length > 0 && !rest.some((beat) => beat.sound === 'speech' || !isFree(beat))) take(freeIn(index))

  const silent = beats.filter(({ sound }) => sound !== 'speech').length
  const isTooQuiet = () => silent - taken.length > Math.floor(beats.length / 2)
  for (let pass = 0; pass < candidates.length && isTooQuiet(); pass++) {
    const before = taken.length
    for (const index of scenes.keys()) {
      const beat = isTooQuiet() ? freeIn(index) : undefined
      // Two lines in a row are better said by two people.
      if (beat)
        take(
          beat,
          voicesIn(beat).find((id) => id !== taken.at(-1)?.speaker),
        )
    }
    if (taken.length === before) break
  }
  return taken
}

const linesSystemPrompt = ({ language }: Pick<ScriptBrief, 'language'>): string =>
  [
    `You are the writer of this episode, writing the missing lines of a screenplay, in ${languageName(language)}.`,
    'You write ONLY the lines asked for: one turn of one character each, said to someone in the frame, clear enough for a viewer who knows nothing (who they are, what they want, what just happened), and short.',
    'Output JSON only. No prose outside the JSON.',
  ].join('\n')

interface LinesPrompt extends FactsPrompt {
  asked: readonly LineRequest[]
  language?: string
}

function linesUserPrompt(request: LinesPrompt): string {
  const { screenplay, entities, spine, asked, language = 'de', series } = request
  const nameOf = (id: string | null) => entities.find((entity) => entity.id === id)?.name || id
  const requests = asked.map(({ n, speaker }) => `beat ${n}${speaker ? ` (${nameOf(speaker)} speaks)` : ''}`)
  const names = voicedCharacters(entities).map(({ name }) => name)
  return [
    `THE SPINE — the facts of this story: ${JSON.stringify(spine ?? {})}`,
    ...(series ? ['', 'THE EARLIER EPISODES:', series] : []),
    `THE SPEAKERS: ${names.join(', ')}.`,
    '',
    'THE SCREENPLAY, one beat per line — [who is in the frame] what happens, and what is said:',
    ...numberedBeats(screenplay, entities).map(({ n, bodies, beat, sound }) => {
      const said = sound === 'speech' ? ` ${beat.line!.speaker}: "${beat.line!.text}"` : ''
      return `${n}. [${bodies.map(nameOf).join(', ')}] ${beat.action}${said}`
    }),
    '',
    `Write ONE spoken line for each of these beats, and no other: ${requests.join('; ')}.`,
    `The line is said by the character named (a speaker, in the frame) to someone else in the frame, at most 14 words, in ${languageName(language)}; it answers or provokes what is said around it and keeps to the spine. Keep the beat's action as it is.`,
    `Return { "lines": [ { "beat": number, "speaker": string, "text": string, "tone": string, "delivery": [string] } ] } — "tone" at most six words or "", "delivery" zero to three of: ${DELIVERY_TAGS.join(', ')}.`,
  ].join('\n')
}

const LONGEST_LINE = 28

const shortened = (text: string) => {
  const words = wordsOf(text)
  return words.length > LONGEST_LINE ? `${words.slice(0, LONGEST_LINE).join(' ')}.` : text
}

/** Puts written lines into the beats that they were asked for; the screenplay given stays as it was. */
export function mergeLines(
  screenplay: Screenplay,
  answer: unknown,
  { entities, asked }: { entities: readonly Entity[]; asked: readonly LineRequest[] },
): { screenplay: Screenplay; filled: number[] } {
  const voiced = voicedCharacters(entities)
  const beats = numberedBeats(screenplay, entities)
  const spoken = new Map<ScreenplayBeat, ScreenplayBeat>()
  const filled: number[] = []
  const lines = isRecord(answer) ? recordsIn(answer.lines) : []
  for (const line of lines) {
    const request = asked.find(({ n }) => n === Number(line.beat))
    const numbered = beats.find(({ n }) => n === request?.n)
    const text = shortened(cleanText(line.text))
    if (!request || !numbered || filled.includes(request.n) || !text) continue
    const inFrame = numbered.bodies.flatMap((id) => voiced.find((entity) => entity.id === id) ?? [])
    const named = characterIdForName(cleanText(line.speaker), entities)
    const speaker =
      inFrame.find(({ id }) => id === named) ?? inFrame.find(({ id }) => id === request.speaker) ?? inFrame[0]
    if (!speaker) continue
    const tone = wordsOf(cleanText(line.tone))
      .slice(0, 6)
      .join(' ')
      .replace(/[,;:]+$/, '')
    spoken.set(numbered.beat, {
      ...numbered.beat,
      sound: 'speech',
      seconds: 0,
      line: { speaker: speaker.name, text, tone, delivery: deliveryTags(line.delivery) },
    })
    filled.push(request.n)
  }
  const scenes = screenplay.scenes.map((scene) => ({
    ...scene,
    beats: scene.beats.map((beat) => spoken.get(beat) ?? beat),
  }))
  return { screenplay: { scenes }, filled }
}

interface LinesQuestion extends Asking, FactsPrompt {
  brief: Pick<ScriptBrief, 'language'>
  throwIfCancelled?: () => void
  rounds?: number
}

/** Gives an episode that talks too little some more lines; what could not be had is left out. */
export async function askForLines(
  question: LinesQuestion,
): Promise<{ screenplay: Screenplay; filled: number[] }> {
  const { transport, brief, entities, onRequestId, throwIfCancelled, rounds = 2 } = question
  let { screenplay } = question
  const filled: number[] = []
  for (let round = 0; round < rounds; round++) {
    const asked = beatsToGiveLines(screenplay, { entities })
    if (asked.length === 0) break
    const said = await askModelJson<{ answer: unknown }>({
      transport,
      system: linesSystemPrompt(brief),
      user: linesUserPrompt({ ...question, screenplay, asked, language: brief.language }),
      temperature: 0.6,
      maxTokens: 1024,
      attempts: 1,
      onRequestId,
      validate: (parsed) =>
        isRecord(parsed) && Array.isArray(parsed.lines) && parsed.lines.length > 0
          ? { ok: true, answer: parsed }
          : { ok: false, errors: ['"lines" is empty — one entry per beat asked for.'] },
    }).catch(unlessStopped(null))
    if (!said) break
    throwIfCancelled?.()
    const merged = mergeLines(screenplay, said.answer, { entities, asked })
    if (merged.filled.length === 0) break
    screenplay = merged.screenplay
    filled.push(...merged.filled)
  }
  return { screenplay, filled }
}
