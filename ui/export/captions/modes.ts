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
