import { type AutoBrief, DEFAULT_AUTO_BRIEF } from './brief'

const SHORTEST_S = 5
const LONGEST_S = 600

const NUMBER = String.raw`(\d+(?:[.,]\d+)?|eine[rn]?|one|a)`
const UNIT = String.raw`(s|sek\.?|sekunden?|seconds?|secs?|min\.?|minuten?|minutes?|mins?)`
const LENGTH = String.raw`${NUMBER}[\s-]*${UNIT}`
const ABOUT = String.raw`(?:(?:ca\.?|circa|etwa|ungefähr|rund|maximal|max\.?|höchstens|about|around)\s+)?`
const FILM = `(?:clips?|videos?|films?|filme?|spots?|reels?|shorts?|trailers?|werbung|werbespots?|erklärvideos?|ads?)`
const TELL = String.raw`(?:erklär|erzähl|zeig|stell|fass|beschreib|präsentier|explain|tell|show|describe|present|sum)\p{L}*`

/** The ways in which a request says how long the film is to be; "nach 5 Sekunden" is none. */
const WAYS = [
  `${LENGTH}[\\s-]+(?:langer?s?[\\s-]+)?${FILM}`,
  `${TELL}(?:\\s+\\p{L}+){0,3}\\s+in\\s+${ABOUT}${LENGTH}`,
  `(?:länge|dauer|length|duration)\\s*:?\\s*${ABOUT}${LENGTH}`,
  `(?<=^|[.,;:(–—]\\s*)${ABOUT}${LENGTH}(?:\\s+(?:lang|long))?(?=\\s*(?:$|[.,;!)–—]))`,
].map((way) => new RegExp(`(?<![\\p{L}\\d]|\\d[.,])${way}(?![\\p{L}\\d])`, 'giu'))

const secondsOf = (number: string, unit: string) =>
  (Number(number.replace(',', '.')) || 1) * (/^m/i.test(unit) ? 60 : 1)

/** How long a film is to be, in seconds, where its request says so; null for none, and for several. */
export function namedLength(request: string): number | null {
  const named = WAYS.flatMap((way) =>
    [...request.matchAll(way)].map(([, number = '', unit = '']) => Math.round(secondsOf(number, unit))),
  )
  const [first, ...others] = new Set(named)
  return first && others.length === 0 && first >= SHORTEST_S && first <= LONGEST_S ? first : null
}

/** What a request says of its length goes before a length that nobody has chosen. */
export function withNamedLength(brief: AutoBrief, request: string): AutoBrief {
  const { isLengthChosen, targetSeconds } = brief
  return isLengthChosen || targetSeconds !== DEFAULT_AUTO_BRIEF.targetSeconds
    ? brief
    : { ...brief, targetSeconds: namedLength(request) ?? brief.targetSeconds }
}
