/*
 * Finds the fitting moment of a video on its storyboard of small preview tiles. Picks are spread
 * over the video, their tiles cut out and laid on numbered sheets, and the vision model names one
 * number, which is checked and turned back into a time. That number counts the tiles really shown,
 * not the frames picked, so prompt, schema, labels and the final lookup must all go by the same
 * `shown` list. A missing helper, too few tiles or an unusable answer gives null.
 */
import { recordIn } from '@/common/basics'
import type { Storyboard } from '@/host/bridge'
import { unlessStopped } from '@/making/model'
import type { SearchDeps } from '../deps/types'
import { principlesHead, readAnswer, slotLines } from '../rank'
import { drawSheets } from '../sheets'
import { unique } from '../slot'
import type { ClipCandidate, InsertSlot, SeenMoment } from '../types'

const MOMENT_FRAMES = 18
/** Of the video, at each end: titles and credits. */
const MOMENT_EDGE = 0.04
/** The thing should be there already when the insert begins. */
const BEFORE_S = 1

/** Pictures from all over a video, as its preview has them. */
export function momentFrames(board: Omit<Storyboard, 'tileW' | 'tileH'>, max = MOMENT_FRAMES) {
  const { count, cols, rows, intervalS, sheets } = board
  const all = Math.floor(count)
  const perSheet = cols * rows
  // Written as a negated test so that a NaN count or interval fails it too.
  if (!(all >= 1 && perSheet >= 1 && intervalS > 0 && sheets.length > 0)) return []
  // Of 100 frames this leaves 4 to 95, and 18 evenly spaced picks run from one to the other. With
  // 2 frames both ends land on 1, which gives a single pick.
  const first = Math.min(all - 1, Math.ceil(all * MOMENT_EDGE))
  const last = Math.max(first, Math.floor(all * (1 - MOMENT_EDGE)) - 1)
  const most = Math.min(max, last - first + 1)
  const places = Array.from({ length: most }, (_, at) =>
    Math.round(most === 1 ? (first + last) / 2 : first + (at * (last - first)) / (most - 1)),
  )
  // Tiles are counted on across the sheets: with 5 by 4 on each, place 95 is cell 15 of sheet 4,
  // and at 2 s apart it shows second 190. Places beyond the sheets at hand are dropped before
  // numbering.
  return unique(places)
    .filter((place) => Math.floor(place / perSheet) < sheets.length)
    .map((place, at) => ({
      n: at + 1,
      atS: Number((place * intervalS).toFixed(2)),
      sheet: Math.floor(place / perSheet),
      cell: place % perSheet,
    }))
}

const momentPrompt = (slot: InsertSlot, count: number): string =>
  [
    'You choose the moment of ONE video that is shown in an edit as a short, SILENT supporting clip.',
    'The pictures are contact sheets of frames from that one video, in time order; every frame has a number on a yellow label.',
    'Pick the ONE frame that shows what is wanted most clearly: the thing, person, place or action itself, well visible, as a clean picture.',
    'A frame of someone only talking to a camera, a title card, a logo, a frame full of printed text, a black or blurred frame is a poor choice when another frame shows the thing.',
    'First say in a few words what the chosen frame shows, then give its number, then how well it fits from 0 (not at all) to 10 (exactly).',
    '',
    'WHAT IS WANTED:',
    ...slotLines(slot),
    '',
    `The frames are numbered 1 to ${count}. Answer as JSON: {"shows": "<a few words>", "frame": <number>, "fits": <0-10>}`,
  ].join('\n')

const momentSchema = (count: number) => ({
  type: 'object',
  properties: {
    shows: { type: 'string' },
    frame: { type: 'integer', minimum: 1, maximum: Math.max(1, count) },
    fits: { type: 'integer', minimum: 0, maximum: 10 },
  },
  required: ['shows', 'frame', 'fits'],
})

function parseMoment(answer: unknown, count: number) {
  const { frame, shows, fits } = recordIn(readAnswer(answer))
  const n = Math.round(Number(frame ?? Number.NaN))
  // NaN fails this comparison as well, so a missing or wordy frame number gives null.
  if (!(n >= 1 && n <= count)) return null
  return { n, shows: String(shows ?? '').trim(), fits: typeof fits === 'number' ? fits : null }
}

/** Has the vision model find the moment on the site's small preview pictures, without loading the video. */
export async function seenMoment(
  slot: InsertSlot,
  { url }: ClipCandidate,
  deps: SearchDeps,
): Promise<SeenMoment | null> {
  const { storyboard, sheetTiles, contactSheet, askVision, principles, line } = deps
  if (!storyboard || !sheetTiles || !contactSheet || !askVision) return null
  const board = await storyboard(url)
  const frames = board ? momentFrames(board) : []
  if (!board || frames.length < 2) return null
  // The sheets are cut side by side. Pictures are matched to their cells by position, and a tile
  // without a picture is left out.
  const cut = unique(frames.map(({ sheet }) => sheet)).map(async (sheet) => {
    const ofSheet = frames.filter((frame) => frame.sheet === sheet)
    const cells = ofSheet.map(({ cell }) => cell)
    const pictures = await sheetTiles(board.sheets[sheet]!, board, cells).catch(unlessStopped([]))
    return ofSheet.flatMap(({ atS }, at) => (pictures[at] ? [{ atS, url: pictures[at] }] : []))
  })
  const shown = (await Promise.all(cut)).flat().sort((a, b) => a.atS - b.atS)
  if (shown.length < 2) return null
  // Numbered afresh after the gaps are gone, so a label can differ from the frame's own `n`.
  const tiles = shown.map((frame, at) => ({ url: frame.url, label: String(at + 1) }))
  const sheets = await drawSheets(tiles, contactSheet, 's')
  const prompt = principlesHead(principles) + momentPrompt(slot, shown.length)
  const { answer } = await line(() => {
    // Checked when `line` runs the callback, not when it is handed over.
    deps.signal?.throwIfAborted()
    return askVision(prompt, sheets, {
      format: momentSchema(shown.length),
      plain: true,
      signal: deps.signal,
    })
  })
  const moment = parseMoment(answer, shown.length)
  if (!moment) return null
  const { n, shows, fits } = moment
  // Label 1 is index 0. A frame at 8 s gives 7, and one at 0.5 s gives 0.
  return { atS: Math.max(0, shown[n - 1]!.atS - BEFORE_S), shows, fits, frames: shown.length }
}
