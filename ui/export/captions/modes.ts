import { type CaptionStandard, checkCaptionCompliance, complianceSummary } from '@/common/captions'
import type { TimelineTrack } from '@/common/project'
import { captionCues } from './cues'
import type { CaptionFormat } from './index'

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

/** The rules that captions are held against before they go out this way. */
export function captionStandardOf({ inside, beside }: CaptionWish): CaptionStandard | undefined {
  if (beside === 'scc') return 'cea608'
  if (beside === 'mcc') return 'cea708'
  return inside ? 'broadcast' : undefined
}

/** The question to ask before captions that break their standard go out; null when they keep it. */
export function complianceQuestion(
  tracks: readonly TimelineTrack[],
  standard: CaptionStandard | undefined,
): string | null {
  if (!standard) return null
  const captions = captionCues(tracks).map(({ start, end, text }, index) => ({
    id: `${index}`,
    start,
    duration: end - start,
    captionData: { text },
  }))
  const { errors, warnings } = complianceSummary(checkCaptionCompliance(captions, standard))
  if (errors === 0) return null
  return `Caption compliance: ${errors} error(s) and ${warnings} warning(s) found for ${standard.toUpperCase()} standard.\n\nExport anyway?`
}
