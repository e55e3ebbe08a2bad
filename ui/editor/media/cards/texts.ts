/*
 * Turns facts about a media item into the short German texts that its list entry and its warnings
 * show. The format functions share one rule: a value that is missing or makes no sense becomes a
 * dash, so callers need no check of their own. The text about a cut-off file reuses the duration
 * format for the point where the rest is missing.
 */
import { padded } from '@/common/basics'
import type { MediaItem } from '@/common/project'

/** 1:05, or 1:02:05 from an hour on. */
export function formatListDuration(duration: number | null | undefined): string {
  // Zero, NaN and negative lengths end here along with null and undefined.
  if (!duration || !Number.isFinite(duration) || duration < 0) return '—'
  // Rounding comes before the split, so that 59.6 becomes 60 and reads 1:00; rounding the rest
  // alone could give 0:60.
  const seconds = Math.round(duration)
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes}:${padded(seconds % 60)}`
  return `${Math.floor(minutes / 60)}:${padded(minutes % 60)}:${padded(seconds % 60)}`
}

export function formatListResolution(item: MediaItem): string {
  const metadata = item.metadata as { width?: number; height?: number } | undefined
  // Width and height are looked up separately, and a 0 on the item also falls through to the
  // metadata.
  const width = item.width || metadata?.width
  const height = item.height || metadata?.height
  return width && height ? `${width}×${height}` : '—'
}

/** A rate may be written as a fraction, such as 30000/1001. */
export function formatListFps(item: MediaItem): string {
  const rate = item.fps ?? item.frameRate ?? item.metadata?.fps
  if (rate == null || rate === '') return '—'
  // "30000/1001" gives 30000 and 1001, shown as 29.97; a plain "25" takes 1 as its denominator.
  // "30/0" gives Infinity and "0/0" NaN, and both end as a dash.
  const [numerator, denominator = 1] = String(rate).split('/').map(Number)
  const fps = numerator! / denominator
  return Number.isFinite(fps) && fps > 0 ? String(Number(fps.toFixed(2))) : '—'
}

export function formatListCodec(item: MediaItem): string {
  const { codec, videoCodec } = item as MediaItem & { codec?: string; videoCodec?: string }
  const name = codec || videoCodec || item.metadata?.codec
  return name ? String(name).toUpperCase() : '—'
}

/** What is wrong with a file that is cut off, and what helps. */
export const missingText = ({ type, missingFrom = 0 }: Pick<MediaItem, 'type' | 'missingFrom'>) =>
  `${type === 'image' ? 'Ein Teil des Bildes fehlt' : `Ab ${formatListDuration(missingFrom)} fehlt der Rest`}. Kopiere die Datei noch einmal von ihrer Quelle.`

/** That the film plays only one of several sounds, and what helps; null where it plays all. */
export function unheardText(items: readonly MediaItem[]): string | null {
  const several = items.filter(({ traits }) => traits?.soundTracks)
  const [first] = several
  if (!first) return null
  const titles = first.traits!.soundTracks!.map((title) => `„${title}“`)
  // A single file is named with its track titles; two or more are only counted, which keeps the
  // sentence short.
  const what =
    several.length === 1
      ? `„${first.name}“ hat ${titles.length} Tonspuren: ${new Intl.ListFormat('de').format(titles)}. Der Film spielt nur die erste.`
      : `${several.length} Dateien haben mehrere Tonspuren. Der Film spielt nur ihre ersten.`
  return `${what} „Extract Audio“ im Menü eines Clips legt alle einzeln unter das Bild.`
}
