import type { ClipCandidate } from '../types'

/** Short videos are found by a web search on this site. */
export const TIKTOK = 'tiktok.com'

/** Agencies whose pictures carry watermarks; without an ending, of any country. */
const WATERMARK_SITES = [
  'shutterstock.com',
  'gettyimages',
  'istockphoto.com',
  'alamy.com',
  'alamy.de',
  'dreamstime.com',
  '123rf.com',
  'stock.adobe.com',
  'ftcdn.net',
  'depositphotos.com',
  'bigstockphoto.com',
  'vectorstock.com',
  'canstockphoto',
  'stockfresh.com',
  'pond5.com',
  'storyblocks.com',
  'agefotostock.com',
]
const OF_WATERMARKS = new RegExp(
  `(^|\\.)(${WATERMARK_SITES.map((site) => (site.includes('.') ? site.replaceAll('.', '\\.') : `${site}\\.[a-z.]+`)).join('|')})$`,
  'i',
)

/** The host of an address; empty for other texts. */
export const siteOf = (address: string): string => URL.parse(address)?.hostname.replace(/^www\./, '') ?? ''

type Addresses = Partial<Pick<ClipCandidate, 'url' | 'mediaUrl' | 'thumbnail' | 'site'>>

export const fromWatermarkSite = ({ url, mediaUrl, thumbnail, site }: Addresses): boolean =>
  [url, mediaUrl, thumbnail, site && `https://${site}`].some((address) =>
    OF_WATERMARKS.test(siteOf(address || '')),
  )

/** The account of a link to a short video; null for all other links. */
export function tiktokAccount(link: string): string | null {
  const url = URL.parse(link)
  const isThere = url && url.hostname.replace(/^(www|m)\./, '') === TIKTOK
  return (isThere && /^\/(@[^/]+)\/video\/\d+\/?$/.exec(url.pathname)?.[1]) || null
}
