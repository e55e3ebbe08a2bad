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

export function newFormat({ from, to, ...known }: Omit<NewFormat, 'finer'>): NewFormat {
  const finer = shorterSide(to) / shorterSide(from)
  // Formats are rounded to even sizes.
  return { from, to, finer: Math.abs(finer - 1) < 0.01 ? 1 : finer, ...known }
}
