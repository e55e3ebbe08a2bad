/*
 * Turns numbers and lists into the wording of the report. The helpers that join lines drop false,
 * null, undefined and empty strings, so a caller can write a condition straight into its list.
 */
import { isNumber } from '@/common/basics'

/** 1:05; with more digits 01:05. */
export function clock(seconds: unknown, digits = 1): string {
  // What is not a positive number reads as 0:00, and fractions are cut off: 65.9 gives 1:05.
  const whole = isNumber(seconds) && seconds > 0 ? Math.floor(seconds) : 0
  return `${String(Math.floor(whole / 60)).padStart(digits, '0')}:${String(whole % 60).padStart(2, '0')}`
}

export const measured = (value: unknown, decimals = 2): string =>
  isNumber(value) ? value.toFixed(decimals) : 'not measured'

export const percent = (share: number): string => `${(share * 100).toFixed(0)}%`

export function count(amount: number, noun: string): string {
  if (amount === 1) return `1 ${noun}`
  // Only nouns ending in boundary or ch have a plural of their own; all others take a plain s,
  // also after an amount of 0.
  return `${amount} ${noun.endsWith('boundary') ? noun.replace(/y$/, 'ies') : `${noun}${noun.endsWith('ch') ? 'es' : 's'}`}`
}

/**
 * Padding never shortens, so a label longer than the width pushes its text out of the column.
 */
export const labelled = (label: string, text: string, width = 10): string =>
  `  ${label.padEnd(width)} ${text}`

type Line = string | false | null | undefined

export const kept = (lines: readonly Line[]): string[] =>
  lines.filter((line): line is string => Boolean(line))
export const bullets = (lines: readonly Line[]): string =>
  kept(lines)
    .map((line) => `- ${line}`)
    .join('\n')

/** Groups of lines with an empty line between them. */
export const groups = (...all: readonly (readonly Line[])[]): string =>
  all
    .map((lines) => kept(lines).join('\n'))
    .filter(Boolean)
    .join('\n\n')

export const quoted = (texts: readonly string[], separator = ', '): string =>
  texts.map((text) => `"${text}"`).join(separator)

/**
 * Channels are rounded and missing ones count as 0: 12.6 and 40 give R13 G40 B0.
 */
export const triple = (rgb: readonly number[]): string => {
  const [red = 0, green = 0, blue = 0] = rgb.map(Math.round)
  return `R${red} G${green} B${blue}`
}

/** A camera's movement; one that nobody could name is none. */
export const moving = (...words: readonly (string | undefined)[]): string | undefined =>
  words.find((word) => word && word !== 'unknown')
