import { type Cue, oneAtATime } from '@/common/captions'
import type { ExportRange } from '@/common/export'
import type { EditorState } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { captionCues, captionFiles } from './cues'
import type { CaptionFormat } from './index'
import { likely, wrapped } from './line21Text'

/** How much a television shows of the files made for it. */
const TELEVISION: Partial<Record<CaptionFormat, { rows: number; columns: number }>> = {
  scc: { rows: 4, columns: 32 },
  mcc: { rows: 15, columns: 42 },
}

const SHORTEST_S = 0.667

/** Why television would refuse captions, for each by time; none for files that aren't made for it. */
function checkCaptionCompliance(cues: readonly Cue[], format: CaptionFormat): string[][] {
  const { rows, columns } = TELEVISION[format] ?? {}
  if (!rows || !columns) return []
  return cues.map(({ start, end, text }) => {
    const reasons = {
      // The file breaks its lines by itself.
      'zu viele Zeilen': wrapped(likely(text), columns).length > rows,
      'zu kurz zu sehen': end - start < SHORTEST_S,
    }
    return Object.entries(reasons).flatMap(([reason, applies]) => (applies ? reason : []))
  })
}

const MOST_NAMED = 6

/** The question to ask before captions go out that television would refuse; null when it takes them. */
export function complianceQuestion(
  { tracks, fps }: Pick<EditorState, 'tracks' | 'fps'>,
  format: CaptionFormat | null,
  range?: ExportRange,
): string | null {
  if (!format) return null
  const found = captionFiles(tracks).flatMap((file) => {
    const cues = oneAtATime(captionCues(file.tracks, range))
    return checkCaptionCompliance(cues, format).flatMap((reasons, i) => {
      const { start, text } = cues[i]!
      const time = formatTimecode((range?.startSec ?? 0) + start, fps)
      return reasons.length > 0 ? `${time} „${text.replaceAll('\n', ' ')}“: ${reasons.join(', ')}` : []
    })
  })
  if (found.length === 0) return null
  const named = found.slice(0, MOST_NAMED)
  if (found.length > named.length) named.push(`und ${found.length - named.length} weitere`)
  const rule = `Fernsehsender lehnen ${format.toUpperCase()}-Dateien mit solchen Untertiteln oft ab:`
  return [rule, ...named, 'Trotzdem exportieren?'].join('\n\n')
}
