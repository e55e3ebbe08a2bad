import type { ClipProps, TimelineClip } from '@/common/project'
import { type ActiveWord, countWords, evenWordTimes, textOf, type WordStyle } from '@/common/text'
import { resolveTextInPreset, type WordAnimation } from '@/ui/render/text'

type Said = Pick<TimelineClip, 'props' | 'duration'>

export const wordsOf = (clip: Pick<TimelineClip, 'props'>) => Math.max(1, countWords(textOf(clip)))

/** Words that appear one after another, or all at once again. What was set of them stays for the next time. */
export function revealSwitched(clip: Said, isOn: boolean, last: number[] = []): ClipProps {
  if (!isOn) return { wordTimes: null }
  const count = wordsOf(clip)
  // All of them come, however short the clip is.
  const even = evenWordTimes(count, Math.min(0.3, clip.duration / count))
  const usual = { type: 'fade-slide', durationS: 0.15, dx: 30, dy: 0, easing: 'ease-out' }
  return { wordTimes: last.length === count ? last : even, wordAnim: clip.props?.wordAnim ?? usual }
}

/** Another way in keeps the duration; its distances are its own. */
export const wayInOf = (animation: WordAnimation | undefined, type: string) => {
  const { durationS } = resolveTextInPreset(animation)
  return resolveTextInPreset({ type, durationS, easing: animation?.easing })
}

/** When each word is spoken, as long as nobody has said. */
export function spokenTimes(clip: Said): number[] {
  const times = clip.props?.wordTimes as number[] | undefined
  if (times?.length) return times
  const count = wordsOf(clip)
  const duration = clip.duration > 0 ? clip.duration : count * 0.3
  return evenWordTimes(count, duration / count)
}

export const SPOKEN_COLOR = '#FD9304'

export function spokenSwitched(clip: TimelineClip, isOn: boolean, last?: ActiveWord | null): ClipProps {
  const isKnown = last?.times?.length === wordsOf(clip)
  const spoken = isKnown ? last : { color: SPOKEN_COLOR, times: spokenTimes(clip) }
  return { wordActive: isOn ? spoken : null }
}

/** Moves one end of a range; the other end gives way, so that the range never turns round. */
export function rangeMoved(range: WordStyle, end: 'from' | 'to', word: number): WordStyle {
  const { from = 0, to = from } = range
  return end === 'from'
    ? { ...range, from: word, to: Math.max(word, to) }
    : { ...range, to: word, from: Math.min(word, from) }
}

export function scaled({ scale: _, ...range }: WordStyle, percent: number): WordStyle {
  const rounded = Math.round(percent)
  return rounded > 0 && rounded !== 100 ? { ...range, scale: rounded / 100 } : range
}
