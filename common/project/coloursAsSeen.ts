import { isRecord, numberOr, tenths } from '@/common/basics'
import type { TimelineClip } from './clip'
import { inside } from './lightAsSeen'

type SavedRecord = Readonly<Record<string, unknown>>

const partOf = (adjust: SavedRecord, name: string) => {
  const part = adjust[name]
  return isRecord(part) ? part : {}
}

/** "Sättigung" was grey from -67 on, and "Dynamik" the same slider at half its strength: one value tells both. */
function adjustAsSeen(adjust: SavedRecord): SavedRecord {
  const { saturation, ...color } = partOf(adjust, 'color')
  const { vibrance, ...light } = partOf(adjust, 'light')
  if (saturation === undefined && vibrance === undefined) return adjust
  const share = Math.max(0, 1 + 0.015 * numberOr(saturation)) * (1 + 0.0075 * numberOr(vibrance))
  const richness = tenths((100 * (share - 1)) / (share > 1 ? 1.5 : 1))
  return { ...adjust, color: { ...color, richness }, ...(adjust.light !== undefined && { light }) }
}

/** Clips of earlier versions, as colourful as they were. */
export function coloursAsSeen(clip: TimelineClip): TimelineClip {
  const own = [
    ['simpleColor', 'adjust'],
    ['simpleColor', 'beforeLook', 'adjust'],
  ]
  const recoloured = own.reduce((now, names) => inside(now, ['props', ...names], adjustAsSeen), clip)
  return inside(recoloured, ['renderedFrom'], (from) => coloursAsSeen(from as never))
}
