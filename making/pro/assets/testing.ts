import type { SlotPick } from '@/making/research'
import type { StockItem } from '@/making/stock'
import type { OutsideDeps, OutsideMedia } from './types'

export const medium = (id: string, more: Partial<OutsideMedia> = {}): OutsideMedia => ({
  id,
  url: `local-media:///p/${id}.jpg`,
  path: `/p/${id}.jpg`,
  type: 'image',
  width: 400,
  height: 300,
  title: id,
  ...more,
})

export const pick = (media: OutsideMedia | null, decision: SlotPick['decision'] = {}): SlotPick => ({
  media: media as SlotPick['media'],
  picked: null,
  log: `gesucht: „x“ → genommen: ${media ? `„${media.title}“` : 'nichts aus dem Netz'}`,
  tried: [],
  count: 1,
  ordered: [],
  decision,
})

export const stockItem = (id: string, more: Partial<StockItem> = {}): StockItem => ({
  id,
  source: 'pexels',
  type: 'image',
  title: id,
  preview: id,
  downloadUrl: `https://stock.example/${id}`,
  ...more,
})

/** Nothing is found anywhere, unless a test says so. */
export const outsideDeps = (more: Partial<OutsideDeps> = {}): OutsideDeps => ({
  webSearch: async (slots) => slots.map(() => pick(null)),
  searchPexelsImages: async () => ({ images: [] }),
  searchPixabayImages: async () => ({ images: [] }),
  searchPexelsVideos: async () => ({ videos: [] }),
  searchPixabayVideos: async () => ({ videos: [] }),
  importStockAsset: async ({ id, type, title }) => ({
    id,
    type,
    name: title,
    url: id,
    source: 'pexels',
    attribution: { license: '' },
  }),
  rankStock: async (_, items) => [...items],
  closeLook: async () => null,
  aiImage: async () => {
    throw new Error('kein Server')
  },
  aiVideo: async () => null,
  webImage: async () => null,
  cutOut: async ({ id }) => medium(`cut-${id}`, { width: 90, height: 80 }),
  faceBoxes: async () => [],
  cropToBox: async () => null,
  talkStill: async () => medium('talk'),
  removeAsset: async () => {},
  saveDecisions: async () => {},
  ...more,
})
