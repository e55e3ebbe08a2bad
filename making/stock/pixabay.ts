/*
 * Searches Pixabay for videos and photos and maps the hits into the shared stock items. Both
 * searches go through ask, which adds the paging, and both kinds of hit share one way of building
 * the credit. Titles are the hit's tags, since the hits read here have no title of their own.
 */
import { fittingFile } from './fitting'
import { askService } from './request'
import type { StockItem, StockSearchPage } from './types'

const SITE = 'https://pixabay.com'
/** Had the stills of the service's videos before each size of a video named its own. */
const STILLS = 'https://i.vimeocdn.com'

interface PixabayHit {
  id: number
  tags: string
  user: string
  user_id: number
  pageURL: string
  views: number
  downloads: number
}

interface VideoSize {
  url: string
  thumbnail?: string
  width: number
  height: number
}

interface PixabayVideo extends PixabayHit {
  duration: number
  picture_id?: string
  videos: { large?: VideoSize; medium?: VideoSize; tiny?: VideoSize }
}

interface PixabayPhoto extends PixabayHit {
  imageWidth: number
  imageHeight: number
  webformatURL: string
  largeImageURL: string
}

interface PixabayPage<Hit> {
  totalHits: number
  hits: Hit[]
}

/**
 * Spread into both kinds of item. The address of the user's page is put together from name and
 * number, because the hit holds no ready one.
 */
const creditOf = ({ user, user_id, pageURL, views, downloads }: PixabayHit) => ({
  user,
  userUrl: `${SITE}/users/${user}-${user_id}/`,
  sourceUrl: pageURL,
  views,
  downloads,
})

/**
 * The still is taken from the tiny size, then the medium one, and last built from picture_id. An
 * empty thumbnail counts as missing too.
 */
function videoItem(hit: PixabayVideo): StockItem {
  const { large, medium, tiny } = hit.videos
  // The tiny size serves for the preview and isn't offered for the download. If neither of the
  // others has usable dimensions, width and height stay undefined and the download address is
  // empty.
  const fitting = fittingFile([large, medium])
  return {
    id: `pixabay_video_${hit.id}`,
    source: 'pixabay',
    type: 'video',
    title: hit.tags,
    duration: hit.duration,
    width: fitting?.width,
    height: fitting?.height,
    thumbnail: tiny?.thumbnail || medium?.thumbnail || `${STILLS}/video/${hit.picture_id}_640x360.jpg`,
    preview: tiny?.url ?? '',
    downloadUrl: fitting?.url ?? '',
    ...creditOf(hit),
  }
}

const photoItem = (hit: PixabayPhoto): StockItem => ({
  id: `pixabay_image_${hit.id}`,
  source: 'pixabay',
  type: 'image',
  title: hit.tags,
  width: hit.imageWidth,
  height: hit.imageHeight,
  thumbnail: hit.webformatURL,
  preview: hit.largeImageURL,
  downloadUrl: hit.largeImageURL,
  ...creditOf(hit),
})

/**
 * What a caller passes in more is added to the query last, so it would win over an equal name
 * before it.
 */
async function ask<Hit>(path: string, q: string, page: number, perPage: number, more = {}) {
  const query = { q, page, per_page: perPage, ...more }
  const { hits, totalHits } = await askService<PixabayPage<Hit>>('pixabay', path, query)
  // Calculated from the page asked for: page 2 of 15 reaches hit 30, so more follows from a total
  // of 31 upwards.
  return { hits, told: { totalResults: totalHits, page, hasMore: page * perPage < totalHits } }
}

export async function searchPixabayVideos(
  query: string,
  page = 1,
  perPage = 15,
): Promise<StockSearchPage<'videos'>> {
  const { hits, told } = await ask<PixabayVideo>('/videos/', query, page, perPage)
  return { videos: hits.map(videoItem), ...told }
}

export async function searchPixabayImages(
  query: string,
  page = 1,
  perPage = 15,
): Promise<StockSearchPage<'images'>> {
  // Photos are asked for at the root path, with the image type narrowed to photographs.
  const { hits, told } = await ask<PixabayPhoto>('/', query, page, perPage, { image_type: 'photo' })
  return { images: hits.map(photoItem), ...told }
}
