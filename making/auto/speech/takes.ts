/*
 * Compares spoken recordings with the lines they belong to and returns the lines to record anew,
 * each with its faults as German text. checkTakes goes through the lines: soundFaults looks at the
 * stored asset and at the probe of its file, then a file shared with another line is added, and
 * the rate is weighed against the other lines if nothing else was found. Assets and probes are
 * looked up by line id, and nothing is kept between calls. failureText turns one result into a
 * line of text.
 */
import { clipText, median, oneLine, withComma } from '@/common/basics'
import type { AudioVerdict } from '@/common/media'
import { inWords } from '@/common/reasons'
import type { HandlerResult } from '@/common/results'
import { estimateSpeechSeconds, type NarrationLine } from '@/making/script'
import type { LineAsset } from '../records'
import { speakerOf } from './lines'

/**
 * In seconds: a file of 5.2 s that was recorded as 5.0 s passes, one of 5.4 s does not.
 */
const LENGTH_TOLERANCE_S = 0.3
/**
 * For a text estimated at 5 s, a recording shorter than 2 s counts as broken off.
 */
const CUT_OFF_SHARE = 0.4
const RATE_TOLERANCE = 0.4
/** Fewer other lines tell nothing of the usual rate. */
const FEWEST_OTHERS = 2
/**
 * A text with fewer letters gets no rate, neither as the line in question nor as one to compare
 * with.
 */
const FEWEST_LETTERS = 20
/** Letters that are heard for each digit: "1789" is siebzehnhundertneunundachtzig. */
const LETTERS_A_DIGIT = 8

export type Probe = HandlerResult<AudioVerdict>
export type CheckedLine = Pick<NarrationLine, 'id' | 'text' | 'speaker'>

/**
 * Both records are keyed by line id and may lack an entry: without a probe, only the stored facts
 * of the asset are checked.
 */
interface Recordings {
  assets: Readonly<Record<string, LineAsset | undefined>>
  probes: Readonly<Record<string, Probe | undefined>>
  language: string
}

/** How much of a text is heard; numbers are long. */
export const spokenLetters = (text: string): number =>
  oneLine(text)
    .replace(/(?<=\d)[.\s](?=\d{3})/g, '')
    .replace(/\d/g, 'x'.repeat(LETTERS_A_DIGIT)).length

const secondsOf = ({ id }: CheckedLine, { assets, probes }: Recordings): number => {
  const probe = probes[id]
  // The measured length wins; a missing or failed probe falls back to the stored one, and 0 stands
  // for an unknown length.
  return (probe?.success ? probe.durationS : assets[id]?.durationS) ?? 0
}

function rateOf(line: CheckedLine, recordings: Recordings): number | null {
  const seconds = secondsOf(line, recordings)
  const letters = spokenLetters(line.text)
  // Letters per second: 60 letters in 4 s give 15. An unknown length gives null, since dividing by
  // 0 would yield Infinity.
  return seconds > 0 && letters >= FEWEST_LETTERS ? letters / seconds : null
}

/** The rate of the other lines: the speaker's own where there are enough. */
function usualRate(line: CheckedLine, lines: readonly CheckedLine[], recordings: Recordings): number | null {
  // A null becomes an empty list, which flatMap drops, so only usable rates count towards
  // FEWEST_OTHERS.
  const ratesOf = (list: readonly CheckedLine[]) => list.flatMap((one) => rateOf(one, recordings) ?? [])
  const others = lines.filter(({ id }) => id !== line.id)
  const own = ratesOf(others.filter((other) => speakerOf(other) === speakerOf(line)))
  const rates = own.length >= FEWEST_OTHERS ? own : ratesOf(others)
  return rates.length >= FEWEST_OTHERS ? median(rates) : null
}

/** What is wrong with the sound of a recording, whatever its rate. */
function soundFaults(line: CheckedLine, recordings: Recordings): string[] {
  const asset = recordings.assets[line.id]
  // Everything below needs a recording, so this fault is returned alone.
  if (!asset?.path && !asset?.url) return ['es ist keine Aufnahme da']
  const faults: string[] = []
  // An asset that holds no text or no speaker can't be compared and passes these two checks.
  if (asset.text && asset.text !== line.text) faults.push('die Aufnahme spricht andere Worte')
  if (asset.speaker && asset.speaker !== speakerOf(line))
    faults.push('die Aufnahme hat die Stimme von jemand anderem')
  const probe = recordings.probes[line.id]
  if (!probe) return faults
  if (!probe.success) return [...faults, `die Aufnahme ist nicht lesbar (${inWords(probe.error)})`]
  const { durationS, empty, stuck, stuckRuns } = probe
  if (empty) faults.push('die Aufnahme ist stumm')
  const recorded = asset.durationS ?? 0
  if (durationS > 0 && recorded > 0 && Math.abs(durationS - recorded) > LENGTH_TOLERANCE_S)
    faults.push(`die Datei ist ${withComma(durationS, 1)} s lang statt ${withComma(recorded, 1)} s`)
  const expected = estimateSpeechSeconds(line.text, { language: recordings.language })
  if (durationS > 0 && durationS < CUT_OFF_SHARE * expected)
    faults.push(
      `sie bricht nach ${withComma(durationS, 1)} s ab, der Satz braucht etwa ${withComma(expected, 1)} s`,
    )
  // Only the first run is named; if the list is empty, the fault is told without times.
  const [run] = stuckRuns
  if (stuck)
    faults.push(
      `ein Laut hängt${run ? ` ab ${withComma(run.atS, 1)} s, ${withComma(run.forS, 1)} s lang` : ''}`,
    )
  return faults
}

/** The recordings that have to be made again. */
export function checkTakes(lines: readonly CheckedLine[], recordings: Recordings) {
  const fileOf = ({ id }: CheckedLine) => recordings.assets[id]?.path || recordings.assets[id]?.url
  return lines.flatMap((line) => {
    const faults = soundFaults(line, recordings)
    const file = fileOf(line)
    if (file && lines.some((other) => other.id !== line.id && fileOf(other) === file))
      faults.push('ein anderer Satz hat dieselbe Aufnahme')
    // Only its rate is odd: worth another take, but no reason to stop.
    const isDoubt = faults.length === 0
    // isDoubt is settled before the rate is judged, so where it is true in the result, the rate is
    // the only fault.
    const rate = isDoubt ? rateOf(line, recordings) : null
    const usual = rate && usualRate(line, lines, recordings)
    // With a usual rate of 10, a rate of 15 is off by 0.5 and reported as faster, while 13 is off
    // by 0.3 and passes.
    if (rate && usual && Math.abs(rate / usual - 1) > RATE_TOLERANCE)
      faults.push(`sie ist ${rate > usual ? 'viel schneller' : 'viel langsamer'} gesprochen als die übrigen`)
    return faults.length > 0 ? [{ lineId: line.id, text: line.text, faults, isDoubt }] : []
  })
}

export type TakeFailure = ReturnType<typeof checkTakes>[number]

/** For people; `hints` say why a line was not recorded. */
export const failureText = (
  { lineId, text, faults }: TakeFailure,
  hints: Readonly<Record<string, string>> = {},
): string => {
  const hint = hints[lineId] ? ` — ${hints[lineId]}` : ''
  return `„${clipText(text, 40)}“: ${faults.join(', ')}${hint}`
}
