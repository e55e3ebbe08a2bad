/*
 * Reads from a free German or English prompt which voice somebody wants. The text is folded and
 * freed of refused voices, then searched for a full voice id, for a voice's name near a word such
 * as "Stimme", and last for a gender. The first hit wins, so the order of the steps is part of the
 * result. Words to compare must be folded like the text.
 */
import { normalizeGender, voiceDisplayName } from './catalogue'
import { type StudioVoice, VOICE_STUDIO_VOICES } from './tables'

/** People write "maennlich", too. */
const folded = (text: string) =>
  text
    .toLowerCase()
    .replace(/([aou])e/g, '$1')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')

const VOICE_WORD = folded(
  '(?:stimme|sprecherin|sprecher|sprechstimme|erzählerin|erzähler|erzählstimme|voiceover|voice-over|voice|narrator|narration)',
)
/** What somebody doesn't want says too little of what they do. */
const REFUSED = new RegExp(
  `(?<!\\p{L})(?:kein\\p{L}*|ohne|nicht|no|not|without)\\s(?:\\p{L}+\\s)?\\p{L}*${VOICE_WORD}`,
  'gu',
)
/**
 * Up to forty characters of the same sentence, so that a name or gender elsewhere in the prompt
 * isn't taken for the voice's.
 */
const BEFORE = new RegExp(`[^.!?\\n]{0,40}${VOICE_WORD}`)
const AFTER = new RegExp(`${VOICE_WORD}[^.!?\\n]{0,40}`)

const SPOKEN_BY =
  /(?<!\p{L})(?:(?:gesprochen|(?:vor)?gelesen) von (?:\p{L}+ ){1,2}?(frau|mann)(?!\p{L})|(frau|mann) soll (?:\p{L}+ )?(?:sprechen|vorlesen|erzahlen))/u

/**
 * The word is folded like the text, so "Michael" is sought as "michal" on both sides. The ending
 * is pattern source and stays unfolded, as lower case would spoil \p{L}.
 */
const hasWord = (text: string, word: string, ending = '') =>
  new RegExp(`(?<![\\p{L}\\p{N}_])${folded(word)}${ending}(?![\\p{L}\\p{N}_])`, 'u').test(text)

const anyWord = (text: string, words: readonly string[], ending = '') =>
  words.some((word) => hasWord(text, word, ending))

export function voiceFromPrompt(prompt?: string | null): { row: StudioVoice | null; gender: 'f' | 'm' | '' } {
  const text = folded(String(prompt ?? '')).replace(REFUSED, '')
  if (!text.trim()) return { row: null, gender: '' }
  const named = (row?: StudioVoice) => row && { row, gender: normalizeGender(row.gender) }
  const byId = named(VOICE_STUDIO_VOICES.find(({ id }) => text.includes(folded(id))))
  if (byId) return byId
  const context = [BEFORE.exec(text)?.[0], AFTER.exec(text)?.[0]].filter(Boolean).join(' ')
  if (context) {
    const byName = named(
      VOICE_STUDIO_VOICES.find((row) => {
        const name = voiceDisplayName(row)
        const names = [row.voice, row.voice.replaceAll('_', ' '), ...(name.length > 3 ? [name] : [])]
        return anyWord(context, names)
      }),
    )
    if (byName) return byName
  }
  const gender = (): 'f' | 'm' | '' => {
    if (anyWord(text, ['sprecherin', 'erzählerin', 'frauenstimme'])) return 'f'
    if (hasWord(text, 'männerstimme')) return 'm'
    // One of the two groups is filled, depending on the phrase; the default brings both into one
    // variable.
    const [, reader, speaker = reader] = SPOKEN_BY.exec(text) ?? []
    if (speaker) return speaker === 'frau' ? 'f' : 'm'
    // What the film is about may stand beside it.
    if (hasWord(context, 'weiblich', '\\p{L}*')) return 'f'
    // Adjectives come before nouns: in "für meine Frau mit männlicher Stimme" the "Frau" is within
    // reach too, but the voice is male.
    if (anyWord(context, ['männlich', 'männer'], '\\p{L}*')) return 'm'
    if (anyWord(context, ['female', 'woman', 'frau', 'feminine'])) return 'f'
    if (anyWord(context, ['male', 'mann', 'masculine'])) return 'm'
    return ''
  }
  return { row: null, gender: gender() }
}
