/*
 * Words the ranking questions for a text model, for one insert or for several, and builds the
 * schemas for their answers. Both kinds share the same rules and show candidates by number. One
 * insert gets its order as a string of numbers, several get a list each under their own ids. The
 * prompt's example and its schema have to be changed together, along with the parser, which
 * accepts both forms.
 */
import type { ClipCandidate, InsertSlot } from '../types'
import { CANDIDATES_HEAD, candidateLines, insertBlock, slotLines } from './lines'
import type { RankEntry } from './types'

/**
 * One running text cut into lines: sentences go on from one entry to the next, so an entry can't
 * be moved or dropped by itself. Both prompts take it in whole.
 */
const RULES = [
  "Prefer specific, real pictures of what the insert's job asks for — the person or place named, the event, document",
  'or number talked about, or a picture that stands for the idea of the sentence — over generic stock.',
  'When the sentence names a person, event or place, a picture of that very one beats a typical picture of its kind;',
  'a picture of a different one of the same kind is wrong: push it down.',
  "Push down: another channel's show or programme, presenters, news anchors, talk shows, interviews, podcasts, reaction",
  'videos, intros, stock previews with watermarks, and pictures of a different country, city or event than the sentence',
  "talks about. Each candidate's channel or site helps to spot these.",
  'For pictures that fit equally well: a specific web picture first, then Wikimedia and Wikipedia, stock photos last.',
  'Put last: any picture or clip with a watermark, a stock-site logo or "preview" text printed over it.',
  'Put behind the plain ones: a picture or clip with words printed on it (headline, quote card, title card, text slide,',
  'infographic, screenshot, lyric or subtitled video). A supporting picture shows the thing, without words.',
  'When every insert shows ONE subject, a candidate of that very subject goes before every other.',
]

/** One insert alone. */
export const rankPrompt = (slot: InsertSlot, candidates: readonly ClipCandidate[]): string =>
  [
    'You pick footage for one insert of a video edit. The insert must do the same job as in the reference video',
    'and fit the topic of the edit and what is said at that moment.',
    ...slotLines(slot),
    '',
    CANDIDATES_HEAD,
    ...candidateLines(candidates),
    '',
    'Put all the candidates in order, best first.',
    ...RULES,
    "Write the order as the candidates' numbers in one string, best first, separated by spaces; the ones you do not",
    'name are tried after yours, in their listed order.',
    'Answer JSON: {"order": "<number> <number> ...", "why": "<one short line about the first>"}',
  ].join('\n')

/**
 * Shared by several fields; the length limit below goes onto a copy, so the other fields stay
 * unlimited.
 */
const text = { type: 'string' }

/** The order has room for every number once, so that a model can't go on for ever. */
export function rankSchema(candidates: readonly ClipCandidate[]) {
  // The letter in each key pays for the space after its number. Keys c1 to c10 add up to 9 × 2 + 3
  // = 21, and the numbers 1 to 10 with nine spaces between them take 20 characters. Without
  // candidates the sum is 0, and the limit is left out, since it would permit nothing but an empty
  // string.
  const maxLength = candidates.reduce((sum, { key }) => sum + key.length, 0)
  return {
    type: 'object',
    properties: { order: maxLength > 0 ? { ...text, maxLength } : text, why: text },
    required: ['order', 'why'],
  }
}

/** Several inserts in one question, which spares time. */
export const rankBatchPrompt = (entries: readonly RankEntry[]): string =>
  [
    'You pick footage for several inserts of a video edit. Each insert must do the same job as in the reference',
    'video and fit the topic of the edit and what is said at that moment. Judge every insert on its own, only',
    'against its own candidates (the numbers restart for each insert).',
    '',
    ...entries.flatMap(({ id, slot, base }) => [insertBlock(id, slot, base), '']),
    'For EVERY insert, put all its candidates in order, best first.',
    ...RULES,
    "Write each order as a list of the candidates' numbers, best first, each number once; the ones you do not name",
    'are tried after yours, in their listed order.',
    `Answer JSON: {${entries.map(({ id }) => `"${id}": {"why": "<one short line about its first>", "order": [<number>, <number>, ...]}`).join(', ')}}`,
  ].join('\n')

/**
 * Each insert's id is a required property, so that the model has to answer for all of them. The
 * ids must be unique within a batch, or one insert's schema would replace another's.
 */
export const rankBatchSchema = (entries: readonly RankEntry[]) => ({
  type: 'object',
  properties: Object.fromEntries(
    entries.map(({ id, base }) => {
      // The limit bounds how many numbers come, not which: repeated or unknown ones can still
      // appear and are sorted out in parsing. An insert without candidates gets no limit.
      const order = {
        type: 'array',
        items: { type: 'integer' },
        ...(base.length > 0 && { maxItems: base.length }),
      }
      // The reason stands before the order here, as in the batch prompt's example; the question
      // for a single insert has them the other way round.
      return [id, { type: 'object', properties: { why: text, order }, required: ['why', 'order'] }]
    }),
  ),
  required: entries.map(({ id }) => id),
})
