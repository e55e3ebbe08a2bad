/*
 * Finds one photo for a name on Wikimedia Commons. The search brings up to twelve files, and the
 * first that is a large enough JPEG or PNG and whose title matches the name is taken. Null means
 * that none of them fits.
 */
import { withoutMarkup } from '@/common/text'
import { askArchive, type FoundPhoto } from './archive'
import type { FetchBytes } from './fetch'
import { namesMatch, withoutFile } from './names'

export const COMMONS_API = 'https://commons.wikimedia.org/w/api.php'
/** Of the shorter side, in pixels: what is smaller shows too little. */
const MIN_PHOTO_SIDE = 400

/**
 * The artist arrives as HTML, often a link, while the credit is plain text.
 */
const plain = (html = '') => withoutMarkup(html).trim()

/** A photo of the media archive whose title names exactly this, or at least also this. */
export async function lookupCommons(
  name: string,
  {
    fetchBytes,
    minSide = MIN_PHOTO_SIDE,
    whole = true,
  }: { fetchBytes: FetchBytes; minSide?: number; whole?: boolean },
): Promise<FoundPhoto | null> {
  const pages = await askArchive(fetchBytes, COMMONS_API, {
    generator: 'search',
    gsrsearch: name,
    gsrnamespace: 6,
    gsrlimit: 12,
    prop: 'imageinfo',
    iiprop: 'url|mime|size|extmetadata',
    iiurlwidth: 1024,
  })
  for (const { title = '', imageinfo } of pages) {
    const { url, thumburl, mime = '', width = 0, height = 0, extmetadata } = imageinfo?.[0] ?? {}
    // The shorter side decides: 1200 by 300 fails at the default of 400. A missing size counts as
    // 0 and fails too.
    const isPhoto = url && /^image\/(jpeg|png)$/.test(mime) && Math.min(width, height) >= minSide
    if (!isPhoto || !namesMatch(name, title, { whole })) continue
    const artist = plain(extmetadata?.Artist?.value)
    // Prefers the version scaled to 1024 pixels of width and keeps the original as the fallback.
    return {
      url: thumburl ?? url,
      fallbackUrl: url,
      source: 'commons.wikimedia.org',
      credit: `Wikimedia Commons — ${withoutFile(title)}${artist ? ` (${artist})` : ''}`,
      mimeType: mime,
    }
  }
  return null
}
