import { clamp } from '@/common/basics'
import type { JoinedSound } from '@/common/timeline'
import { type SampleSource, silence } from './samples'
import { type ClipSource, openClip, type SoundFiles } from './sources'

/** Seconds around a cut in which one part becomes the next: each may have been cleaned of another noise. */
const MEET = 0.02

/** The recording of a sound, read from what was made for each of its parts. */
export async function openParts(files: SoundFiles, { parts }: JoinedSound): Promise<ClipSource> {
  const opened: Promise<ClipSource>[] = []
  const open = (at: number) => (opened[at] ??= openClip(files, parts[at]!))
  const first = await open(0)
  if (parts.length === 1) return first
  const { rate } = first.samples
  const meet = Math.round(MEET * rate)
  const starts = parts.map(({ pieces }) => Math.round(pieces[0]!.source * rate) - meet / 2)
  const read: SampleSource['read'] = async (from, frames) => {
    const target = silence(frames)
    for (const [i, own] of starts.entries()) {
      const start = i === 0 ? Number.NEGATIVE_INFINITY : own
      const end = (starts[i + 1] ?? Number.POSITIVE_INFINITY) + meet
      const [low, high] = [Math.max(from, start), Math.min(from + frames, end)]
      if (high <= low) continue
      const { samples, begins } = await open(i)
      const part = await samples.read(low - Math.round(begins * rate), high - low)
      for (const side of [0, 1] as const)
        for (let at = low; at < high; at++) {
          const share = clamp((at - start) / meet, 0, 1) * clamp((end - at) / meet, 0, 1)
          target[side][at - from]! += share * part[side][at - low]!
        }
    }
    return target
  }
  return { samples: { rate, read }, begins: 0 }
}
