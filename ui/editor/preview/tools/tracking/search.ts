import type { ActiveClip } from '@/common/timeline'
import { globalToast } from '@/ui/shell/toast'
import { commonSpan } from './followPlan'
import { pathOf } from './source'
import { sourceTimeAt } from './sourcePlace'

/** The stretch of a film to look through for a clip that shall go with it, from what is seen at `time` on. */
export function stretchFor(
  target: ActiveClip,
  take: readonly ActiveClip[],
  source: ActiveClip,
  time: number,
  fps: number,
) {
  const { start, end } = commonSpan(target, take)
  const times = take.flatMap((piece) => {
    const [from, to] = [Math.max(start, piece.start), Math.min(end, piece.start + piece.duration)]
    return from < to ? [sourceTimeAt(piece, from), sourceTimeAt(piece, to - 1 / fps)] : []
  })
  return {
    path: pathOf(source),
    start: Math.min(...times),
    end: Math.max(...times) + 1 / (source.mediaItem?.fps || 30),
    from: sourceTimeAt(source, time),
  }
}

/** Warns when a thing was lost in a part of the pictures; answers whether it was. */
export function toldLost(
  thing: string,
  places: readonly { confidence: number }[],
  least: number,
  made = 'die Keyframes',
): boolean {
  const known = places.filter(({ confidence }) => confidence >= least).length
  const lost = 1 - known / places.length
  if (lost <= 0.05) return false
  if (known < 2) throw new Error(`${thing} ist in keinem anderen Bild wiederzuerkennen.`)
  globalToast.warning(
    `${thing} war in ${Math.round(100 * lost)} % der Bilder nicht wiederzuerkennen. Prüfe dort ${made}.`,
  )
  return true
}
