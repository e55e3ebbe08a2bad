import { oneLine } from '@/common/basics'
import { type SlotPick, slotWant } from '@/making/research'
import type { OutsideDeps, OutsideMedia, Slot } from '../types'
import { stockPick } from './stock'

/** One slot while its sources are tried. */
export interface SourceContext {
  deps: OutsideDeps
  projectPath: string
  /** Of the film, where a slot doesn't say. */
  portrait: boolean
  /** Hits that a slot of this search has. */
  used: Set<string>
  /** What the search for all slots found for this one; null when that search failed. */
  found: SlotPick | null
  onStatus?: (text: string) => void
}

interface Source {
  label: string
  find(slot: Slot, context: SourceContext): Promise<OutsideMedia | null>
}

const fromStock = (kind: 'image' | 'video') => async (slot: Slot, context: SourceContext) => {
  const { deps, projectPath, used } = context
  const aspect = Number(slot.aspect)
  const portrait = aspect > 0 ? aspect < 1 : context.portrait
  const hit = await stockPick(slot, deps, { kind, portrait, used })
  if (!hit) return null
  const asset = await deps.importStockAsset({ ...hit, type: kind }, projectPath)
  return {
    id: asset.id,
    url: asset.url,
    path: asset.assetPath,
    type: kind,
    width: asset.width ?? hit.width ?? null,
    height: asset.height ?? hit.height ?? null,
    duration: kind === 'image' ? 0 : (asset.duration ?? hit.duration ?? 0),
    title: hit.title,
    attribution: asset.attribution,
    thumbnail: hit.thumbnail ?? null,
  }
}

/** Where pictures and clips come from. */
export const SOURCES = {
  webSearch: {
    label: 'Netzsuche',
    async find(slot, context) {
      const { deps, projectPath, onStatus } = context
      context.found ??= (await deps.webSearch([slot], projectPath, onStatus))[0] ?? null
      return context.found?.media ?? null
    },
  },
  stockPhoto: { label: 'Stockfoto', find: fromStock('image') },
  stockVideo: { label: 'Stockclip', find: fromStock('video') },
  aiImage: { label: 'KI-Bild', find: (slot, { deps, projectPath }) => deps.aiImage(slot, projectPath) },
  aiVideo: { label: 'KI-Clip', find: (slot, { deps, projectPath }) => deps.aiVideo(slot, projectPath) },
  webImage: {
    label: 'Bild aus dem Internet',
    find: (slot, { deps, projectPath }) => deps.webImage(slot, projectPath),
  },
} satisfies Record<string, Source>

export type SourceId = keyof typeof SOURCES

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
