import { clamp, isRecord, listIn, numberIn } from '@/common/basics'
import type { ModelCallSuccess, ModelMessage } from '@/common/models'
import {
  type AttemptListeners,
  callModel,
  extractModelJson,
  MOST_ROOM,
  type QwenTransport,
  unlessStopped,
} from '@/making/model'
import { type Asking, secondOpinion } from '../opinion'
import type { Entity } from '../records'
import { namedCharacters } from '../words/characters'
import { wordsOf } from '../words/sentences'
import { escaped } from '../words/values'
import type { WordBudget } from './budget'
import { proseFaults } from './checks'
import { askForFlowFaults } from './flow'
import { narratorFaults } from './formChecks'
import {
  type Draft,
  formOf,
  orderText,
  type ProseRequest,
  proseSystemPrompt,
  proseUserPrompt,
} from './prompts'
import { onlySpoken } from './spoken'

interface Question extends Asking {
  /** What was ordered, as the writer got it. */
  order: string
}

/** "Oma erzählt selbst" is right in a film that usually has a narrator: the order goes before the rules of its kind. */
async function withoutOrdered(faults: readonly string[], { order, ...asking }: Question): Promise<string[]> {
  if (faults.length === 0 || !order) return [...faults]
  const asked = {
    system:
      'An editor objects to the narration of a video, and knows only the usual rules for videos of its kind. You say which objections go against what was ordered. You do not judge the narration itself.\nOutput JSON only.',
    user: [
      order,
      '',
      'THE OBJECTIONS:',
      ...faults.map((fault, index) => `${index + 1}. ${fault}`),
      '',
      'Which of them object to what the order itself asks for: who tells it, in which person ("I", "she"), or whether it speaks to the viewer? An order that says nothing of that asks for none of it.',
      'Return { "ordered": [number] } — the numbers of those objections; an empty list when all of them stand.',
    ].join('\n'),
  }
  const { ordered } = await secondOpinion(asking, asked, 'objections were not held against the order')
  const numbers = new Set(listIn(ordered).map(numberIn))
  return faults.filter((_, index) => !numbers.has(index + 1))
}

/** The words alone, from a model that wrapped them in a fence or an object after all. */
function cleanProseAnswer(answer: string): string {
  const text = answer
    .trim()
    .replace(/^```[a-z]*\s*/i, '')
    .replace(/\s*```$/, '')
    .trim()
  if (!text.startsWith('{')) return text
  const object = extractModelJson(text)
  const first = isRecord(object) ? Object.values(object).find((value) => typeof value === 'string') : null
  return typeof first === 'string' ? first.trim() : text
}

const TELLERS = ['Erzähler', 'Erzählerin', 'Sprecher', 'Sprecherin', 'Narrator', 'Voice-over', 'Voiceover']

/** The words without who says them, which would be read out with them: there is only one who speaks. */
function withoutLabels(text: string, entities: readonly Entity[]): string {
  const names = [...namedCharacters(entities).map(({ name }) => name), ...TELLERS]
  const label = `[*_]*(?:${names.map(escaped).join('|')})(?:\\s*\\([^()\\n]*\\))?[*_]*:[*_]*`
  return text.replace(new RegExp(`^[ \\t]*${label}[ \\t]*`, 'gimu'), '')
}

interface ProseQuestion extends AttemptListeners, ProseRequest {
  transport: QwenTransport
  throwIfCancelled?: () => void
  attempts?: number
  flowCheck?: boolean
}

export interface ProseAnswer {
  text: string
  faults: string[]
  /** Which attempt it came from. */
  attempts: number
}

/** A text that broke off has fewer faults than a whole one: there is less of it. */
function isBetter(a: ProseAnswer, b: ProseAnswer, { words }: WordBudget): boolean {
  const isWhole = ({ text }: ProseAnswer) => wordsOf(text).length >= words / 2
  return isWhole(a) === isWhole(b) ? a.faults.length < b.faults.length : isWhole(a)
}

const GO_ON =
  'Your script was longer than one message may be and broke off. The paragraphs above have arrived and stay as they are. Go on with the next paragraph, to the end of the script; repeat nothing, and write nothing but the words to be spoken.'
const MOST_PARTS = 8

/** A text that broke off at the model's limit goes on after its last whole paragraph. */
async function askForWhole(ask: (soFar: ModelMessage[]) => Promise<ModelCallSuccess>): Promise<string> {
  let { fullText: text, finishReason } = await ask([])
  for (let part = 1; finishReason === 'length' && part < MOST_PARTS; part++) {
    const whole = text.slice(0, Math.max(0, text.lastIndexOf('\n\n')))
    if (!whole) break
    const soFar: ModelMessage[] = [
      { role: 'assistant', content: whole },
      { role: 'user', content: GO_ON },
    ]
    const more = await ask(soFar).catch(
      unlessStopped(null, '[autovideo] the end of a long narration is missing:'),
    )
    if (!more?.fullText.trim()) break
    text = `${whole}\n\n${more.fullText.trim()}`
    finishReason = more.finishReason
  }
  return text
}

/** The narration of a video; the best of some attempts, with what is still wrong with it. */
export async function askForProse(question: ProseQuestion): Promise<ProseAnswer> {
  const { transport, brief, outline, entities, budget, onRequestId, onAttempt, throwIfCancelled } = question
  const { attempts = 3, flowCheck = true } = question
  let draft: Draft = { previous: question.previous, faults: question.faults }
  let best: ProseAnswer | null = null

  for (let attempt = 1; attempt <= attempts; attempt++) {
    throwIfCancelled?.()
    onAttempt?.(attempt, attempts)
    const messages: ModelMessage[] = [
      { role: 'system', content: proseSystemPrompt(brief) },
      { role: 'user', content: proseUserPrompt({ ...question, ...draft }) },
    ]
    const room = { temperature: 0.75, max_tokens: clamp(4 * budget.words, 1024, MOST_ROOM) }
    const fullText = await askForWhole((soFar) =>
      callModel(transport, { messages: [...messages, ...soFar], ...room }, onRequestId),
    )
    const text = onlySpoken(withoutLabels(cleanProseAnswer(fullText), entities))
    const { language } = brief
    const ofKind = narratorFaults(text, { entities, form: formOf(brief), spine: outline.spine, language })
    throwIfCancelled?.()
    const faults = [
      ...(await withoutOrdered(ofKind, { transport, order: orderText(brief), onRequestId })),
      ...proseFaults(text, { ...question, sceneCount: outline.rows.length }),
    ]
    if (flowCheck) {
      throwIfCancelled?.()
      faults.push(...(await askForFlowFaults({ transport, text, onRequestId })))
    }
    const answer = { text, faults, attempts: attempt }
    if (!best || isBetter(answer, best, budget)) best = answer
    if (faults.length === 0) break
    draft = { previous: text, faults }
  }
  return best ?? { text: question.previous ?? '', faults: [...(question.faults ?? [])], attempts: 0 }
}
