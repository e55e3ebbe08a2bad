import { deliveryPrefix, deliveryTags, stripDeliveryTags } from '@/common/speech'
import { splitWords } from '@/common/text'
import type { ScriptLine, SpeechOptions } from './types'

const MAX_TTS_CHARS = 2500
const TONED_STYLE = 0.55
const TONED_STABILITY = 0.35

/** A line as an actor gets it: its words, how to say them, and what is said around it. */
export function directLine(line: ScriptLine, { previousText = '', nextText = '' } = {}) {
  const { tone = '', delivery, text } = line
  const ways = typeof delivery === 'string' ? deliveryTags(delivery) : (delivery ?? [])
  const tags = deliveryTags([...ways, ...(tone ? [tone] : [])])
  const words = [...(tone ? [tone] : []), ...tags.filter((tag) => tag !== tone?.toLowerCase())]
  const [before, after] = [stripDeliveryTags(previousText), stripDeliveryTags(nextText)]
  const options: SpeechOptions = {
    ...(words.length > 0 && {
      style: TONED_STYLE,
      stability: TONED_STABILITY,
      instructions: `Delivery: ${words.join(', ')}.`,
    }),
    ...(before && { previousText: before }),
    ...(after && { nextText: after }),
  }
  return { text: deliveryPrefix(tags) + (text ?? ''), options }
}

/** Pieces that a service takes, cut between sentences, or between words of a very long one. */
export function splitLineForTts(text: string, max = MAX_TTS_CHARS): string[] {
  const whole = text.trim()
  if (whole.length <= max) return whole ? [whole] : []
  const pieces: string[] = []
  let piece = ''
  const close = () => {
    pieces.push(piece.trim())
    piece = ''
  }
  for (const sentence of whole.match(/[^.!?。！？؟।]+[.!?。！？؟।]*\s*/g) ?? [whole]) {
    if (piece && piece.length + sentence.length > max) close()
    for (const part of sentence.length > max ? splitWords(sentence) : [sentence]) {
      if (piece && piece.length + part.length > max) close()
      piece += part
    }
  }
  close()
  return pieces.filter(Boolean)
}

const HEATED =
  /\b(angry|angrily|shouting|shouts|excited|excitedly|urgent|urgently|frightened|desperate|laughing|wütend|aufgeregt|verzweifelt|panisch|lachend)\b/i
const CALM =
  /\b(quietly|softly|whispering|whispers|gently|tired|sadly|calmly|leise|sanft|flüsternd|müde|traurig|ruhig)\b/i

/** How much a local engine overdoes a line, as its tags say: who tells of anger isn't angry. */
export function exaggerationFor(text: string, { instructions = '' }: SpeechOptions = {}): number {
  const told = `${instructions} ${text.match(/\[[^\]]*\]/g) ?? ''}`
  if (HEATED.test(told)) return 0.8
  return CALM.test(told) ? 0.3 : 0.5
}

/** Another take of the same words sounds different, and the same take always alike. */
export function retakeSeed(text = '', voice = '', retake = 0): number {
  let hash = 2166136261
  for (const letter of `${voice}|${text}|${retake}`) hash = Math.imul(hash ^ letter.codePointAt(0)!, 16777619)
  return hash >>> 1
}
