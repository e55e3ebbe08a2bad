/*
 * Searches Jamendo for tracks and reshapes them into the shared stock items. Paging is translated
 * from page numbers into the offset that the service expects, and the answer's full count, where
 * there is one, decides whether more pages follow.
 */
import { numberOr } from '@/common/basics'
import { askService } from './request'
import type { StockItem, StockSearchPage } from './types'

interface JamendoTrack {
  id: string
  name: string
  artist_name: string
  duration: unknown
  audio: string
  image?: string
  shareurl?: string
  license_ccurl?: string
  musicinfo?: { tags?: { genres?: string[]; vartags?: string[]; instruments?: string[] } }
}

interface JamendoAnswer {
  headers?: { results_fullcount?: unknown }
  results?: JamendoTrack[]
}

/**
 * The values the request may carry for these two options. Anything else is left out of the query
 * without an error.
 */
const CHOICES = {
  vocalinstrumental: ['instrumental', 'vocal'],
  speed: ['verylow', 'low', 'medium', 'high', 'veryhigh'],
}

const trackItem = (track: JamendoTrack): StockItem => {
  const { genres = [], vartags = [], instruments = [] } = track.musicinfo?.tags ?? {}
  return {
    id: `jamendo_${track.id}`,
    source: 'jamendo',
    type: 'audio',
    title: track.name,
    artist: track.artist_name,
    duration: numberOr(track.duration),
    preview: track.audio,
    downloadUrl: track.audio,
    image: track.image,
    tags: genres,
    moods: vartags,
    instruments,
    sourceUrl: track.shareurl,
    license: track.license_ccurl || 'Creative Commons',
  }
}

export async function searchJamendoTracks(
  tags: string,
  page = 1,
  limit = 20,
  options: Partial<Record<'order' | 'search' | 'vocalinstrumental' | 'speed', string>> = {},
): Promise<StockSearchPage<'tracks'>> {
  // Pages count from 1, so page 3 with a limit of 20 starts at offset 40.
  const offset = (page - 1) * limit
  const chosen = Object.entries(CHOICES).flatMap(([name, values]) => {
    const value = options[name as keyof typeof CHOICES]
    return value && values.includes(value) ? [[name, value]] : []
  })
  const { headers, results = [] } = await askService<JamendoAnswer>('jamendo', '/tracks/', {
    format: 'json',
    limit,
    offset,
    include: 'musicinfo',
    order: options.order || 'popularity_total',
    fullcount: '1',
    ...(tags && { fuzzytags: tags }),
    ...(options.search && { search: options.search }),
    ...Object.fromEntries(chosen),
  })
  // A missing count is taken as unknown. With offset 40 and limit 20, a count of 60 ends the
  // paging and 61 goes on; without a count, a full page of 20 suggests more, and 19 tracks mean
  // the end.
  const count = numberOr(headers?.results_fullcount)
  return {
    tracks: results.map(trackItem),
    totalResults: count || results.length,
    page,
    hasMore: count > 0 ? offset + limit < count : results.length === limit,
  }
}
