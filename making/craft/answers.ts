import type { SubtitleStyle } from '@/common/captions'
import { type CraftAnswer, NO_MUSIC } from '@/making/runs'

/** None, or left to the run: then nothing changes. */
type Given = CraftAnswer | null
const said = (answer: Given) => (answer && !answer.auto ? answer : null)

export function topicFromAnswer(given: Given): string {
  const answer = said(given)
  if (answer?.text) return `Thema: ${answer.text}`
  if (!answer?.option) return ''
  const { label, detail } = answer.option
  return `Thema: ${label}${detail ? ` — ${detail}` : ''}`
}

export function voiceFromAnswer(given: Given) {
  const option = said(given)?.option
  return option?.sample ? { voiceId: option.id, voiceProvider: option.sample.provider ?? null } : {}
}

export function textStyleFromAnswer(
  given: Given,
  { frameHeight }: { frameHeight: number },
): SubtitleStyle | null {
  const answer = said(given)
  if (!answer) return null
  const { option, controls, position } = answer
  const { size, bold, outline } = controls
  const isPlace = Number.isFinite(position?.x) && Number.isFinite(position?.y)
  return {
    ...(option?.fontFamily && { fontFamily: option.fontFamily }),
    ...(Number(size) > 0 && { fontSize: Math.round((Number(size) / 100) * frameHeight) }),
    ...(typeof bold === 'boolean' && { bold }),
    ...(typeof outline === 'boolean' && { outline: outline && {} }),
    ...(isPlace && { at: position }),
  }
}

/** What the music of a film is to sound like: null leaves it open, an empty text wants none. */
export function musicWordFromAnswer(given: Given): string | null {
  const answer = said(given)
  if (answer?.option?.id === NO_MUSIC.id) return ''
  return answer?.text || answer?.option?.label || null
}
