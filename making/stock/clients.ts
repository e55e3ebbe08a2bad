import type { importStockAsset } from './importAsset'
import type { StockSearchPage } from './types'

type Search<Kind extends 'images' | 'videos'> = (
  phrase: string,
  page: number,
  count: number,
) => Promise<Pick<StockSearchPage<Kind>, Kind>>

/** The libraries, as whoever searches several of them is given them. */
export interface StockClients {
  searchPexelsImages: Search<'images'>
  searchPixabayImages: Search<'images'>
  searchPexelsVideos: Search<'videos'>
  searchPixabayVideos: Search<'videos'>
  importStockAsset: typeof importStockAsset
}
