import { parseTimecode } from '@/common/time'

const MOST_DECIMALS = 3

export function stepDecimals(step: number): number {
  if (!(step > 0)) return 0
  const [digits = '', exponent] = String(step).split('e')
  if (exponent) return Math.min(MOST_DECIMALS, Math.max(0, -Number(exponent)))
  return Math.min(MOST_DECIMALS, digits.split('.')[1]?.length ?? 0)
}

export interface NumberFormat {
  min: number
  max: number
  step: number
  decimals?: number
  pad?: boolean
}

export function shownNumber(value: unknown, { min, step, decimals = stepDecimals(step), pad }: NumberFormat) {
  const number = typeof value === 'number' && Number.isFinite(value) ? value : Number.isFinite(min) ? min : 0
  const fixed = number.toFixed(decimals)
  // No "-0" for what was rounded away.
  const text = Number(fixed) === 0 ? fixed.replace('-', '') : fixed
  return pad ? text : String(Number(text))
}

/** Comma and point both part the decimals; where a text has both, the first one groups thousands. "1:30" are seconds. */
function readNumber(text: string): number {
  if (text.includes(':')) return parseTimecode(text, 1) ?? Number.NaN
  const plain = text.replace(/\s/g, '').replace(/^[−–]/, '-')
  const grouping = /\.\d+,/.test(plain) ? /\./g : /,\d+\./.test(plain) ? /,/g : ''
  return Number.parseFloat(plain.replace(grouping, '').replace(',', '.'))
}

/** The number a typed text stands for, or null when it holds none. What a field can show people can also type. */
export function typedNumber(text: string, { min, max, decimals = 0, ...format }: NumberFormat) {
  const typed = readNumber(text)
  if (!Number.isFinite(typed)) return null
  const step = decimals > 0 ? Math.min(format.step, 10 ** -decimals) : format.step
  const snapped = step > 0 ? Number((Math.round(typed / step) * step).toFixed(stepDecimals(step))) : typed
  return Math.min(max, Math.max(min, snapped))
}
