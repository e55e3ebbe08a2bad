import { wholeWords } from '../words/values'

const FIRST = {
  en: wholeWords(
    "i i'm i've i'll i'd i’m i’ve i’ll i’d me my mine myself we we're we've we'll we’re we’ve we’ll our ours us",
  ),
  de: wholeWords(
    'ich mir mich mein meine meinen meinem meiner meins wir uns unser unsere unseren unserem unserer',
  ),
}
const YOU = wholeWords("you you're you've you'll you'd you’re you’ve you’ll you’d your yours yourself")
const DU = /(?<!\p{L})(?:du|dich|dir|dein(?:e[nmr]?)?|ihr|euch|euer|eure[nmr]?)(?!\p{L})/u
// At the beginning of a sentence "Sie" may just as well be somebody else.
const SIE = /(?<!^|[.!?…]["“”»«’'‘)]?\s)(?<!\p{L})Sie(?!\p{L})|(?<!\p{L})(?:Ihnen|Ihr(?:e[nmr]?)?)(?!\p{L})/u

/** In other languages nobody can tell whom a sentence speaks of. */
export const isAddressKnown = (language?: string | null): boolean =>
  !language || /^(?:de|en)\b/.test(language)

export const speaksAsI = (sentence: string, language?: string | null): boolean =>
  FIRST[language === 'de' ? 'de' : 'en'].test(sentence)

export const speaksToViewer = (sentence: string, language?: string | null): boolean =>
  language === 'de' ? DU.test(sentence) || SIE.test(sentence) : YOU.test(sentence)
