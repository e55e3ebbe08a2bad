/*
 * Measures captions against the limits of a named standard and lists each breach with a message
 * and mostly a suggestion. checkCaptionCompliance sorts the clips by start, works out lines,
 * characters and the gap to the caption before, and hands these figures to each entry of RULES.
 * The rules keep no state of their own; only the end of the previous caption is carried along.
 * complianceSummary then counts the resulting list by severity and rule.
 */
import type { CaptionClip } from './srt'

interface CaptionLimits {
  maxCharsPerLine: number
  maxLines: number
  /** Characters a second. */
  maxCPS: number
  minDuration: number
  maxDuration: number
  /** Seconds between two captions; 0 for no rule. */
  minGap: number
}

const limits = (
  maxCharsPerLine: number,
  maxLines: number,
  maxCPS: number,
  minDuration: number,
  maxDuration: number,
  minGap: number,
): CaptionLimits => ({ maxCharsPerLine, maxLines, maxCPS, minDuration, maxDuration, minGap })

/**
 * Columns follow the parameters of limits, all numbers, so a swapped pair would go unnoticed by
 * the compiler. The keys form CaptionStandard, and a new row extends that type by itself.
 */
const CAPTION_STANDARDS = {
  cea608: limits(32, 4, 15, 0.667, 6, 0.067),
  cea708: limits(42, 15, 20, 0.667, 8, 0.067),
  broadcast: limits(37, 2, 15, 1, 7, 0.083),
  netflix: limits(42, 2, 20, 0.833, 7, 0.083),
  youtube: limits(42, 2, 20, 0.5, 10, 0),
}

export type CaptionStandard = keyof typeof CAPTION_STANDARDS

interface Breach {
  message: string
  suggestion?: string
}

interface CaptionViolation extends Breach {
  id: string
  clipId: string
  severity: 'error' | 'warning'
  rule: string
  time: number
  duration: number
}

interface Checked {
  text: string
  lines: string[]
  /**
   * Letters of all lines together, without the line breaks.
   */
  characters: number
  start: number
  duration: number
  /** Seconds since the caption before it ended; negative where they overlap. */
  gap: number
}

interface Rule {
  rule: string
  severity: CaptionViolation['severity']
  /**
   * Gives false where the rule is kept, one breach, or a list where several lines can break it.
   */
  find(caption: Checked, limits: CaptionLimits): Breach | readonly Breach[] | false
}

const ms = (seconds: number) => `${(seconds * 1000).toFixed(0)}ms`

const RULES: readonly Rule[] = [
  {
    rule: 'max-lines',
    severity: 'error',
    // Three lines with a maximum of two suggest 2 captions, as 1.5 is rounded up.
    find: ({ lines }, { maxLines }) =>
      lines.length > maxLines && {
        message: `Too many lines: ${lines.length} (max ${maxLines})`,
        suggestion: `Split into ${Math.ceil(lines.length / maxLines)} separate captions`,
      },
  },
  {
    rule: 'max-chars-per-line',
    severity: 'error',
    find: ({ lines }, { maxCharsPerLine }) =>
      lines.flatMap(({ length }, index) =>
        length > maxCharsPerLine
          ? {
              message: `Line ${index + 1}: ${length} chars (max ${maxCharsPerLine})`,
              suggestion: 'Break line into shorter segments',
            }
          : [],
      ),
  },
  {
    rule: 'reading-rate',
    severity: 'warning',
    // A duration of 0 is left to min-duration, which also spares the division. 30 characters in
    // 1.5 seconds make 20.0 a second; with a maximum of 15 the suggestion is 2.0s.
    find: ({ characters, duration }, { maxCPS }) =>
      duration > 0 &&
      characters / duration > maxCPS && {
        message: `Reading rate too fast: ${(characters / duration).toFixed(1)} CPS (max ${maxCPS})`,
        suggestion: `Increase duration to at least ${(characters / maxCPS).toFixed(1)}s or reduce text`,
      },
  },
  {
    rule: 'min-duration',
    severity: 'error',
    find: ({ duration }, { minDuration }) =>
      duration < minDuration && {
        message: `Duration too short: ${duration.toFixed(2)}s (min ${minDuration}s)`,
        suggestion: `Extend to at least ${minDuration}s`,
      },
  },
  {
    rule: 'max-duration',
    severity: 'warning',
    find: ({ duration }, { maxDuration }) =>
      duration > maxDuration && {
        message: `Duration too long: ${duration.toFixed(1)}s (max ${maxDuration}s)`,
        suggestion: 'Split into shorter segments',
      },
  },
  {
    rule: 'min-gap',
    severity: 'warning',
    // A thousandth of a second below zero still counts as touching, so that rounding in the sums
    // is not taken for an overlap. Such a pair is reported here as too close.
    find: ({ gap }, { minGap }) =>
      minGap > 0 &&
      gap > -0.001 &&
      gap < minGap && {
        message: `Gap too short: ${ms(gap)} (min ${ms(minGap)})`,
        suggestion: `Add at least ${ms(minGap)} gap before this caption`,
      },
  },
  {
    rule: 'empty-text',
    severity: 'error',
    // Catches texts of blanks or line breaks; clips with an empty text are filtered out before the
    // rules run.
    find: ({ text }) => !text.trim() && { message: 'Caption has no text content' },
  },
  {
    rule: 'overlap',
    severity: 'error',
    find: ({ gap }) =>
      gap < -0.001 && {
        message: `Overlaps previous caption by ${ms(-gap)}`,
        suggestion: 'Adjust timing to remove overlap',
      },
  },
]

/** Every breach of a caption standard, caption by caption. */
export function checkCaptionCompliance(
  clips: readonly CaptionClip[],
  standard: CaptionStandard = 'cea608',
): CaptionViolation[] {
  const limits = CAPTION_STANDARDS[standard]
  if (!limits) return []
  // Makes the gap of the first caption infinite, so neither min-gap nor overlap can apply to it.
  let previousEnd = Number.NEGATIVE_INFINITY
  // Sorting has to come before flatMap, because each gap is taken from the clip handled just
  // before. toSorted leaves the caller's array as it is.
  return clips
    .filter(({ captionData }) => captionData?.text)
    .toSorted((a, b) => a.start - b.start)
    .flatMap(({ id: clipId, start, duration, captionData }) => {
      const text = captionData!.text!
      const lines = text.split('\n')
      const characters = lines.join('').length
      const caption = { text, lines, characters, start, duration, gap: start - previousEnd }
      // Set after the gap has been computed; earlier, each caption would be measured against its
      // own end.
      previousEnd = start + duration
      // False becomes an empty list and a single breach a list of one, so all results are joined
      // alike. Ids are given afterwards and run through the whole result.
      return RULES.flatMap(({ rule, severity, find }) =>
        [find(caption, limits) || []]
          .flat()
          .map((breach) => ({ clipId, severity, rule, time: start, duration, ...breach })),
      )
    })
    .map((violation, index) => ({ id: `v_${index + 1}`, ...violation }))
}

export function complianceSummary(violations: readonly Pick<CaptionViolation, 'rule' | 'severity'>[]) {
  const byRule: Record<string, number> = {}
  for (const { rule } of violations) byRule[rule] = (byRule[rule] ?? 0) + 1
  // There are just two severities, so whatever is no error is a warning.
  const errors = violations.filter(({ severity }) => severity === 'error').length
  return { total: violations.length, errors, warnings: violations.length - errors, byRule }
}
