/*
 * Turns a spine into the texts the model reads: the instructions for filling it in, the JSON shape
 * to answer with, and a digest of the answer for later steps. The cap on list entries is worked
 * out here too and shared with the checks, so the number asked for and the number accepted agree.
 * A missing spine gives empty text.
 */
import { clamp, isRecord } from '@/common/basics'
import { cleanText } from '../words/values'
import type { SpineList, StorySpine } from './types'

/**
 * The letter test at the end asks for a whole word: "Is it safe" matches, "Island birds" does not.
 */
const ASKS =
  /^(?:can|could|do|does|did|is|are|was|were|will|would|should|how|why|what|when|where|who|which)(?!\p{L})/iu

/**
 * Opening words are recognised in English only; a prompt in another language needs its question
 * mark. An empty prompt is no question.
 */
function looksLikeQuestion(prompt?: string | null): boolean {
  const text = (prompt ?? '').trim()
  return text !== '' && (text.endsWith('?') || ASKS.test(text))
}

/** What the request is called in the outline's question: a topic is no question yet. */
export function subjectLabelFor(spine: StorySpine | null | undefined, prompt?: string | null): string {
  if (!spine) return 'Idea'
  const isTaught = spine.id === 'lesson' || spine.id === 'explain'
  return isTaught && !looksLikeQuestion(prompt)
    ? 'The topic the viewer wants to understand'
    : spine.promptLabel
}

/** The most entries that fit into so many scenes. */
export const spineListCap = ({ min, max, capByScenes }: SpineList, maxSteps = 0): number =>
  !(maxSteps > 0) || capByScenes === false ? max : clamp(maxSteps, min, max)

/**
 * Hands out a fresh array, so a caller may change it without touching the shared spine.
 */
export const spineOrder = (spine?: StorySpine | null): string[] => [...(spine?.order ?? [])]

export const quoted = (words: readonly string[]): string => words.map((word) => `"${word}"`).join(', ')

function listLines(list: SpineList, maxSteps: number): string[] {
  const cap = spineListCap(list, maxSteps)
  // A list may have no upper limit; then no maximum is named. For a list of 2 to 6, three scenes
  // give "Between 2 and 3", and no scene count gives "Between 2 and 6".
  const count = Number.isFinite(cap)
    ? `Between ${list.min} and ${Math.max(list.min, cap)} of them.`
    : `At least ${list.min} of them.`
  return [
    `  ${list.key}: ${list.ask}. ${count}`,
    ...list.itemFields.map(({ key, ask }) => `    ${key}: ${ask}.`),
  ]
}

/** How the model is asked to decide the story before it writes it. */
export function spinePromptPart(
  spine?: StorySpine | null,
  { maxSteps = 0 }: { maxSteps?: number } = {},
): string {
  if (!spine) return ''
  // The instructions state the same rules that coverageFaults enforces: known parts, running
  // order, first and last scene. A change to one needs the other.
  const { purpose, fields, list, order, opensFreely } = spine
  return [
    purpose,
    '',
    'Fill in "spine" first — it decides everything else:',
    ...fields.map(({ key, ask }) => `  ${key}: ${ask}.`),
    ...(list ? listLines(list, maxSteps) : []),
    '',
    'Every scene must say which part of the spine it delivers, in "covers".',
    `Allowed values for "covers": ${quoted(order)}.`,
    'The scenes must run in that order and never go back to an earlier part.',
    ...(opensFreely ? [] : [`The FIRST scene must cover "${order[0]}".`]),
    `The LAST scene must cover "${order.at(-1)}".`,
  ].join('\n')
}

/**
 * A fragment, not a complete JSON text: the indent and the closing comma let it stand among other
 * members of a larger object. The list comes after the fields.
 */
export function spineJsonShape(spine?: StorySpine | null): string {
  if (!spine) return ''
  const members = spine.fields.map(({ key }) => `    "${key}": string`)
  if (spine.list) {
    const items = spine.list.itemFields.map(({ key }) => `"${key}": string`).join(', ')
    members.push(`    "${spine.list.key}": [ { ${items} } ]`)
  }
  return ['  "spine": {', members.join(',\n'), '  },'].join('\n')
}

/** A spine as it was filled in, for whoever writes on. */
export function spineDigest(spine?: StorySpine | null, value?: unknown): string {
  // An answer that is no object gives empty text.
  if (!spine || !isRecord(value)) return ''
  const lines = spine.fields.flatMap(({ key }) => {
    const text = cleanText(value[key])
    return text ? [`  ${key}: ${text}`] : []
  })
  const { list } = spine
  const entries = list && value[list.key]
  if (list && Array.isArray(entries)) {
    lines.push(`  ${list.key}:`)
    // Entries keep their number even if one is blank, and blank parts are left out of the joined
    // line.
    entries.forEach((entry, index) => {
      const texts = list.itemFields
        .map(({ key }) => cleanText(isRecord(entry) ? entry[key] : ''))
        .filter(Boolean)
      lines.push(`    ${index + 1}. ${texts.join(' — ')}`)
    })
  }
  // The heading appears only if there is something to put under it.
  return lines.length > 0 ? ["This video's spine (everything you write serves it):", ...lines].join('\n') : ''
}
