import { STRONG_MOTION_STEMS, TRAVEL_STEMS } from './motionStems'

export const letterWords = (text: string): string[] => text.toLowerCase().match(/\p{L}+/gu) ?? []

const clausesOf = (text: string) => text.split(/[,;]|(?<!\p{L})(?:und|and|then|dann)(?!\p{L})/iu)

const inLanguage = (stems: Readonly<{ en: readonly string[]; de: readonly string[] }>, language: string) =>
  language === 'de' ? [...stems.de, ...stems.en] : stems.en

/** The shortest is a word of its own: a golden key goes nowhere. */
const says = (words: readonly string[], stems: readonly string[]) =>
  words.some((word) => stems.some((stem) => (stem === 'go' ? word === stem : word.startsWith(stem))))

/** Whether a clause says it among its first words, where the verb stands. */
const leads = (clause: string, stems: readonly string[]) => says(letterWords(clause).slice(0, 4), stems)

export const hasStrongMotionVerb = (text: string, language = 'de'): boolean =>
  says(letterWords(text), inLanguage(STRONG_MOTION_STEMS, language))

export const countStrongMotionVerbs = (text: string, language = 'de'): number => {
  const stems = inLanguage(STRONG_MOTION_STEMS, language)
  return clausesOf(text).filter((clause) => leads(clause, stems)).length
}

export const hasTravelVerb = (text: string, language = 'de'): boolean =>
  says(letterWords(text), inLanguage(TRAVEL_STEMS, language))

export const leadsWithTravelVerb = (text: string, language = 'de'): boolean => {
  const stems = inLanguage(TRAVEL_STEMS, language)
  return clausesOf(text).some((clause) => leads(clause, stems))
}
