/*
 * Makes file names for found clips and the note that describes them. The note joins clips and file
 * names by position, so both lists must have the same order.
 */
import { hundredths } from '@/common/basics'
import type { FoundClip } from './find'

const LONGEST_NAME = 28

export function clipName({ channel, title }: Pick<FoundClip, 'channel' | 'title'>, index: number): string {
  // NFKD parts an accent from its letter, so "Café" becomes "cafe"; otherwise the accented letter
  // would turn into a hyphen.
  const name = (channel || title)
    .toLowerCase()
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, LONGEST_NAME)
  return `clip-${index + 1}${name && `-${name}`}.mp4`
}

/** Tells the gateway which clip is for which of its wishes. */
export const compilationNote = (clips: readonly FoundClip[], fileNames: readonly string[]) => ({
  compilation: true,
  clips: clips.map(({ wish, url, title, channel, start_s, end_s, says }, index) => ({
    wish,
    file: fileNames[index],
    url,
    title,
    channel,
    start_s: hundredths(start_s),
    end_s: hundredths(end_s),
    says,
  })),
})
