import { clipRatio, videoEngineById } from '@/common/generation'
import { aspectRatioById } from '@/common/geometry'

/** What a film of another shape keeps of the pictures of its clips. */
export interface Kept {
  side: 'width' | 'height'
  part: 'half' | 'three quarters'
}

const HALF = 0.65

/** Null where it shows them whole. */
export function keptOf(ratioId: string, engineId: string | null): Kept | null {
  const clipId = clipRatio(ratioId, videoEngineById(engineId) ?? undefined)
  const [film, clip] = [aspectRatioById(ratioId), aspectRatioById(clipId)]
  if (!film || !clip || film === clip) return null
  const share = (film.w * clip.h) / (film.h * clip.w)
  return {
    side: share < 1 ? 'width' : 'height',
    part: Math.min(share, 1 / share) < HALF ? 'half' : 'three quarters',
  }
}

export const keptSentence = (kept: Kept | null): string =>
  kept
    ? `The film shows only the middle ${kept.part} of the ${kept.side} of this picture: whoever and whatever is named here is and stays within it; ${kept.side === 'width' ? 'to its left and right' : 'above and below it'} there is only more of the place`
    : ''
