import { correctionAt } from '@/common/motion'
import type { Stabilization } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

/** What is known of the shaking of a clip's camera, while the clip is held against it. */
export const steadyingOf = ({ stabilization }: Pick<ActiveClip, 'stabilization'>): Stabilization | null =>
  stabilization?.status === 'applied' && stabilization.corrections.length > 0 ? stabilization : null

/** The move of the picture that a source shows at a time, around its own middle; `scale` is the frame's pixels for one of the source. */
export function steadyMove(
  record: Stabilization,
  time: number,
  scale: number,
  hasPicturesBetween = false,
): string {
  const move = correctionAt(record, time, hasPicturesBetween)
  if (!move) return ''
  const zoom = 1 / (record.cropRect?.width || 1)
  const { translateX, translateY, rotation, scaleX, scaleY } = move
  const way = `translate(${(translateX * scale).toFixed(2)}px, ${(translateY * scale).toFixed(2)}px)`
  return `scale(${zoom.toFixed(5)}) ${way} rotate(${rotation}deg) scale(${scaleX}, ${scaleY})`
}
