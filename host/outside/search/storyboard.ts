/*
 * Turns the storyboard formats on a video's page into one description of picture sheets: their
 * addresses, their grid and the seconds between pictures. The link is checked before the page is
 * read, and a video without sheets ends in an error.
 */
import type { Storyboard } from '@/host/bridge'
import { requireOutside } from '@/host/ground/http'
import { type Page, readPage } from '../downloader'
import { isYoutube } from './site'

/** The sheets with the largest pictures. */
export function storyboardOf({ formats = [], duration = 0 }: Page): Storyboard | null {
  const boards = formats.filter(
    ({ format_note, fragments }) => format_note === 'storyboard' && fragments?.length,
  )
  const best = boards.toSorted((a, b) => (b.width ?? 0) - (a.width ?? 0))[0]
  if (!best) return null
  const { columns: cols = 1, rows = 1, width: tileW = 0, height: tileH = 0, fps = 0 } = best
  const sheets = best.fragments!.map(({ url }) => url)
  const places = cols * rows * sheets.length
  // Without a frame rate the pictures are spread evenly over the duration. Three sheets of 5 × 4
  // have 60 places; at 1 fps a 40 s video fills 40 of them.
  const intervalS = fps > 0 ? 1 / fps : duration / places
  const count = intervalS > 0 ? Math.min(places, Math.max(1, Math.round(duration / intervalS))) : 0
  return { intervalS, count, cols, rows, tileW, tileH, sheets }
}

/** Small pictures of a whole video, without loading any of it. */
export async function readStoryboard(link: string): Promise<Storyboard> {
  if (!isYoutube(link)) throw new Error('not a YouTube video link')
  await requireOutside(link)
  const board = storyboardOf((await readPage(link)).page)
  if (!board) throw new Error('Das Video hat keine Vorschaubilder.')
  return board
}
