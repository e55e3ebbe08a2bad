/** True of any subject, and so of none. */
const FILLER_PHRASES: readonly string[] = [
  'plays an important role',
  'plays a key role',
  'plays a vital role',
  'is very important',
  'is highly important',
  'is essential',
  'is fascinating',
  'is amazing',
  'is incredible',
  'highly sensitive',
  'highly specialized',
  'highly specialised',
  "in today's world",
  'in many ways',
  'in various ways',
  'a variety of',
  'has always been',
  'for centuries',
  'it is important to note',
  'one of the most interesting',
  'more than meets the eye',
]

export const fillerPhraseIn = (text: string): string | null =>
  FILLER_PHRASES.find((phrase) => text.toLowerCase().includes(phrase)) ?? null
