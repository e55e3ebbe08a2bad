import type { StockService } from '@/making/world/proxy'

/** One hit of a search. */
export interface StockItem extends Partial<StockAttribution> {
  id: string
  source: StockService | 'giphy'
  type: 'video' | 'image' | 'audio'
  title: string
  /** Seconds. */
  duration?: number
  width?: number
  height?: number
  thumbnail?: string
  /** A light version to show or play. */
  preview: string
  /** The file to import. */
  downloadUrl: string
  avgColor?: string
  views?: number
  downloads?: number
  description?: string
  artist?: string
  /** The cover of a piece of music. */
  image?: string
  tags?: string[]
  moods?: string[]
  instruments?: string[]
}

interface PageInfo {
  totalResults: number
  page: number
  hasMore: boolean
}

/** A page of a search; its hits stand under the name of their kind. */
export type StockSearchPage<Kind extends 'videos' | 'images' | 'sounds' | 'tracks'> = PageInfo &
  Record<Kind, StockItem[]>

/** The credit that travels with an imported item. */
export interface StockAttribution {
  user?: string
  userUrl?: string
  sourceUrl?: string
  license: string
}
