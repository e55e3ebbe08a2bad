/*
 * Builds the two questions put to a vision model and the schemas that hold its answers to a shape.
 * The first goes over many candidates and gets one row of bare values for each; the second asks
 * for places in a single picture. A row's values have no names, so their position alone tells what
 * they mean: the example row in the prompt and the schema both take their order from lookFields,
 * called with the same list flag. Tags are one [img] per picture, in the order of the pictures
 * sent along.
 */
import { oneLine } from '@/common/basics'
import { slotLines } from '../rank'
import { listOf, namedTerms } from '../slot'
import type { ClipCandidate, InsertSlot } from '../types'
import { lookFields } from './parse'

/**
 * The key is a name for one question, such as p1, and need not be the candidate's own key.
 */
export interface NamedCandidate {
  key: string
  candidate: ClipCandidate
}

/**
 * The criteria of the overview, in the words the model gets. The blank line of the finished prompt
 * is found by this array's length, so lines may be added or taken away here, but the array has to
 * stay first in the prompt.
 */
const TASK = [
  'You look at the candidates for one insert of a video edit. For EACH candidate answer:',
  '- shows: what you SEE in it, in a few words, not a sentence;',
  "- fit: 0 (not at all) to 10 (it shows exactly what the sentence says): how well what you see fits the sentence said at that moment and does the insert's job; a title card, another show's studio or an unrelated scene fits less, and so does a person whose head is cut off by the edge of the frame;",
  "- matches_subject: 0 to 10: how far its country, place, person and time are the ones the sentence talks about (another country's chart or a different person is 0);",
  '- talking: 1 when a person talks (to the camera, into a microphone, in a podcast, an interview, a vlog, a news programme or a talk show), else 0;',
  '- repeats: how close it comes to something already shown, 0 (something else) to 10 (the same view again);',
  '- named: 1 when it shows the very thing the sentence names, not a typical one of its kind or a different one; what you see counts, not the title (a clip whose title names a person but whose frames show somebody else is 0);',
  '- text_words: how many readable words are printed on it (headline, caption, subtitle, title card, label, ticker), for a clip on any of its frames, 0 when none;',
  '- watermark: 1 when a watermark, a stock-site or channel logo or preview text is printed over it, else 0.',
  'Judge every candidate on its own: use the whole scale.',
]

/**
 * Relies on the tiles being labelled with the number in the candidate's key, so that the model can
 * answer for p3 from a label that says 3.
 */
const SHEET =
  "Each candidate is a tile of the contact sheet, with its number on the yellow label in the tile's corner (tile 3 = p3); a video has three tiles with one number: the start, the middle and the end of the part that would be used. Its fit is the fit of its WEAKEST tile: a tile that shows only background, another scene or another person than the other tiles brings it down."

const single = (count: number) =>
  `These are ${count} candidates, each named by its id (a video comes as three frames, the start, the middle and the end of the part that would be used; its fit is the fit of its weakest frame):`

/**
 * Frames count before the kind: a video whose frames were made is described by them, and without
 * frames it is taken to be shown by its thumbnail.
 */
function whatItIs({ kind, frames }: Pick<ClipCandidate, 'kind' | 'frames'>): string {
  if (frames) {
    const part = 'of the stretch of a video that would be used'
    return frames.length > 1 ? `${frames.length} frames ${part}` : `a frame ${part}`
  }
  return kind === 'video' ? 'a frame (thumbnail) of a video' : 'a picture'
}

/**
 * The first field is the text one and is written out quoted; the others stand as bare names, since
 * their values are numbers. Fields shows, fit and talking give ["<shows>", fit, talking].
 */
const rowOf = (fields: readonly string[]) => `["<shows>", ${fields.slice(1).join(', ')}]`

/** Asks for the looks of several candidates at once, on a sheet or one by one. */
export function lookPromptMany(
  slot: InsertSlot,
  named: readonly NamedCandidate[],
  shownBefore: readonly string[],
  { tags = '', sheet = false }: { tags?: string; sheet?: boolean } = {},
): string {
  // Null when the slot belongs to no list. The list lines then drop out of the prompt, and
  // lookFields gets false, so the example row matches what was asked.
  const list = listOf(slot)
  const [term] = namedTerms(slot)
  const keys = named.map(({ key }) => key)
  const item = list && (list.category ? `the ${list.category} of ${list.item}` : list.item)
  // The index counts from 0 and is shown from 1: index 2 of 5 reads "3 of 5". An unknown index
  // becomes "?", and an unknown length leaves out the "of" part.
  const place =
    list && `${list.index === null ? '?' : list.index + 1}${list.len === null ? '' : ` of ${list.len}`}`
  // Lines that don't apply come out as false, empty or undefined and are filtered away at the end.
  // The filter sees positions before anything is removed: TASK has ten lines at 0 to 9, so the
  // empty string at 10 stays as a separator, while empty tags at 11 go.
  return [
    ...TASK,
    '',
    tags,
    sheet ? SHEET : single(named.length),
    ...named.map(
      ({ key, candidate }) => `${key}: ${whatItIs(candidate)} titled "${oneLine(candidate.title)}"`,
    ),
    ...slotLines(slot),
    shownBefore.length > 0 &&
      `Already shown in this video: ${shownBefore.map((text) => `"${text}"`).join('; ')}`,
    term &&
      `For named: does it show ${term} itself — this very ${slot.named_kind || 'thing'}? A picture of ${term} specifically fits better than a typical picture of that kind of thing.`,
    list && `The speaker names a list (item ${place}); this insert is about ${list.item}.`,
    list && `- shows_item: 1 when it shows ${item}, else 0 — does it show ${item}?`,
    `Answer JSON, one row per candidate with its values in this order: {"${keys[0] ?? 'c1'}": ${rowOf(lookFields(list !== null))}, ...} for all of ${keys.join(', ')}.`,
  ]
    .filter((line, at) => (line === '' ? at === TASK.length : Boolean(line)))
    .join('\n')
}

/**
 * Has to be called with the same slot as the prompt, since the slot decides whether the list field
 * is part of a row.
 */
export function lookSchema(keys: readonly string[], slot: InsertSlot) {
  const fields = lookFields(listOf(slot) !== null)
  // The first value is a string and the rest are whole numbers. Equal minimum and maximum lengths
  // keep a row from being cut short or growing, which would shift the meaning of its values.
  const row = {
    type: 'array',
    prefixItems: fields.map((_, at) => ({ type: at === 0 ? 'string' : 'integer' })),
    minItems: fields.length,
    maxItems: fields.length,
  }
  // Each key is required, so the model can't pass over a candidate it finds hard to judge.
  return {
    type: 'object',
    properties: Object.fromEntries(keys.map((key) => [key, row])),
    required: [...keys],
  }
}

/**
 * The criteria of the close look. Boxes are in thousandths of the picture, whatever its size in
 * pixels: [250, 0, 750, 500] is the middle half of the width and the upper half of the height.
 */
const CLOSE_TASK = [
  "One picture is about to be used as an insert of a video edit, cut to the insert's box. Look at it closely and answer:",
  "- subject_box: the whole of what the picture is about, as one box [left, top, right, bottom] in thousandths of the picture (0 to 1000): a person's head and shoulders; when a person holds, wears or stands by the thing the picture is about (a flag, a sign, a cap, a ballot box), that whole thing and not the hand or body beside it; a flag is its whole cloth, not its pole; [] when there is none;",
  "- keep_box: the part that must stay visible when the picture is cut to the insert's box, everything that carries its information (the chart, map or table with its labels and numbers, every face in a group or graphic, the whole of a flag or sign) as one box; [] when one person is the point;",
  '- text_box: every printed headline, title, caption, subtitle, label or other readable text, as one box; [] when none;',
  '- graphic: true when it is a chart, map, table, results board, infographic or a screenshot with text;',
  '- text_words: how many readable words it shows (0 when none);',
  '- marks: every watermark, logo, channel bug, news ticker or burned-in caption or subtitle, each as such a box; [] when none.',
]

/** Asks for places in one picture. */
export const closeLookPrompt = (
  { title, ...what }: Pick<ClipCandidate, 'kind' | 'frames' | 'title'>,
  tags = '',
): string =>
  [
    ...CLOSE_TASK,
    '',
    ...(tags ? [tags] : []),
    `This is ${whatItIs(what)} titled "${oneLine(title)}"`,
    'Answer JSON: {"subject_box": [left, top, right, bottom], "keep_box": [left, top, right, bottom], "text_box": [left, top, right, bottom], "graphic": <true|false>, "text_words": <number>, "marks": [[left, top, right, bottom], ...]}',
  ].join('\n')

/**
 * The number of items is left open because an empty list is the answer for "there is none"; a
 * fixed length of four would force the model to invent a box.
 */
const box = { type: 'array', items: { type: 'integer' } }

/**
 * With every field required, a missing thing has to be said outright as [], false or 0 and can't
 * be mistaken for a forgotten one.
 */
export const CLOSE_LOOK_SCHEMA = {
  type: 'object',
  properties: {
    subject_box: box,
    keep_box: box,
    text_box: box,
    graphic: { type: 'boolean' },
    text_words: { type: 'integer' },
    marks: { type: 'array', items: box },
  },
  required: ['subject_box', 'keep_box', 'text_box', 'graphic', 'text_words', 'marks'],
}

/** Where the pictures stand in a question. */
export const tagsFor = (pictures: readonly unknown[]): string => pictures.map(() => '[img]').join(' ')
