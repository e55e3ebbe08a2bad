/*
 * Turns letters into widths and positions through the given measurer. Letters are grouped into
 * runs of equal scale, since each scale needs its own font string, and runs are laid end to end.
 * Positions come from measuring growing prefixes, which are kept in the cache passed in.
 */
import { inRuns, type Lru } from '@/common/basics'
import type { TextStyle } from '../text/style'
import { cssFontString } from './font'
import type { TextItem } from './graphemes'
import type { TextMeasurer } from './types'

/**
 * One NaN or infinite width would otherwise spoil the sums after it.
 */
const finite = (width: number) => (Number.isFinite(width) ? width : 0)

const isAsLarge = ([first]: readonly TextItem[], { scale }: TextItem) => first!.scale === scale

/** Measures letters together with those before them, so that the pairs of a font keep their distance. */
export class Advances {
  constructor(
    private readonly style: TextStyle,
    private readonly measurer: TextMeasurer,
    private readonly prefixes: Lru<readonly number[]>,
  ) {}

  private fontAt = (scale: number) => cssFontString(this.style, this.style.size * scale)

  width(items: readonly TextItem[]): number {
    let sum = 0
    for (const run of inRuns(items, isAsLarge))
      sum += finite(this.measurer.width(run.map(({ text }) => text).join(''), this.fontAt(run[0]!.scale)))
    return sum
  }

  /** Of each letter alone. */
  widths = (items: readonly TextItem[]): number[] => items.map((item) => this.positions([item])[1]!)

  /** Where each letter begins, and where the last one ends. */
  positions(items: readonly TextItem[]): number[] {
    const positions = [0]
    for (const run of inRuns(items, isAsLarge)) {
      const font = this.fontAt(run[0]!.scale)
      const text = run.map((item) => item.text).join('')
      // The run length is part of the key because the same text can be split into a different
      // number of letters, which needs a list of another length.
      const widths = this.prefixes.get(`${font}\0${run.length}\0${text}`, () => {
        let prefix = ''
        // If "A" measures 60 and "AV" 112, the pair's narrowing already shows in the second
        // number.
        return run.map((item) => finite(this.measurer.width((prefix += item.text), font)))
      })
      // Prefix widths start from zero in each run, so they are moved to where the run before
      // ended.
      const start = positions.at(-1)!
      for (const width of widths) positions.push(start + width)
    }
    return positions
  }
}
