import { oneLine, slotWant } from '@/making/research'
import type { Slot } from '../types'
import type { SourceId } from './sources'

/** What a plan wishes, and what does where that finds nothing. */
const CHAINS: Readonly<Record<string, readonly SourceId[]>> = {
  stock_photo: ['stockPhoto', 'aiImage'],
  stock_video: ['stockVideo', 'stockPhoto', 'aiImage'],
  ai_image: ['aiImage', 'stockPhoto'],
  ai_video: ['aiVideo', 'aiImage', 'stockVideo'],
  web_image: ['stockPhoto', 'aiImage'],
  web_video: ['stockVideo', 'aiImage'],
}

/** The sources of a slot in the order in which they are tried. What somebody else made is looked at before it is used. */
export function chainFor(slot: Slot): readonly SourceId[] {
  const { kind, named, list_item } = slot
  const isDrawn = kind?.startsWith('ai_')
  if (slotWant(slot) === 'picture') {
    if (isDrawn) return ['aiImage', 'stockPhoto']
    const ofEncyclopedia: SourceId[] = oneLine(named) || oneLine(list_item) ? ['webImage'] : []
    return ['webSearch', ...ofEncyclopedia, 'stockPhoto', 'aiImage']
  }
  if (!kind) return ['webSearch', 'stockVideo', 'stockPhoto', 'aiImage']
  const chain = CHAINS[kind] ?? CHAINS.stock_photo!
  return isDrawn ? chain : ['webSearch', ...chain]
}
