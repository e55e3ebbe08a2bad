/*
 * Picks the stretch by asking its sources in a fixed order: a seen moment, the captions, the
 * heatmap, then a tenth of the way in. The first that answers is fitted into the video by one
 * shared clamp and returned with a label of how it was found.
 */
import { hundredths } from '@/common/basics'
import type { Cue } from '@/common/captions'
import type { HeatmapPart } from '@/host/bridge'
import type { SeenMoment, VideoSection } from '../types'
import { type MomentWords, spokenMoment } from './subtitles'

const USUAL_SECONDS = 5

/** The middle of what people play most. */
function heatmapPeak(heatmap: readonly HeatmapPart[] | null | undefined): number | null {
  const known = (heatmap ?? []).filter(({ value }) => typeof value === 'number')
  if (known.length === 0) return null
  // On a tie the earlier part stays.
  const best = known.reduce((top, part) => (part.value > top.value ? part : top))
  return (best.start_time + best.end_time) / 2
}

interface Known {
  cues?: readonly Cue[]
  heatmap?: readonly HeatmapPart[] | null
  duration?: number
  seconds?: number
  words?: MomentWords
  seen?: SeenMoment | null
}

/** The seconds of a video that an insert shows: what was seen to fit, else what is said, else what is played most. */
export function chooseSection({
  cues = [],
  heatmap,
  duration = 0,
  seconds = USUAL_SECONDS,
  words = { queryWords: [], topicWords: [] },
  seen,
}: Known): VideoSection {
  const length = Math.max(1, Number(seconds) || USUAL_SECONDS)
  const place = (wanted: number, how: string): VideoSection => {
    // The latest start that leaves room for the full length: in a 100 s video with a 4 s insert, a
    // wanted 98 becomes 96 to 100. An unknown duration of 0 sets no upper limit.
    const latest = duration > 0 ? Math.max(0, duration - length) : Infinity
    const start = Math.min(latest, Math.max(0, wanted))
    const end = duration > 0 ? Math.min(duration, start + length) : start + length
    return { startS: hundredths(start), endS: hundredths(end), how }
  }
  if (typeof seen?.atS === 'number') return { ...place(seen.atS, 'gesehen'), shows: seen.shows }
  const spoken = spokenMoment(cues, words, length)
  if (spoken) return { ...place(spoken.start, 'Untertitel'), said: spoken.text }
  const peak = heatmapPeak(heatmap)
  return peak === null ? place(duration / 10, '10 %') : place(peak - length / 2, 'meistgesehen')
}
