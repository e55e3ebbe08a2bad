/*
 * Searches Freesound through askService and reshapes its hits into the stock items that all
 * libraries here share. The prefix in each id keeps equal numbers from two services apart.
 */
import { numberOr } from '@/common/basics'
import { askService } from './request'
import type { StockItem, StockSearchPage } from './types'

interface FreesoundHit {
  id: number
  name: string
  description?: string
  duration: unknown
  username: string
  previews?: Record<string, string>
  download: string
  license: string
  tags?: string[]
}

const soundItem = (hit: FreesoundHit): StockItem => ({
  id: `freesound_${hit.id}`,
  source: 'freesound',
  type: 'audio',
  title: hit.name,
  description: hit.description,
  duration: numberOr(hit.duration),
  preview: hit.previews?.['preview-hq-mp3'] ?? hit.previews?.['preview-lq-mp3'] ?? '',
  downloadUrl: hit.download,
  user: hit.username,
  license: hit.license,
  tags: hit.tags ?? [],
})

/**
 * The service sends back just the fields named here, so a field that soundItem starts to read has
 * to be added to this list as well.
 */
const FIELDS = 'id,name,description,duration,username,previews,download,license,tags'

export async function searchFreesound(
  query: string,
  page = 1,
  pageSize = 15,
): Promise<StockSearchPage<'sounds'>> {
  const { count, next, results } = await askService<{
    count: number
    next?: string | null
    results: FreesoundHit[]
  }>('freesound', '/search/text/', { query, page, page_size: pageSize, fields: FIELDS })
  // A next of null marks the last page, so paging doesn't depend on the total.
  return { sounds: results.map(soundItem), totalResults: count, page, hasMore: next !== null }
}
