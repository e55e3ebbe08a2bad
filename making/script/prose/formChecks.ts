import { isRecord } from '@/common/basics'
import type { VideoForm } from '../kinds'
import type { Entity } from '../records'
import { callName, firstVoicedCharacter } from '../words/characters'
import { contentWords, saysSame } from '../words/sameness'
import { splitParagraphs, splitSentences, withoutQuoted, wordsOf } from '../words/sentences'
import { cleanText, wholeWords } from '../words/values'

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
const isAddressKnown = (language?: string | null): boolean => !language || /^(?:de|en)\b/.test(language)

const speaksAsI = (sentence: string, language?: string | null): boolean =>
  FIRST[language === 'de' ? 'de' : 'en'].test(sentence)

const speaksToViewer = (sentence: string, language?: string | null): boolean =>
  language === 'de' ? DU.test(sentence) || SIE.test(sentence) : YOU.test(sentence)

export interface FormContext {
  entities: readonly Entity[]
  form: VideoForm
  /** As the outline filled it in. */
  spine?: unknown
  language?: string | null
}

type Sentences = readonly string[]

function protagonistFaults(sentences: Sentences, { entities, language }: FormContext): string[] {
  const speaker = firstVoicedCharacter(entities)
  if (!speaker) return []
  const { name } = speaker
  const faults: string[] = []
  const own = sentences.filter((sentence) => speaksAsI(sentence, language)).length
  if (own < Math.ceil(sentences.length / 2))
    faults.push(
      `Only ${own} of ${sentences.length} sentences are spoken in the first person. This is ${name}'s own video: ${name} says every sentence — "I", "my", "we" — to the viewer, on camera.`,
    )
  const firstName = wholeWords([callName(name)])
  const about = sentences.find(
    (sentence) =>
      firstName.exec(sentence)?.index === sentence.search(/[\p{L}\p{N}]/u) && !speaksAsI(sentence, language),
  )
  if (about)
    faults.push(
      `"${about}" talks ABOUT ${name} in the third person. ${name} is the one speaking: write it as "I …", said to the viewer.`,
    )
  return faults
}

function productFaults(sentences: Sentences, { entities, form, spine, language }: FormContext): string[] {
  const names = entities.filter(({ kind }) => kind === 'object').map(({ name }) => name)
  const namesProduct = (sentence: string) =>
    names.some((name) => sentence.toLowerCase().includes(name.toLowerCase()))
  const [first, last] = [sentences[0]!, sentences.at(-1)!]
  const faults: string[] = []
  const isHook =
    wordsOf(first).length <= 12 &&
    (!isAddressKnown(language) ||
      first.endsWith('?') ||
      namesProduct(first) ||
      speaksToViewer(first, language))
  if (form.shots.hookShot && !isHook)
    faults.push(
      `The first sentence ("${first}") is not a hook. Open with at most twelve words that stop the viewer: a question to them, a bold claim, or the product itself in the moment it works.`,
    )
  if (names.length > 0 && !sentences.slice(0, 2).some(namesProduct))
    faults.push(
      `The product (${names.join(', ')}) is not named in the first two sentences. An advert says the name in its first seconds — say it in sentence one or two.`,
    )
  if (names.length > 0 && !namesProduct(last))
    faults.push(
      `The last sentence ("${last}") does not say the product's name (${names.join(', ')}). The call to action names it.`,
    )
  const call = cleanText(isRecord(spine) ? spine.call_to_action : '')
  const shared = new Set(contentWords(last).filter((word) => contentWords(call).includes(word)))
  if (call && !saysSame(call, last) && shared.size < 2)
    faults.push(
      `The last sentence must be the call to action — "${call}" — said to the viewer as an instruction, not "${last}".`,
    )
  return faults
}

/** Whether the right person speaks to the right one, as this kind of video wants it. */
export function narratorFaults(text: string, context: FormContext): string[] {
  const { form, language } = context
  const sentences = splitParagraphs(text).flatMap(splitSentences)
  if (sentences.length === 0) return []
  const isKnown = isAddressKnown(language)
  const faults = isKnown && form.speaker === 'protagonist' ? protagonistFaults(sentences, context) : []
  if (
    isKnown &&
    form.address === 'viewer' &&
    !sentences.some((sentence) => speaksToViewer(sentence, language))
  )
    faults.push(
      'Nothing here speaks to the viewer. This kind of video is addressed to one person watching: say "you" — at least once, naturally.',
    )
  if (isKnown && form.address === 'none' && form.speaker !== 'protagonist') {
    const own = withoutQuoted(sentences).findIndex((sentence) => speaksAsI(sentence, language))
    if (own >= 0)
      faults.push(
        `"${sentences[own]}" speaks as "I". This narrator is off screen: state what is, in the third person.`,
      )
  }
  return form.shots.closesOnProduct ? [...faults, ...productFaults(sentences, context)] : faults
}
