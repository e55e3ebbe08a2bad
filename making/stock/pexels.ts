/*
 * Searches Pexels for videos and photos, by words or from its popular and curated lists. Each
 * exported function goes through ask, which sends the request and works out the paging, and then
 * maps the hits into the shared stock items. Videos come in several files, of which one is chosen
 * for the preview and one for the import.
 */
import { fittingFile } from './fitting'
import { askService } from './request'
import type { StockItem, StockSearchPage } from './types'

interface PexelsPage {
  page: number
  total_results: number
  videos?: PexelsVideo[]
  photos?: PexelsPhoto[]
}

interface PexelsVideo {
  id: number
  url: string
  duration: number
  width: number
  height: number
  image: string
  user?: { name: string; url: string }
  video_files: { quality: string; link: string; width?: number | null; height?: number | null }[]
}

interface PexelsPhoto {
  id: number
  url: string
  alt?: string
  width: number
  height: number
  avg_color: string
  photographer: string
  photographer_url: string
  src: { medium: string; large: string; original: string }
}

/** The words of an address that ends in them and a number, with or without a slash. */
const titleOf = (url: string) =>
  (url.split('/').findLast(Boolean) ?? '').replace(/-\d+$/, '').replaceAll('-', ' ')

/**
 * The size given is that of the file to be downloaded, not of the film as a whole, which is just
 * the fallback when the chosen file tells none.
 */
function videoItem({ id, url, duration, image, user, video_files: files, ...film }: PexelsVideo): StockItem {
  // The preview takes the first file of "sd" quality, else whichever comes first. With no files at
  // all, both addresses end up empty.
  const small = files.find(({ quality }) => quality === 'sd') ?? files[0]
  // fittingFile passes over files without a width and height, so a list in which none has them
  // falls back to its first file.
  const fitting = fittingFile(files) ?? files[0]
  return {
    id: `pexels_video_${id}`,
    source: 'pexels',
    type: 'video',
    title: titleOf(url),
    duration,
    width: fitting?.width ?? film.width,
    height: fitting?.height ?? film.height,
    thumbnail: image,
    preview: small?.link ?? '',
    downloadUrl: fitting?.link ?? '',
    user: user?.name,
    userUrl: user?.url,
    sourceUrl: url,
  }
}

/**
 * The outer call fixes the title for photos without alt text; when it is left out, the title comes
 * from the words in the page address.
 */
const photoItem =
  (fallbackTitle?: string) =>
  ({ id, url, alt, width, height, src, ...photo }: PexelsPhoto): StockItem => ({
    id: `pexels_image_${id}`,
    source: 'pexels',
    type: 'image',
    title: alt || (fallbackTitle ?? titleOf(url)),
    width,
    height,
    thumbnail: src.medium,
    preview: src.large,
    downloadUrl: src.original,
    user: photo.photographer,
    userUrl: photo.photographer_url,
    sourceUrl: url,
    avgColor: photo.avg_color,
  })

/**
 * Serves both kinds of media: the list that an answer doesn't contain becomes empty, so callers
 * read just their own.
 */
async function ask(path: string, query: Record<string, string>, page: number, perPage: number) {
  const answer = await askService<PexelsPage>('pexels', path, { ...query, page, per_page: perPage })
  const { videos = [], photos = [], total_results: totalResults } = answer
  // Paging goes by the page number that the service reports. Page 2 of 15 covers 30 hits, so a
  // total of 31 means there is more.
  return {
    videos,
    photos,
    told: { totalResults, page: answer.page, hasMore: answer.page * perPage < totalResults },
  }
}

async function videos(...asked: Parameters<typeof ask>): Promise<StockSearchPage<'videos'>> {
  const answer = await ask(...asked)
  return { videos: answer.videos.map(videoItem), ...answer.told }
}

export const searchPexelsVideos = (query: string, page = 1, perPage = 15) =>
  videos('/videos/search', { query }, page, perPage)

export const getPexelsTrendingVideos = (page = 1, perPage = 15) =>
  videos('/videos/popular', {}, page, perPage)

export async function searchPexelsImages(
  query: string,
  page = 1,
  perPage = 15,
): Promise<StockSearchPage<'images'>> {
  const { photos, told } = await ask('/v1/search', { query }, page, perPage)
  return { images: photos.map(photoItem()), ...told }
}

export async function getPexelsCuratedImages(page = 1, perPage = 15): Promise<StockSearchPage<'images'>> {
  const { photos, told } = await ask('/v1/curated', {}, page, perPage)
  return { images: photos.map(photoItem('Curated Photo')), ...told }
}
