/*
 * Reads from a note how a voice shall sound, either by German and English key words or from a
 * model's JSON answer. Both ways give the same shape: the words are always there, a trait only
 * when it was recognised.
 */
import { wholeWords } from '@/making/script'

/** How somebody shall sound from now on. */
export interface VoiceWish {
  words: string
  gender?: 'female' | 'male'
  pitch?: 'high' | 'low'
  age?: 'young' | 'old'
  pace?: 'fast' | 'slow'
}

type Trait = 'pitch' | 'age' | 'pace'

const list = (text: string) => wholeWords(text.split(' '))

/**
 * `one` and `other` have to be opposites, because a complaint swaps them.
 */
const TRAITS: readonly [trait: Trait, one: string, saysOne: RegExp, other: string, saysOther: RegExp][] = [
  [
    'pitch',
    'low',
    list('tief tiefe tiefer tieferen dunkel dunkler deep deeper low lower'),
    'high',
    list('hoch hohe höher höheren hell heller piepsig high higher bright brighter shrill'),
  ],
  [
    'age',
    'old',
    list('alt alte älter älteren reif reifer old older mature'),
    'young',
    list('jung junge jünger jüngeren kindlich young younger childish'),
  ],
  ['pace', 'fast', list('schnell schneller fast faster'), 'slow', list('langsam langsamer slow slower')],
]
const WOMAN = list('weiblich weibliche weiblicher frau female woman')
const MAN = list('männlich männliche männlicher mann male')
/** "Zu tief" and "nicht so tief" ask for the opposite. */
const COMPLAINT = list('zu too nicht weniger not less')

export function voiceWishIn(note: string): VoiceWish {
  const wish: VoiceWish = { words: note }
  // Each clause is judged alone, so a "nicht" reaches no further than its own: "nicht so tief,
  // schneller" gives pitch high and pace fast. When two clauses name the same trait, the later one
  // wins.
  for (const clause of note.split(/[,;.!?]/)) {
    const isComplaint = COMPLAINT.test(clause)
    for (const [trait, one, saysOne, other, saysOther] of TRAITS) {
      const said = saysOne.test(clause) ? one : saysOther.test(clause) ? other : null
      if (said) Object.assign(wish, { [trait]: isComplaint ? (said === one ? other : one) : said })
    }
    // Gender is never turned round: "nicht weiblich" sets none.
    if (isComplaint) continue
    if (WOMAN.test(clause)) wish.gender = 'female'
    else if (MAN.test(clause)) wish.gender = 'male'
  }
  return wish
}

const ONE_OF = {
  gender: ['female', 'male'],
  pitch: ['high', 'low'],
  age: ['young', 'old'],
  pace: ['fast', 'slow'],
} as const

/** The same from a model's answer, which may hold anything. */
export function voiceWishFrom(answer: Record<string, unknown>, note: string): VoiceWish {
  // Only the listed values pass; anything else a model puts there is dropped without an error.
  const known = Object.entries(ONE_OF).flatMap(([trait, values]) => {
    const value = (values as readonly unknown[]).find((one) => one === answer[trait])
    return value ? [[trait, value]] : []
  })
  const said = typeof answer.words === 'string' ? answer.words.trim() : ''
  return { words: said || note, ...Object.fromEntries(known) }
}
