import type { TimelineClip } from '@/common/project'

const TONES: Partial<Record<TimelineClip['type'], string>> = {
  video: 'var(--color-clip-video)',
  audio: 'var(--color-clip-audio)',
  image: 'var(--color-clip-image)',
  text: 'var(--color-clip-text)',
  sticker: 'var(--color-clip-sticker)',
  shape: 'var(--color-clip-shape)',
  solid: 'var(--color-clip-solid)',
  precomp: 'var(--color-clip-precomp)',
  graphic: 'var(--color-clip-graphic)',
}
const FREEZE = 'var(--color-clip-freeze)'

export const clipTone = (clip: Pick<TimelineClip, 'type' | 'isFreezeFrame'>) =>
  clip.isFreezeFrame ? FREEZE : (TONES[clip.type] ?? FREEZE)

const NARROWEST = 3

export const clipWidth = (clip: Pick<TimelineClip, 'duration'>, pxPerSec: number) =>
  Math.max(NARROWEST, clip.duration * pxPerSec)
