/*
 * Lists the writing read on screen as numbered blocks, preceded by a layout from top to bottom
 * when the texts sit at different heights. Each group of reads gets its number and its place in
 * the frame once, and the layout and the blocks both use these, so the bracketed numbers match.
 * Speech is looked up for all texts before the blocks are built, because a block may refer back to
 * an earlier one. The closing lines state how much was left out and how short a text could be
 * missed between samples.
 */
import { wasLookedAt } from '../../measures/coverage'
import { boxToFrameRect, type FrameRect, ocrSampleFrame, screenCell } from '../../measures/places'
import { speechWhileOnScreen } from '../../measures/speech'
import { type OnScreenTextGroup, onScreenTextGroups } from '../../measures/writing'
import { clock, count, groups, labelled, measured, percent } from '../forms'
import type { ProseInputs } from '../inputs'

/**
 * The number counts from 1 and is what the reader sees. A null place means the box could not be
 * put into the frame; such a text keeps its block but has no position lines and is not in the
 * layout.
 */
interface Text extends OnScreenTextGroup {
  number: number
  place: FrameRect | null
}

/** A smaller shift is the reader's own. */
const STILL_PX = 2

/**
 * Null means that movement was not measured, which is kept apart from a drift of up to two pixels,
 * which counts as standing still.
 */
function movementOf({ driftPx }: Text): string {
  if (driftPx === null) return 'no movement measured across reads'
  return driftPx <= STILL_PX ? 'it does not move' : `travels ${driftPx} px across the frame`
}

function whenOf({ first, last, singleFrame, frames, reads }: Text): string {
  const span = `${clock(first)}-${clock(last)}`
  if (singleFrame) return `${span}, read once on the shot's representative frame`
  const often = reads > 1 ? ` in ${count(reads, 'separate read')}` : ''
  return `${span}${frames > 0 ? `, read on ${count(frames, 'frame')}` : ''}${often}`
}

function layout(texts: readonly Text[]): (string | false)[] {
  const placed = texts.flatMap(({ place, ...text }) => (place ? [{ ...text, place }] : []))
  // Heights are rounded to steps of a twentieth of the frame: 0.50 and 0.52 both give 10 and share
  // a row, while 0.56 gives 11. A layout with a single row would tell nothing, so it is left out.
  const rows = new Set(placed.map(({ place }) => Math.round(place.cy * 20)))
  if (rows.size < 2) return []
  return [
    'Laid out on screen, top to bottom. The bracketed numbers are the TEXT blocks below.',
    ...placed
      .sort((a, b) => a.place.cy - b.place.cy)
      .map(
        ({ place, text, number }) =>
          `  ${percent(place.cy)} down   "${text}" [${number}] at ${percent(place.cx)} across`,
      ),
  ]
}

export function writing({ record, ocr, media, scene }: ProseInputs['type']): string {
  if (!ocr && !scene) return ''
  const { groups: found, dropped } = onScreenTextGroups(record)
  // An empty result has two meanings, and the coverage of the reading stage decides which of them
  // is printed.
  if (found.length === 0)
    return wasLookedAt(record, 'ocr')
      ? 'No on-screen text was detected in this video.'
      : 'Writing on screen was not measured.'
  const frame = ocrSampleFrame(record)
  const texts = found.map(
    (group, at): Text => ({ ...group, number: at + 1, place: boxToFrameRect(group.bbox, frame) }),
  )
  // Stays in the order of the texts, since the blocks find their speech by position.
  const said = texts.map(({ first, last }) => speechWhileOnScreen(record, { start_s: first, end_s: last }))
  const block = (text: Text, at: number) => {
    const { place, driftPx } = text
    // The first text with the same speech. If texts 1 and 3 share it, the third block prints "same
    // as TEXT 1"; for a first occurrence this equals its own position and the speech is written
    // out.
    const before = said.indexOf(said[at]!)
    return [
      `TEXT ${text.number} of ${texts.length}: "${text.text}"`,
      labelled(
        'source',
        `not established as added (${movementOf(text)}; and nothing separates an overlay from writing filmed in the room)`,
      ),
      labelled(
        'purpose',
        'not measured (nothing relates the writing to what is said or to what is in the frame)',
      ),
      labelled('when', whenOf(text)),
      place &&
        labelled(
          'where',
          `${screenCell(place)}, ${percent(place.cy)} down from the top, spans ${percent(place.left)} to ${percent(place.right)} of the width`,
        ),
      place &&
        labelled(
          'box',
          `${percent(place.left)}-${percent(place.right)} across, ${percent(place.top)}-${percent(place.bottom)} down`,
        ),
      driftPx !== null && driftPx > STILL_PX && labelled('motion', movementOf(text)),
      labelled('speech', before < at ? `same as TEXT ${before + 1}` : said[at]!),
    ]
  }
  // The gap between samples is the duration divided by the frames read: 30 seconds and 15 frames
  // give about 2 seconds.
  const frames = ocr?.per_frame?.length ?? 0
  const length = media.duration_s ?? 0
  return groups(
    [
      'There is writing on screen, listed below. None of it is established as added in the edit rather than filmed in the room.',
    ],
    layout(texts),
    ['Further writing, not established as added:'],
    ...texts.map(block),
    [dropped > 0 && `A further ${count(dropped, 'piece')} of writing was read and is not listed.`],
    [
      frames > 0 &&
        length > 0 &&
        `${count(frames, 'frame')} across the ${measured(length, 1)} seconds of this video were read for writing. Writing on screen for less than about ${measured(length / frames, 1)}s can fall between those frames unread.`,
    ],
  )
}
