/*
 * Searches two public picture services for a phrase and turns both answers into the same kind of
 * picture record. Each search builds an address, sends it through one shared helper that throws
 * when the fetch isn't ok, and parses the body as JSON. They treat trouble differently: a slow
 * Openverse answer gives way to an empty list, while the Commons search swallows failures except
 * those about too many requests or a body that isn't JSON.
 */
import { inTime } from '@/common/async'
import {
  type ArchiveAnswer,
  type ArchivePicture,
  COMMONS_API,
  type FetchBytes,
  picturesAmong,
  textOf,
  withQuery,
} from '@/making/lookup'

const OPENVERSE_API = 'https://api.openverse.org/v1/images/'
/** Slower answers are not worth the wait. */
const OPENVERSE_WAIT_MS = 8000
const MOST_TAGS = 12

async function ask<Answer>(fetchBytes: FetchBytes, address: string, name: string): Promise<Answer> {
  const answer = await fetchBytes(address)
  if (!answer.ok) throw new Error(`${name}: ${answer.error || 'fetch failed'}`)
  return JSON.parse(textOf(answer.bytes)) as Answer
}

interface OpenversePicture {
  title?: string
  url?: string
  thumbnail?: string
  foreign_landing_url?: string
  width?: number
  height?: number
  tags?: { name?: string }[]
  creator?: string
  provider?: string
  license?: string
  license_version?: string
}

async function askOpenverse(phrase: string, fetchBytes: FetchBytes): Promise<ArchivePicture[]> {
  const address = withQuery(OPENVERSE_API, { q: phrase, page_size: 20, mature: 'false' })
  const { results = [] } = await ask<{ results?: OpenversePicture[] }>(fetchBytes, address, 'Openverse')
  return results.flatMap(({ url, ...one }) => {
    // A picture without an address can't be loaded, so the empty list makes flatMap drop it.
    if (!url) return []
    // Licence "by" with version "4.0" becomes "BY 4.0"; trim removes the space that stays when
    // either is missing.
    const license = `${(one.license ?? '').toUpperCase()} ${one.license_version ?? ''}`.trim()
    // Nameless tags go before the cut to MOST_TAGS, so they don't use up places.
    const names = (one.tags ?? []).flatMap(({ name }) => name || [])
    return {
      title: one.title ?? '',
      url,
      thumbnail: one.thumbnail || url,
      page: one.foreign_landing_url || url,
      width: one.width ?? null,
      height: one.height ?? null,
      tags: names.slice(0, MOST_TAGS).join(', '),
      credit: `${one.creator || one.provider || 'Openverse'} — ${license} (Openverse)`.trim(),
    }
  })
}

/** Pictures under open licences; none when the service takes too long. */
export const searchOpenverse = (phrase: string, fetchBytes: FetchBytes): Promise<ArchivePicture[]> =>
  inTime(askOpenverse(phrase, fetchBytes), OPENVERSE_WAIT_MS, () => [])

/** Pictures of the media archive. Only too many questions count as a failure. */
export async function searchCommons(phrase: string, fetchBytes: FetchBytes): Promise<ArchivePicture[]> {
  const address = withQuery(COMMONS_API, {
    action: 'query',
    generator: 'search',
    gsrsearch: phrase,
    gsrnamespace: 6,
    gsrlimit: 12,
    prop: 'imageinfo',
    iiprop: 'url|mime|size|extmetadata',
    iiurlwidth: 640,
    format: 'json',
  })
  const name = 'Wikimedia Commons'
  // JSON.parse raises a SyntaxError for an error page sent in place of JSON, and that is passed on
  // like a 429. Other failures become an answer without pages, which ends as an empty list.
  const answer = await ask<ArchiveAnswer>(fetchBytes, address, name).catch((error: Error): ArchiveAnswer => {
    if (/\b429\b|too many requests/i.test(error.message) || error instanceof SyntaxError) throw error
    return {}
  })
  return picturesAmong(Object.values(answer.query?.pages ?? {}), name)
}
