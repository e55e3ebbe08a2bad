/*
 * Describes how a clip moves and is cut, in three separate texts: the overall rhythm, one line for
 * each shot, and the shots that stand out from the rest. The rhythm text hands a clip with at most
 * one shot to a shorter single-take form, since averages and boundaries need at least two. The
 * breakdown works from joined shot rows, while the standout text compares each shot with the
 * averages of the same clip. All three turn raw readings into words through the shared measures,
 * and leave out a phrase whose reading is absent.
 */
import type { AnalysedShot } from '@/common/analysis'
import { extentOf, groupedBy, mean, median } from '@/common/basics'
import { cleanCaption, firstSentence, lowerInitial } from '../../measures/captions'
import { lumaOfLightness, warmthWords } from '../../measures/colours'
import { shotRows } from '../../measures/shots'
import { speechOrSilenceIn, speechSegments, wordGaps } from '../../measures/speech'
import { textsInRange } from '../../measures/writing'
import { bullets, clock, count, kept, measured, moving, percent, quoted } from '../forms'
import type { ProseInputs } from '../inputs'
import { lumasOf } from './look'
import { actionOf } from './told'

/**
 * An absent time counts as 0, so a shot without an end gets a length of zero or below. A caller
 * that averages lengths has to expect that.
 */
const lengthOf = ({ start_s = 0, end_s = 0 }: AnalysedShot) => end_s - start_s

function oneTake({ flow, media }: ProseInputs['motion']): string {
  const word = moving(flow?.per_shot?.[0]?.camera_motion)
  const length = media.duration_s
  return bullets([
    `The clip is one continuous take${length ? ` of ${measured(length, 1)} seconds` : ''}.`,
    'There are no transitions between shots and no cutting rhythm to describe.',
    word ? `The camera is ${word} across the take.` : 'Camera motion was not classified.',
  ])
}

/**
 * Puts the most frequent word first, each with its number of shots: pan, static, static becomes
 * "static (2), pan (1)".
 */
function camerasIn(words: readonly string[]): string {
  return [...groupedBy(words, (word) => word)]
    .sort(([, a], [, b]) => b.length - a.length)
    .map(([word, { length }]) => `${word} (${length})`)
    .join(', ')
}

const KINDS = { cut: 'hard cut', dissolve: 'dissolve', fade: 'fade' } as const
const isKind = (kind: string | undefined): kind is keyof typeof KINDS => kind !== undefined && kind in KINDS

/** What kinds of boundaries a film has, where the analysis has told them apart. */
export function transitionsOf(shots: readonly AnalysedShot[]): string | null {
  // The transition stored on a shot belongs to the boundary that opens it, so the first shot has
  // none to tell.
  const boundaries = shots.slice(1)
  // One boundary of unknown type makes the whole answer null. Otherwise the counts by type would
  // add up to fewer boundaries than the film has.
  if (boundaries.length === 0 || !boundaries.every(({ transition }) => isKind(transition))) return null
  // The sentence follows the order of KINDS, not the order in the film, and a kind that does not
  // occur is left out.
  const told = Object.entries(KINDS).flatMap(([kind, word]) => {
    const those = boundaries.filter(({ transition }) => transition === kind)
    // Hard cuts get a count without times. Dissolves and fades also list where each one starts.
    const places = kind === 'cut' ? '' : ` (${those.map(({ start_s }) => clock(start_s)).join(', ')})`
    return those.length > 0 ? [`${count(those.length, word)}${places}`] : []
  })
  return `By type, the boundaries are ${told.join(', ')}.`
}

export function motion(input: ProseInputs['motion']): string {
  const { record, shots, flow, media } = input
  if (!flow && shots.length === 0) return ''
  // A record with flow data but no shots also lands here and is told as one take.
  if (shots.length <= 1) return oneTake(input)
  const flows = flow?.per_shot ?? []
  // At least 1 from here on, because clips with fewer than two shots have already returned.
  const cuts = shots.length - 1
  // Shots without a usable length would pull the mean and the median down, so they are left out of
  // both. They still count as shots for the boundaries.
  const lengths = shots.map(lengthOf).filter((length) => length > 0)
  const [shortest, longest] = extentOf(lengths)
  const spoken = speechSegments(record)
  const gaps = wordGaps(record).length
  const length = media.duration_s ?? 0
  const extremes =
    lengths.length > 1 ? `, longest ${measured(longest, 1)}s and shortest ${measured(shortest, 1)}s` : ''
  // Only the first twelve shots get a line of their own. The boundary times and the averages still
  // cover the whole list.
  return bullets([
    flows.length > 0 &&
      `Camera motion runs ${camerasIn(flows.map((one) => one.camera_motion || 'unknown'))}.`,
    ...shotRows(record)
      .slice(0, 12)
      .map(({ number, start, end, flow: own }) => {
        const word = moving(own?.camera_motion)
        return `Shot ${number} runs ${clock(start)} to ${clock(end)}, ${measured(end - start, 1)}s${word ? `, camera ${word}` : ''}.`
      }),
    `There ${cuts === 1 ? 'is' : 'are'} ${count(cuts, 'cut boundary')}, at ${shots
      .slice(1)
      .map(({ start_s }) => clock(start_s))
      .join(', ')}.`,
    lengths.length > 0 &&
      `The mean shot runs ${measured(mean(lengths), 1)}s, median shot ${measured(median(lengths))}s${extremes}.`,
    length > 0 && `That is one cut every ${measured(length / shots.length)}s across ${measured(length, 1)}s.`,
    spoken.length > 0 &&
      `Speech occupies ${count(spoken.length, 'segment')}, the first at ${clock(spoken[0]!.start)}.`,
    gaps > 0 && `${count(gaps, 'silent stretch')} were measured between words.`,
    transitionsOf(shots) ??
      'Transition type was not measured. Whether a boundary is a cut, a dissolve or a wipe is not established.',
  ])
}

export function breakdown({ record }: ProseInputs['breakdown']): string {
  const rows = shotRows(record)
  if (rows.length === 0) return ''
  // Set while the rows are mapped and read afterwards for the closing line, so the mapping has to
  // run first.
  let isDescribed = false
  const lines = rows.map(({ number, start, end, shot, scene, flow, depth, color, action }) => {
    const caption = cleanCaption(scene?.caption)
    isDescribed ||= Boolean(caption)
    const camera = moving(flow?.camera_motion, shot.camera_motion)
    const luma = lumaOfLightness(color?.brightness)
    const cast = warmthWords(color?.warmth)
    const doing = actionOf(action)
    const texts = textsInRange(record, start, end)
    // The order here is the order in the printed line. A shot for which no phrase remains still
    // gets its line, reading "nothing measured".
    const phrases = kept([
      caption && `shows ${lowerInitial(firstSentence(caption)).replace(/\.$/, '')}`,
      camera && `camera ${camera}`,
      typeof depth?.foreground_fraction === 'number' &&
        `foreground ${percent(depth.foreground_fraction)} of the depth field`,
      luma !== null && `luma ${luma} of 255`,
      cast?.hue && `${cast.strength} ${cast.hue}`,
      doing && `action reads as "${doing}"`,
      texts.length > 0 && `writing in frame, not established as added: ${quoted(texts, '; ')}`,
      speechOrSilenceIn(record, start, end),
    ])
    return `Shot ${number} (${clock(start)}-${clock(end)}): ${phrases.join(', ') || 'nothing measured'}.`
  })
  // One captioned shot is enough to take the luma behind the subject off the list of what was not
  // measured.
  const unknown = isDescribed ? 'headroom and focus' : 'headroom, focus and the luma behind the subject'
  return [...lines, '', `Shot size, ${unknown} were not measured.`].join('\n')
}

export function standout({ shots, flow, color }: ProseInputs['standout']): string {
  if (shots.length < 2) return ''
  const average = mean(shots.map(lengthOf))
  const flows = flow?.per_shot ?? []
  const words = flows.map((one) => moving(one.camera_motion))
  // A shot whose motion has no word counts as different here, so a single pan among unclassified
  // shots can still be named as the only one.
  const isMixed = new Set(words).size > 1
  const lumas = lumasOf(color)
  const [darkest, brightest] = extentOf(lumas)
  return kept([
    ...shots.map((shot, place) => {
      const [number, length] = [shot.index ?? place + 1, lengthOf(shot)]
      // Without a positive average the limits below would compare against zero or less, so no shot
      // is judged by its length.
      if (average <= 0) return null
      // Lengths of 2, 2 and 8 seconds average 4, which puts the limits at 7.2 and 1.8: the shot of
      // 8 seconds is reported, and those of 2 seconds are not.
      if (length > 1.8 * average)
        return `Shot ${number} runs ${measured(length)}s against a ${measured(average)}s average, holding far longer than the rest.`
      return (
        length < 0.45 * average &&
        `Shot ${number} is ${measured(length)}s, well under the ${measured(average)}s average.`
      )
    }),
    ...flows.map(({ shot }, at) => {
      const word = words[at]
      // A lone static shot is not worth a sentence, and a clip with one kind of motion throughout
      // has no exception to name.
      const isOnly = isMixed && word && word !== 'static' && words.filter((one) => one === word).length === 1
      return isOnly && `Shot ${shot} is the only ${word} in the clip.`
    }),
    lumas.length > 1 &&
      brightest - darkest >= 24 &&
      `Brightness is not even across the clip: it runs ${darkest} to ${brightest} luma out of 255.`,
  ]).join(' ')
}
