import { byWord, listIn } from '@/common/basics'

/** How a line can be said. */
export const DELIVERY_TAGS = (
  'angry,sad,happy,excited,nervous,calm,tired,cold,pleading,curious,surprised,afraid,tender,sarcastic,' +
  'bitter,amused,disgusted,resigned,whispers,shouts,softly,slowly,quickly,hesitant,firm,mumbles,laughs,' +
  'sighs,gasps,clears throat,crying,pause'
).split(',') as readonly string[]

export const MAX_DELIVERY_TAGS = 3

const SYNONYMS: Readonly<Record<string, string>> = {
  nervous: 'worried anxious uneasy tense nervously',
  firm: 'determined serious stern resolute confident defiant commanding firmly',
  cold: 'grim coldly threatening menacing',
  quickly: 'urgent urgently quick fast hurried',
  slowly: 'slow',
  calm: 'calmly flat matter-of-fact',
  softly: 'quiet quietly gentle gently low',
  whispers: 'hushed whisper whispering whispered',
  shouts: 'loud loudly shout shouting shouted yells yelling',
  angry: 'angrily furious mad rage',
  sad: 'sadly mournful sorrowful grieving',
  happy: 'happily joyful cheerful hopeful',
  excited: 'excitedly eager',
  tired: 'weary exhausted',
  pleading: 'begging desperate pleads',
  curious: 'curiously',
  surprised: 'shocked startled amazed',
  afraid: 'scared frightened fearful terrified',
  tender: 'tenderly warm warmly',
  sarcastic: 'sarcastically wry dry',
  bitter: 'bitterly',
  amused: 'teasing playful',
  disgusted: 'disgust',
  resigned: 'defeated bored',
  hesitant: 'hesitantly unsure',
  mumbles: 'mumbling mutters muttering',
  laughs: 'laugh laughing chuckles',
  sighs: 'sigh sighing',
  gasps: 'gasp gasping breathless',
  crying: 'cry cries sobbing sobs tearful',
  pause: 'pauses beat',
}

export const DELIVERY_TAG_SYNONYMS: ReadonlyMap<string, string> = new Map(Object.entries(byWord(SYNONYMS)))

export function normalizeDeliveryTag(word: unknown): string | null {
  const plain = String(word ?? '')
    .trim()
    .toLowerCase()
    .replace(/^\[|\]$/g, '')
    .trim()
  return DELIVERY_TAGS.includes(plain) ? plain : (DELIVERY_TAG_SYNONYMS.get(plain) ?? null)
}

/** At most three ways in which a line is said, from a list or from free words. */
export function deliveryTags(value: unknown): string[] {
  const words = typeof value === 'string' ? value.split(/[,;]\s*|\]\s*(?=\[)/) : listIn(value)
  const tags = new Set<string>()
  for (const word of words) {
    const tag = normalizeDeliveryTag(word)
    if (tag) tags.add(tag)
    if (tags.size === MAX_DELIVERY_TAGS) break
  }
  return [...tags]
}

/** The tags as speech services read them in front of a line. */
export function deliveryPrefix(value: unknown): string {
  const tags = deliveryTags(value)
  return tags.length > 0 ? `${tags.map((tag) => `[${tag}]`).join('')} ` : ''
}

export const stripDeliveryTags = (text: unknown): string =>
  String(text ?? '')
    .replace(/\[[\p{L}\p{M} ]+\]\s*/gu, '')
    .trim()
