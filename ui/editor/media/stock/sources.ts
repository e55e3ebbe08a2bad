import {
  getPexelsCuratedImages,
  getPexelsTrendingVideos,
  searchPexelsImages,
  searchPexelsVideos,
  searchPixabayImages,
  searchPixabayVideos,
} from '@/making/stock'
import { hasApiKey } from '@/making/world/proxy'
import { STOCK_IMAGE_CATEGORIES, STOCK_VIDEO_CATEGORIES } from './categories'
import type { StockSource } from './useStockSearch'

/** What the panels of films and of pictures differ in. */
export interface VisualSource extends StockSource {
  /** The service's own list; asked for where a category has no words to search for. */
  popular: string
  icon: string
  /** What it finds, in the plural. */
  credit: string
  /** How long a clip of a hit is shown; absent for hits with a length. */
  duration?: number
}

const VIDEOS_A_PAGE = 12
const IMAGES_A_PAGE = 15

export const VIDEO_SOURCE: VisualSource = {
  tag: 'StockVideosPanel',
  finds: 'videos',
  label: 'Stock-Videos',
  categories: STOCK_VIDEO_CATEGORIES,
  popular: 'trending',
  favorites: 'stockVideos',
  icon: 'video',
  failed: 'Video-Suche fehlgeschlagen',
  credit: 'Videos',
  async find(query, page) {
    const isPopular = query === 'trending'
    const { videos, hasMore } = !hasApiKey('pexels')
      ? await searchPixabayVideos(isPopular ? 'popular' : query, page, VIDEOS_A_PAGE)
      : isPopular
        ? await getPexelsTrendingVideos(page, VIDEOS_A_PAGE)
        : await searchPexelsVideos(query, page, VIDEOS_A_PAGE)
    return { items: videos, hasMore }
  },
}

export const IMAGE_SOURCE: VisualSource = {
  tag: 'StockImagesPanel',
  finds: 'images',
  label: 'Stock-Bilder',
  categories: STOCK_IMAGE_CATEGORIES,
  popular: 'curated',
  favorites: 'stockImages',
  icon: 'image',
  failed: 'Bild-Suche fehlgeschlagen',
  credit: 'Bilder',
  duration: 3,
  async find(query, page) {
    const isPopular = query === 'curated'
    const { images, hasMore } = !hasApiKey('pexels')
      ? await searchPixabayImages(isPopular ? 'popular' : query, page, IMAGES_A_PAGE)
      : isPopular
        ? await getPexelsCuratedImages(page, IMAGES_A_PAGE)
        : await searchPexelsImages(query, page, IMAGES_A_PAGE)
    return { items: images, hasMore }
  },
}
