import type { SubtitleStyle } from '@/common/captions'
import type { CraftAnswer } from '@/making/runs'

/** None, or left to the run: then nothing changes. */
type Given = CraftAnswer | null
const said = (answer: Given) => (answer && !answer.auto ? answer : null)

export function topicFromAnswer(given: Given): string {
  const answer = said(given)
  if (answer?.text) return `Thema: ${answer.text}`
  if (!answer?.option) return ''
  const { label, detail } = answer.option
  return `Thema: ${label}${detail ? ` — ${detail}` : ''}`
}

export function voiceFromAnswer(given: Given) {
  const option = said(given)?.option
  return option?.sample ? { voiceId: option.id, voiceProvider: option.sample.provider ?? null } : {}
}

export function textStyleFromAnswer(
  given: Given,
  { frameHeight }: { frameHeight: number },
): SubtitleStyle | null {
  const answer = said(given)
  if (!answer) return null
  const { option, controls, position } = answer
  const { size, bold, outline } = controls
  const isPlace = Number.isFinite(position?.x) && Number.isFinite(position?.y)
  return {
    ...(option?.fontFamily && { fontFamily: option.fontFamily }),
    ...(Number(size) > 0 && { fontSize: Math.round((Number(size) / 100) * frameHeight) }),
    ...(typeof bold === 'boolean' && { bold }),
    ...(typeof outline === 'boolean' && { outline: outline && {} }),
    ...(isPlace && { at: position }),
  }
}

/** "Keine Musik", "nein, lieber nicht" or a mere "ohne", but not "ohne Gesang". */
const NO_MUSIC =
  /^(?:(?:bitte|lieber|gar|am besten|nein|danke|no|mach|nimm|ich (?:will|möchte|brauche))[\s,]+)*(?:(?:keine?|ohne|no|without)\s+(?:\p{L}*musi[ck]|lied(?:er)?|songs?|ton)(?!\p{L})|nur\s+(?:\p{L}+\s+)?(?:\p{L}*geräusche?|stimmen?|sprache|\p{L}*ton)(?!\p{L})|(?:keine?|ohne|nichts?|nein|no|none|nothing|stille|weglassen|(?:lass\s+)?(?:die\s+)?musik\s+weg(?:lassen)?|lass\s+(?:(?:sie|es|das)\s+)?weg)(?:[\s,]+(?:bitte|danke|nötig|rein|dazu|please|thanks))*(?:,\s*nur\s+(?:die\s+)?(?:\p{L}*geräusche?|stimmen?|sprache))?[\s.!]*$)/iu
const LEFT_OPEN =
  /^(?:(?:mir |ist |ganz )*egal|keine ahnung|weiß (?:ich )?nicht|überrasch\p{L}*|entscheide? du|du entscheidest|(?:(?:mach|nimm) )?was du (?:willst|magst|meinst)|such\p{L}* du|whatever|surprise me|you decide|i don.t (?:know|care))(?!\p{L})/iu
/** What people say around the music that they mean. */
const AROUND =
  /(?<!\p{L})(?:nein|mach|nimm|bitte|gerne?|am liebsten|lieber|etwas|eher|irgendwas|nur|mit|eine?[nm]?|musik|please|some|music)(?!\p{L})/giu
/** What it shall not be finds nothing. */
const REFUSED = /^(?:aber |but )?(?:kein\p{L}*|ohne|nichts?|no|not|without)\s/iu

/** What the music of a film is to sound like: null leaves it open, an empty text wants none. */
export function musicWordFromAnswer(given: Given): string | null {
  const answer = said(given)
  const wish = (answer?.text || answer?.option?.label || '').trim()
  if (!wish || LEFT_OPEN.test(wish)) return null
  if (NO_MUSIC.test(wish)) return ''
  const kinds = wish
    .split(/[,;.!]/)
    .map((part) => part.replace(AROUND, ' ').replace(/\s+/g, ' ').trim())
    .filter((part) => part && !REFUSED.test(part))
  return kinds.join(', ') || null
}
