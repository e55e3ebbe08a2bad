import { isRecord } from '@/common/basics'
import { type Asking, secondOpinion } from '../opinion'
import type { Entity } from '../records'
import { parseDialogueLines } from '../words/dialogue'
import { splitParagraphs, splitSentences } from '../words/sentences'
import { cleanText } from '../words/values'

interface FlowOptions {
  /** The text is lines that people say to each other. */
  dialogue?: boolean
  entities?: readonly Entity[]
}

/** What is judged one after the other: sentences, or lines of a dialogue. */
function flowUnits(text: string, { dialogue = false, entities = [] }: FlowOptions = {}): string[] {
  if (!dialogue) return splitParagraphs(text).flatMap(splitSentences)
  return parseDialogueLines(text, { entities }).map((line) =>
    line.label ? `${line.label}: ${line.text}` : line.text,
  )
}

const flowCheckSystemPrompt = () =>
  'You are an editor judging whether each sentence follows from the one before it. You do not rewrite; you only judge.\nOutput JSON only.'

function flowListing(units: readonly string[], dialogue: boolean): string {
  const numbered = units.map((unit, index) => `${index + 1}. ${unit}`)
  const question = dialogue
    ? 'Take the lines from the second on and hold each against the line right before it. A line FOLLOWS when it answers, refuses, dodges, interrupts or acts on what was just said or done. It does NOT follow when it could stand anywhere else in the scene.'
    : 'Take the sentences from the second on and hold each against the one right before it. A sentence FOLLOWS when it is its reason, its consequence, its example, its contrast, or the next moment of the same event. It does NOT follow when it merely adds another fact, or when the two could be swapped and nobody would notice.'
  return [
    dialogue ? 'THE LINES, in order:' : 'THE SENTENCES, in order:',
    ...numbered,
    '',
    question,
    'Be fair: most texts have few breaks, and a change of scene is no break when the thought goes on.',
    'Return { "breaks": [ { "sentence": number, "why": string } ] } — "sentence" is the number of the one that does not follow, "why" what is missing between the two, in at most twelve words. An empty list means that everything follows.',
  ].join('\n')
}

const IN_CONTEXT =
  'Judge the scene below as the next part of that story. A line also does NOT follow when it answers a request or question that nobody in the scene or the story made, when a question it asks is never answered or dodged, or when it refers to something never set up. A line starting "on screen:" is something done, not said, and may answer a line by deed.'

/** A single objection of the judge is taste; two are a pattern. */
const FEWEST_BREAKS = 2

export function flowFaultsFromAnswer(answer: unknown, units: readonly string[], dialogue = false): string[] {
  const entries = isRecord(answer) && Array.isArray(answer.breaks) ? answer.breaks : []
  const breaks = entries.flatMap((entry) => {
    const number = Number(isRecord(entry) ? entry.sentence : Number.NaN)
    const counts = Number.isInteger(number) && number >= 2 && number <= units.length
    return counts ? [{ number, why: cleanText(entry.why) }] : []
  })
  if (breaks.length < FEWEST_BREAKS) return []
  return breaks.map(({ number, why }) => {
    const unit = `("${units[number - 1]}")`
    const reason = why && ` — ${why}`
    return dialogue
      ? `Line ${number} ${unit} does not react to line ${number - 1}${reason}. Make it answer, refuse, dodge or raise what was just said, or cut it; every line must push the same exchange one step on.`
      : `Sentence ${number} ${unit} does not follow from sentence ${number - 1}${reason}. Connect it to what came before (a because, a so, a but, an example, a consequence) or cut it; every sentence must carry the same line of thought one step on.`
  })
}

interface FlowQuestion extends FlowOptions, Asking {
  text: string
  /** The story before this text. */
  context?: string
}

/** A second opinion on whether a text is one line of thought; without one, no faults. */
export async function askForFlowFaults(question: FlowQuestion): Promise<string[]> {
  const { text, dialogue = false, entities, context = '' } = question
  const units = flowUnits(text, { dialogue, entities })
  const listing = flowListing(units, dialogue)
  const user = context
    ? ['THE STORY THIS SCENE CONTINUES:', context, '', IN_CONTEXT, '', listing].join('\n')
    : listing
  const asked = { system: flowCheckSystemPrompt(), user, temperature: 0.2, maxTokens: 1024 }
  const answer = await secondOpinion(question, asked, 'flow check skipped')
  return flowFaultsFromAnswer(answer, units, dialogue)
}
