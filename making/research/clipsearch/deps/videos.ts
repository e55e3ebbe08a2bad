/*
 * Searches the web and YouTube and keeps "nothing found" apart from "could not ask". The video
 * search runs a web search limited to the site beside the host's own search and merges both. It
 * throws only when nothing was found and the host's search didn't succeed either.
 */
import { messageOf } from '@/common/basics'
import { desktop, type FoundVideo } from '@/host/bridge'
import { type FetchBytes, searchWeb, type WebResult } from '@/making/lookup'
import { mergeVideos, youtubeFromWeb } from '../video/results'

const SITE = 'youtube.com'
const MOST = 10

/** A web search that says why it found nothing. */
export async function searchWebOrFail(phrase: string, fetchBytes: FetchBytes): Promise<WebResult[]> {
  let failure = ''
  // Notes the latest failure as answers pass through, without changing them. It counts only if the
  // result list stays empty, so a failed fetch costs nothing when another one brought results.
  const remembering: FetchBytes = async (address) => {
    try {
      const answer = await fetchBytes(address)
      if (!answer.ok) failure = answer.error || 'fetch failed'
      return answer
    } catch (error) {
      failure = messageOf(error) || 'fetch failed'
      throw error
    }
  }
  const results = await searchWeb(phrase, { fetchBytes: remembering })
  if (results.length === 0 && failure) throw new Error(failure)
  return results
}

export async function searchVideos(phrase: string, fetchBytes: FetchBytes | null): Promise<FoundVideo[]> {
  // With allSettled, a rejection on one side doesn't throw away what the other found.
  const [web, site] = await Promise.allSettled([
    searchWeb(`site:${SITE} ${phrase}`, { fetchBytes }),
    desktop().webSearch.youtube(phrase, { count: MOST }),
  ])
  const answer = site.status === 'fulfilled' ? site.value : null
  const found = mergeVideos(
    youtubeFromWeb(web.status === 'fulfilled' ? web.value : []),
    answer?.success ? answer.items : [],
  )
  if (found.length > 0 || answer?.success) return found
  const reason = site.status === 'rejected' ? messageOf(site.reason) : !answer?.success && answer?.error
  throw new Error(reason || 'YouTube-Suche fehlgeschlagen')
}
