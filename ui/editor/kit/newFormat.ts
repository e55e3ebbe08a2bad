import { type Size, shorterSide } from '@/common/geometry'
import type { Composition } from '@/common/project'
import type { TextMeasure } from '@/common/text'

export interface Frames {
  from: Size
  to: Size
}

/** What it means for a film to get another frame. */
export interface NewFormat extends Frames {
  /** How many times as many pixels it then has along its shorter side. */
  finer: number
  measure: TextMeasure
  compositions?: readonly Composition[]
}

export function newFormat(format: Omit<NewFormat, 'finer'>): NewFormat {
  const finer = shorterSide(format.to) / shorterSide(format.from)
  // Formats are rounded to even sizes.
  return { ...format, finer: Math.abs(finer - 1) < 0.01 ? 1 : finer }
}
