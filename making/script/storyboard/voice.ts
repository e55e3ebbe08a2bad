import { letterWords } from '../words/motion'
import { cleanText } from '../words/values'

const NO_VOICE = new Set([
  '',
  'none',
  'no',
  'null',
  'false',
  'silent',
  'mute',
  'keine',
  'stumm',
  'nein',
  '-',
  'n/a',
])

// In this order, since "she" says more than "child".
const VOICES = {
  female: 'female woman women feminine weiblich frau girl mädchen she her soprano alto sopran',
  male: 'male man men masculine männlich mann boy junge he him his baritone bass tenor bariton',
  neutral: 'neutral androgynous androgyn child kind unisex genderless',
}

/** How a character sounds, from whatever the model wrote; empty when they do not speak. */
export function voiceOf(value: unknown): string {
  if (value === true) return 'neutral'
  const text = cleanText(value).toLowerCase()
  if (NO_VOICE.has(text)) return ''
  const words = letterWords(text)
  const match = Object.entries(VOICES).find(([, signs]) =>
    signs.split(' ').some((sign) => words.includes(sign)),
  )
  return match?.[0] ?? 'neutral'
}
