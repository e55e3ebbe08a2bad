import type { KeyPress } from '@/ui/settings'

/** People who write press letter after letter this quickly; those who cut by keys look in between. */
export const QUICK_MS = 220
const WORD = 5
const DIFFERENT = 4
/** Different letters that are enough behind a capital one: nobody gives commands like that. */
const NAME = 3
const isCapitalised = ([first = '', ...others]: readonly string[]) =>
  /\p{Lu}/u.test(first) && others.every((letter) => /\p{Ll}/u.test(letter))
const REST_MS = 900

/** Tells a sentence that nobody has given a field to from the single keys of commands. */
export function createTypingWatch() {
  let letters: string[] = []
  let last = Number.NEGATIVE_INFINITY
  let isTyping = false
  return {
    /** 'first' after a pause, 'begins' with the key that makes it a word, then 'goes on' until the hands rest. */
    press(event: KeyPress & { timeStamp: number }): 'no' | 'first' | 'begins' | 'goes on' {
      // A busy window hears of keys later than they were pressed.
      const { key, ctrlKey, metaKey, altKey, timeStamp: at } = event
      const pause = at - last
      if (key.length !== 1 || ctrlKey || metaKey || altKey)
        return isTyping && pause < REST_MS ? 'goes on' : 'no'
      last = at
      if (isTyping && pause < REST_MS) return 'goes on'
      isTyping = false
      const isFirst = pause > QUICK_MS
      const isLetter = /\p{L}/u.test(key)
      if (isFirst || !isLetter) letters = []
      if (isLetter) letters.push(key)
      const different = new Set(letters.map((letter) => letter.toLowerCase())).size
      const isWord = letters.length >= WORD && different >= DIFFERENT
      if (isWord || (different >= NAME && isCapitalised(letters))) {
        isTyping = true
        letters = []
        return 'begins'
      }
      return isFirst ? 'first' : 'no'
    },
  }
}
