import { fittingFile } from './fitting'
import { askService } from './request'
import type { StockItem, StockSearchPage } from './types'

interface PexelsPage<Hit> {
  page: number
  total_results: number
  videos?: Hit[]
  photos?: Hit[]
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

function videoItem({ id, url, duration, image, user, video_files: files, ...film }: PexelsVideo): StockItem {
  const small = files.find(({ quality }) => quality === 'sd') ?? files[0]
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

const infoOf = ({ page, total_results }: PexelsPage<unknown>, perPage: number) => ({
  totalResults: total_results,
  page,
  hasMore: page * perPage < total_results,
})

async function videos(path: string, query: Record<string, string | number>, page: number, perPage: number) {
  const answer = await askService<PexelsPage<PexelsVideo>>('pexels', path, {
    ...query,
    page,
    per_page: perPage,
  })
  return { videos: (answer.videos ?? []).map(videoItem), ...infoOf(answer, perPage) }
}

async function images(
  path: string,
  query: Record<string, string | number>,
  [page, perPage]: [number, number],
  fallbackTitle?: string,
): Promise<StockSearchPage<'images'>> {
  const answer = await askService<PexelsPage<PexelsPhoto>>('pexels', path, {
    ...query,
    page,
    per_page: perPage,
  })
  return { images: (answer.photos ?? []).map(photoItem(fallbackTitle)), ...infoOf(answer, perPage) }
}

export const searchPexelsVideos = (
  query: string,
  page = 1,
  perPage = 15,
): Promise<StockSearchPage<'videos'>> => videos('/videos/search', { query }, page, perPage)

export const getPexelsTrendingVideos = (page = 1, perPage = 15): Promise<StockSearchPage<'videos'>> =>
  videos('/videos/popular', {}, page, perPage)

export const searchPexelsImages = (query: string, page = 1, perPage = 15) =>
  images('/v1/search', { query }, [page, perPage])

export const getPexelsCuratedImages = (page = 1, perPage = 15) =>
  images('/v1/curated', {}, [page, perPage], 'Curated Photo')
