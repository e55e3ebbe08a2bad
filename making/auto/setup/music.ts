import { lastSaid, type Music } from '@/making/script'
import type { AutoBrief } from '../brief'

const BEFORE =
  '(?:(?:doch|lieber|jetzt|bitte|please|und|and|aber|but|ganz|komplett|auch|ich|i|möchte|will|want|soll|es|gibt|mit|with) )*'
/** A clause of its own, such as "… Bitte ohne Musik."; a story may be about a life without music. */
const NO_MUSIC = new RegExp(
  `(?:^|[.,;:!?()\\n–—-]\\s*|\\s(?=und |and |aber |but ))${BEFORE}(?:ohne|keine|without|no) (?:jede |any |eine )?(?:hintergrund|background[- ]?)?musi[ck](?: mehr)?(?=\\s*(?:$|[.,;!?()\\n–—-]|(?:bitte|please|und|and|oder|or|aber|but|nur|just)(?!\\p{L})))`,
  'iu',
)
const MUSIC = /(?<!\p{L})(?:mit|with)(?: (?!ohne |keine |without |no )\p{L}+){0,2} \p{L}*musi[ck](?!\p{L})/iu

/** What an order itself says of the music; null leaves it to the script. */
export function orderedMusic({
  musicWord,
  prompt,
}: Pick<AutoBrief, 'musicWord' | 'prompt'>): Partial<Music> | null {
  if (musicWord) return { present: true, mood: musicWord }
  const isSilent = lastSaid(prompt, (line) => NO_MUSIC.test(line) || (MUSIC.test(line) ? false : null))
  return musicWord === '' || isSilent ? { present: false } : null
}
