import { evaluateClipAnimation, stripTypewriterIn } from '@/common/animations'
import { finerThanHd } from '@/common/geometry'
import { clipTimeOf, type LayoutScene, leaderSteps, transformText } from '@/common/layout'
import type { ActiveClip } from '@/common/timeline'
import type { DrawnBox } from './boxes'

/** Turns and scales from the clips that a clip follows, as far as they change its own ways. */
const leaderOf = (clip: ActiveClip, scene: LayoutScene) =>
  new DOMMatrix(transformText(leaderSteps(clip, scene)))

/** Where a clip stands when its animation is through, told from where it is drawn now. */
export function restingBox(box: DrawnBox, clip: ActiveClip, scene: LayoutScene): DrawnBox {
  const { translateX, translateY, rotation, scale } = evaluateClipAnimation(
    stripTypewriterIn(clip),
    clipTimeOf(clip),
    0,
    clip.duration || 10,
  )
  if (scale < 0.01) return box
  const { a, b, c, d } = leaderOf(clip, scene)
  const [x, y] = [translateX, translateY].map((way) => way * finerThanHd(scene)) as [number, number]
  const way = [a * x + c * y, b * x + d * y] as const
  const isMirrored = box.matrix.a * box.matrix.d < box.matrix.b * box.matrix.c
  const matrix = new DOMMatrix()
    .translate(-way[0], -way[1])
    .multiply(box.matrix)
    .rotate(isMirrored ? rotation : -rotation)
    .scale(1 / scale)
  return { ...box, matrix }
}
