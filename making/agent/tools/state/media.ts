/*
 * Turns media items into the plain objects that a model reads. briefMedium gives the short form;
 * describeMedium builds on it and adds address, size and what an analysis found. Metadata counts
 * as unknown here, so it is read through recordIn.
 */
import { recordIn } from '@/common/basics'
import type { Cue } from '@/common/captions'
import type { MediaItem } from '@/common/project'

const filled = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > 0

function summarizeMediaAnalysis({ metadata }: MediaItem & { metadata?: unknown }) {
  const { summary, sceneTimes, transcriptSegments } = recordIn(recordIn(metadata).vdm2)
  // Parts without content leave no key: with sceneTimes [] and no summary or transcript the result
  // is undefined, not {}.
  const analysis = {
    ...(summary ? { summary } : {}),
    ...(filled(sceneTimes) && { sceneTimes }),
    ...(filled(transcriptSegments) && {
      transcript: (transcriptSegments as Partial<Cue>[]).map(({ start, end, text }) => ({
        start: start ?? null,
        end: end ?? null,
        text: text ?? '',
      })),
    }),
  }
  return Object.keys(analysis).length > 0 ? analysis : undefined
}

export const briefMedium = ({ id, name, type, duration, isSubclip, subclipIn, subclipOut }: MediaItem) => ({
  id,
  name,
  type,
  duration,
  ...(isSubclip && { subclipIn, subclipOut }),
})

export const describeMedium = (item: MediaItem) => ({
  ...briefMedium(item),
  url: item.url,
  // What is to stand in a corner is measured by them.
  ...(item.width && item.height && { width: item.width, height: item.height }),
  analysis: summarizeMediaAnalysis(item),
})
