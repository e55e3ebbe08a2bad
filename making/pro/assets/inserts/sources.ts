import type { SlotPick } from '@/making/research'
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
