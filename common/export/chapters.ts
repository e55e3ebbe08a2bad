import type { Marker } from '@/common/project'
import type { ExportChapter } from './messages'

export function chaptersOf(
  markers: readonly Marker[] | undefined,
  { startSec, endSec }: { startSec: number; endSec: number },
): ExportChapter[] {
  const marks = (markers ?? [])
    .filter(({ isChapter, category, clipId }) => (isChapter || category === 'chapter') && !clipId)
    .filter(({ time }) => time >= startSec && time < endSec)
    .toSorted((a, b) => a.time - b.time)
  const milliseconds = (time: number) => Math.round((time - startSec) * 1000)
  // All of its pictures may have been cut out: it lies where the next one begins.
  const shown = marks.filter(({ time }, i) => milliseconds(marks[i + 1]?.time ?? endSec) > milliseconds(time))
  return shown.map(({ time, label }, i) => ({
    startMs: milliseconds(time),
    endMs: milliseconds(shown[i + 1]?.time ?? endSec),
    title: label || `Kapitel ${i + 1}`,
  }))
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
