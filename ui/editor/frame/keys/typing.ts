import type { KeyPress } from '@/ui/settings'

/** People who write press letter after letter this quickly; those who cut by keys look in between. */
const QUICK_MS = 220
const WORD = 5
const DIFFERENT = 4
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
      if (isFirst || !/\p{L}/u.test(key)) letters = []
      letters.push(key.toLowerCase())
      if (letters.length >= WORD && new Set(letters).size >= DIFFERENT) {
        isTyping = true
        letters = []
        return 'begins'
      }
      return isFirst ? 'first' : 'no'
    },
  }
}
