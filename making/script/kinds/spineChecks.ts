/*
 * Checks a spine that was filled in, and the scenes meant to deliver it, and answers with
 * sentences that tell the writer what to change. spineFaults goes through the fields and the list,
 * and coverageFaults compares the scene outline with the spine's order. Both return an empty array
 * when there is nothing to object to, and also when there is no spine. The texts quote the
 * offending value and the field's own instruction, so each one can be understood alone.
 */
import { isRecord, listIn, recordIn, textIn } from '@/common/basics'
import { saysSame } from '../words/sameness'
import { cleanText } from '../words/values'
import { conceptSlug } from './concepts'
import { fillerPhraseIn } from './filler'
import { quoted, spineListCap } from './spineTexts'
import type { SpineField, SpineList, StorySpine } from './types'

/**
 * Applies to fields that set no minChars of their own.
 */
const MIN_SPINE_CHARS = 12

/** German writes every noun with a capital: there it marks no name. */
const capitalisationMarksNames = (language?: string | null): boolean => language?.toLowerCase() !== 'de'

/**
 * Prompt and entity words are pooled as the subject's vocabulary. If capitalsAreNames is not
 * given, capitals count as names.
 */
interface AnchorContext {
  promptWords?: readonly string[]
  entityWords?: readonly string[]
  capitalsAreNames?: boolean
}

/**
 * The space in front keeps the first word out, which has a capital anyway; the caller trims the
 * text for the same reason. Two small letters have to follow the capital, so a short word like
 * "In" does not pass for a name.
 */
const NAME_INSIDE = /\s[^\p{L}]*[A-ZÄÖÜ][a-zäöüß]{2,}/u

/**
 * Tested on words that are already in lower case. Left in, "die" would be taken for the start of
 * "Dieb" and anchor nearly any German sentence.
 */
const ARTICLE = /^(?:ein|der|die|das|the)$/

/** Words without their umlauts: "Baum" and "Bäume" are alike. */
const plainWords = (text: string): string[] =>
  (
    text
      .normalize('NFD')
      .replace(/\p{M}/gu, '')
      .toLowerCase()
      .match(/\p{L}{3,}/gu) ?? []
  ).filter((word) => !ARTICLE.test(word))

/** The same word, or one inside the other: "Klappbrücke" and "Brücken" speak of a "Brücke". */
function isOneThing(a: string, b: string): boolean {
  const [short, long] = a.length < b.length ? [a, b] : [b, a]
  // A word of three letters counts as a beginning if at most two letters follow: "wal" fits "wale"
  // but not "walnuss". From four letters on, any longer word that starts with it will do.
  const isWhole = short.length > 3 || long.length - short.length < 3
  // Inside a word a match needs five letters, as with "brucke" in "klappbrucken"; shorter ones
  // turn up in unrelated words by chance.
  return (isWhole && long.startsWith(short)) || (short.length > 4 && long.includes(short))
}

/** Whether a text speaks of this subject: by a number, a name or one of its words. */
function isAnchored(
  text: string,
  { promptWords = [], entityWords = [], capitalsAreNames = true }: AnchorContext = {},
): boolean {
  if (/\d/.test(text) || (capitalsAreNames && NAME_INSIDE.test(text.trim()))) return true
  const known = plainWords([...promptWords, ...entityWords].join(' '))
  // With no known words there is nothing to compare with, so the text is let through.
  return known.length === 0 || plainWords(text).some((word) => known.some((other) => isOneThing(word, other)))
}

/**
 * Reports the first fault that applies and stops, so a field gets one instruction at a time. The
 * order matters: an empty text would otherwise be called too short, and a stock phrase too vague.
 */
function valueFault(value: unknown, field: SpineField, path: string, context: AnchorContext): string | null {
  const text = textIn(value)
  if (field.enum) {
    // The value is compared in its slug form, which forgives capitals and arrows. Fields with a
    // fixed choice skip the checks for length, filler and subject below.
    if (field.enum.includes(conceptSlug(text))) return null
    return `spine.${path} must be exactly one of ${quoted(field.enum)}${text && ` — not "${text}"`}.`
  }
  if (!text) return `spine.${path} is missing. It must say: ${field.ask}.`
  if (text.length < (field.minChars ?? MIN_SPINE_CHARS))
    return `spine.${path} is too short to be a sentence ("${text}"). It must say: ${field.ask}.`
  const filler = fillerPhraseIn(text)
  if (filler)
    return `spine.${path} says nothing: "${text}". The phrase "${filler}" would be true of any subject. Replace it with something specific to this one.`
  if (field.anchored && !isAnchored(text, context))
    return `spine.${path} is too vague: "${text}". It mentions nothing from the subject and gives no number or name. Say something that would be FALSE about a different subject.`
  return null
}

/**
 * Compares the first two fields of an entry, whatever they are; further ones are not looked at.
 */
function repeatFault(entry: Record<string, unknown>, list: SpineList, number: number): string | null {
  const [first, second] = list.itemFields
  // If the first field may be shorter than a sentence it is treated as a label, and a label can
  // well recur in the text beside it.
  if (!first || !second || (first.minChars ?? MIN_SPINE_CHARS) < MIN_SPINE_CHARS) return null
  const [said, again] = [cleanText(entry[first.key]), cleanText(entry[second.key])]
  if (!saysSame(said, again)) return null
  return `spine.${list.key}[${number}]: "${again}" just repeats "${said}". The ${second.key} has to add something the ${first.key} did not say — ${second.ask}.`
}

function listFaults(value: unknown, list: SpineList, maxSteps: number, context: AnchorContext): string[] {
  const entries = listIn(value)
  const cap = spineListCap(list, maxSteps)
  const faults: (string | null)[] = []
  if (entries.length < list.min)
    faults.push(`spine.${list.key} has ${entries.length} entries, needs at least ${list.min}. ${list.ask}.`)
  else if (entries.length > cap)
    faults.push(`spine.${list.key} has ${entries.length} entries, at most ${cap} fit this video's length.`)
  // Entries beyond the cap are not checked singly, since the fault above already asks for fewer.
  // With five entries and a cap of three, the first three are examined.
  entries.slice(0, cap).forEach((raw, index) => {
    const entry = recordIn(raw)
    // Counted from one, so that the paths in the messages match how a reader counts.
    const number = index + 1
    for (const field of list.itemFields)
      faults.push(valueFault(entry[field.key], field, `${list.key}[${number}].${field.key}`, context))
    faults.push(repeatFault(entry, list, number))
  })
  return faults.filter((fault) => fault !== null)
}

/**
 * Without maxSteps the list is held to its own maximum and not to the number of scenes.
 */
interface SpineCheckOptions {
  promptWords?: readonly string[]
  entityWords?: readonly string[]
  maxSteps?: number
  language?: string | null
}

/** What a filled-in spine leaves open or says of any subject. */
export function spineFaults(
  value: unknown,
  spine: StorySpine | null | undefined,
  { maxSteps = 0, language, ...words }: SpineCheckOptions = {},
): string[] {
  if (!spine) return []
  const { fields, list, purpose } = spine
  // One fault that names all the keys replaces a separate complaint for each missing field.
  if (!isRecord(value)) {
    const keys = [...fields.map(({ key }) => key), ...(list ? [list.key] : [])]
    return [`"spine" is missing. ${purpose} Return a "spine" object with: ${keys.join(', ')}.`]
  }
  const context = { ...words, capitalsAreNames: capitalisationMarksNames(language) }
  const faults = fields.map((field) => valueFault(value[field.key], field, field.key, context))
  return [
    ...faults.filter((fault) => fault !== null),
    ...(list ? listFaults(value[list.key], list, maxSteps, context) : []),
  ]
}

/** Whether the scenes deliver the spine, all of it and in its order. */
export function coverageFaults(sceneOutline: unknown, spine: StorySpine | null | undefined): string[] {
  // A missing or empty outline is passed over here without a fault.
  if (!spine || !Array.isArray(sceneOutline) || sceneOutline.length === 0) return []
  const { order, opensFreely, mustCover } = spine
  // A row that is no object, or has no "covers", becomes an empty text and is reported as
  // "missing".
  const covers = sceneOutline.map((row) => cleanText(isRecord(row) ? row.covers : ''))
  const strange = covers.flatMap((part, index) =>
    order.includes(part)
      ? []
      : [
          `scene_outline[${index + 1}].covers is "${part || 'missing'}", which is not part of the spine. Use one of: ${order.join(', ')}.`,
        ],
  )
  // The checks below rely on positions in the order. An unknown part has position -1 and would be
  // reported a second time as going back, so naming errors have to be settled first.
  if (strange.length > 0) return strange

  const faults: string[] = []
  // The furthest position so far. Repeating a part is fine, because its position equals this one;
  // a smaller one is a step back. Skipping ahead is no fault here and is caught below if the part
  // is a must.
  let reached = 0
  covers.forEach((part, index) => {
    const at = order.indexOf(part)
    if (at < reached)
      faults.push(
        `scene_outline[${index + 1}] goes back to "${part}" after a later part of the spine. The scenes must run in the spine's order.`,
      )
    // Keeps the furthest point after a step back, so a second scene with the same early part is
    // reported too.
    reached = Math.max(reached, at)
  })
  if (!opensFreely && covers[0] !== order[0])
    faults.push(`The first scene must cover "${order[0]}", not "${covers[0]}".`)
  if (covers.at(-1) !== order.at(-1))
    faults.push(
      `The last scene must cover "${order.at(-1)}", not "${covers.at(-1)}" — that is what finishes the video instead of trailing off.`,
    )
  for (const part of mustCover)
    if (!covers.includes(part))
      faults.push(`No scene covers "${part}", and this kind of video does not work without it.`)
  return faults
}
