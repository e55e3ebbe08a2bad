import { type CaptionStandard, checkCaptionCompliance } from '@/common/captions'
import type { EditorState } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { captionCues, type FilmRange } from './cues'
import type { CaptionFormat } from './index'
import { likely, wrapped } from './line21Text'

/** How the spoken words leave the film. */
export interface CaptionWish {
  /** As any other text. */
  inPicture: boolean
  /** For viewers to switch on. */
  inside: boolean
  /** The kind of file that lies beside it, if any. */
  beside: CaptionFormat | null
}

const PICTURE_ONLY: CaptionWish = { inPicture: true, inside: false, beside: null }

/** What each word of a project's caption mode asks for beside the picture; words joined by "+" ask for all of it. */
const WORDS: Readonly<Record<string, Partial<CaptionWish>>> = {
  both: { beside: 'srt' },
  sidecar: { beside: 'srt', inPicture: false },
  vtt: { beside: 'vtt' },
  cea608: { beside: 'scc' },
  cea708: { beside: 'mcc' },
  stream: { inside: true },
  off: { inPicture: false },
}

export const captionWishOf = (mode: string | null | undefined): CaptionWish =>
  Object.assign({}, PICTURE_ONLY, ...(mode ?? '').split('+').map((word) => WORDS[word]))

/** What the project remembers of a choice. */
export function captionModeOf({ inPicture, inside, beside }: CaptionWish): string {
  const file = { srt: inPicture ? 'both' : 'sidecar', vtt: 'vtt', scc: 'cea608', mcc: 'cea708' }
  const words = [beside && file[beside], inside && 'stream', !inPicture && beside !== 'srt' && 'off']
  return words.filter(Boolean).join('+') || 'none'
}

/** Files for television, with the rules that it holds them against and the width of its lines. */
const TELEVISION: Partial<Record<CaptionFormat, { standard: CaptionStandard; columns: number }>> = {
  scc: { standard: 'cea608', columns: 32 },
  mcc: { standard: 'cea708', columns: 42 },
}

const BREACHES: Readonly<Record<string, string>> = {
  'max-lines': 'zu viele Zeilen',
  'min-duration': 'zu kurz zu sehen',
  overlap: 'beginnt, bevor der vorige endet',
}

const MOST_NAMED = 6

/** The question to ask before captions go out that television would refuse; null when it takes them. */
export function complianceQuestion(
  { tracks, fps }: Pick<EditorState, 'tracks' | 'fps'>,
  format: CaptionFormat | null,
  range?: FilmRange,
): string | null {
  const television = format && TELEVISION[format]
  if (!television) return null
  const cues = captionCues(tracks, range)
  const captions = cues.map(({ start, end, text }, index) => ({
    id: `${index}`,
    start,
    duration: end - start,
    // The file breaks its lines by itself.
    captionData: { text: wrapped(likely(text), television.columns).join('\n') },
  }))
  const breaches = checkCaptionCompliance(captions, television.standard).filter(
    ({ severity }) => severity === 'error',
  )
  const found = cues.flatMap(({ start, text }, index) => {
    const own = breaches.filter(({ clipId }) => clipId === `${index}`)
    const time = formatTimecode((range?.startSec ?? 0) + start, fps)
    const reasons = own.map(({ rule }) => BREACHES[rule] ?? rule).join(', ')
    return own.length > 0 ? `${time} „${text.replaceAll('\n', ' ')}“: ${reasons}` : []
  })
  if (found.length === 0) return null
  const named = found.slice(0, MOST_NAMED)
  if (found.length > named.length) named.push(`und ${found.length - named.length} weitere`)
  const rule = `Fernsehsender lehnen ${format.toUpperCase()}-Dateien mit solchen Untertiteln oft ab:`
  return [rule, ...named, 'Trotzdem exportieren?'].join('\n\n')
}
