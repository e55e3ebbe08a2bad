import type { Marker } from '@/common/project'
import type { ExportChapter } from './messages'

/** The chapters of a part of a film. Films keep only how long each one is, so something is one from the beginning. */
export function chaptersOf(
  markers: readonly Marker[] | undefined,
  { startSec, endSec }: { startSec: number; endSec: number },
  filmName: string,
): ExportChapter[] {
  const milliseconds = (time: number) => Math.round((Math.max(time, startSec) - startSec) * 1000)
  const endMs = milliseconds(endSec)
  const marks = (markers ?? [])
    .filter(({ isChapter, category, clipId }) => (isChapter || category === 'chapter') && !clipId)
    .toSorted((a, b) => a.time - b.time)
    .map(({ time, label }) => ({ startMs: milliseconds(time), label }))
    .filter(({ startMs }) => startMs < endMs)
  // All of its pictures may have been cut out: it lies where the next one begins.
  const shown = marks
    .filter(({ startMs }, i) => marks[i + 1]?.startMs !== startMs)
    .map(({ startMs, label }, i) => ({ startMs, title: label || `Kapitel ${i + 1}` }))
  if (shown[0] && shown[0].startMs > 0) shown.unshift({ startMs: 0, title: filmName })
  return shown.map((chapter, i) => ({ ...chapter, endMs: shown[i + 1]?.startMs ?? endMs }))
}

/** As FFmpeg reads them from a file. */
export const chapterText = (chapters: readonly ExportChapter[]) =>
  [
    ';FFMETADATA1',
    ...chapters.flatMap(({ startMs, endMs, title }) => [
      '[CHAPTER]',
      'TIMEBASE=1/1000',
      `START=${startMs}`,
      `END=${endMs}`,
      `title=${title.replace(/\s+/g, ' ').replace(/[=;#\\]/g, '\\$&')}`,
    ]),
  ].join('\n')
