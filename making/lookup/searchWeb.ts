import { attempt, oneLine } from '@/common/basics'
import { withoutMarkup } from '@/common/text'
import { type FetchBytes, textOf, withQuery } from './fetch'

const SEARCH_PAGE = 'https://html.duckduckgo.com/html/'

export interface WebResult {
  title: string
  url: string
  snippet: string
}

const ENTITIES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&quot;': '"',
  '&#x27;': "'",
  '&#39;': "'",
  '&lt;': '<',
  '&gt;': '>',
  '&nbsp;': ' ',
}

const plain = (html = '') =>
  oneLine(withoutMarkup(html).replace(/&(?:amp|quot|#x27|#39|lt|gt|nbsp);/g, (entity) => ENTITIES[entity]!))

/** The page counts what is clicked: the real address stands in its link. */
function addressIn(href: string): string {
  const link = href.replaceAll('&amp;', '&')
  const inside = /[?&]uddg=([^&]*)/.exec(link)?.[1]
  // Where it is not encoded as it should be, the link itself leads there too.
  const address = inside === undefined ? link : attempt(() => decodeURIComponent(inside), link)
  return address.startsWith('//') ? `https:${address}` : address
}

export const parseDuckDuckGo = (html: string): WebResult[] =>
  html
    .split('class="result__a"')
    .slice(1)
    .map((piece) => ({
      url: addressIn(/href="([^"]*)"/.exec(piece)?.[1] ?? ''),
      title: plain(/>([\s\S]*?)<\/a>/.exec(piece)?.[1]),
      snippet: plain(/class="result__snippet"[^>]*>([\s\S]*?)<\/a>/.exec(piece)?.[1]),
    }))
    .filter(({ title, snippet }) => title || snippet)

/** Searches the web; empty when it can't be reached or asks for a person. */
export async function searchWeb(
  query: string,
  { fetchBytes }: { fetchBytes: FetchBytes | null },
): Promise<WebResult[]> {
  const words = query.trim()
  if (!words || !fetchBytes) return []
  const answer = await fetchBytes(withQuery(SEARCH_PAGE, { q: words })).catch(() => null)
  return answer?.ok && answer.bytes.length > 0 ? parseDuckDuckGo(textOf(answer.bytes)) : []
}
