import { homographyBetween, projected } from '@/common/geometry'
import { cornersOf } from '@/common/motion'
import type { Point } from '@/common/project'
import { IDENTITY, type Mat4, multiplyMat4, translationMat4 } from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import { heldTextAt } from './held'
import { layOut } from './layOut'
import { throughMatrix } from './pictureAt'
import { placementOf } from './property'
import type { LayoutScene } from './scene'
import { matrixOf } from './steps'

/** From places on a clip to where they are seen, both in pixels from the middle; `steps` are those of its layer. */
export function onFrame(clip: ActiveClip, scene: LayoutScene, steps: Mat4 | null): Mat4 {
  const held = heldTextAt(clip, scene)
  return multiplyMat4(translationMat4(held.x, held.y, 0), steps ?? IDENTITY)
}

/** Where the middle of a clip is seen, in pixels from the frame's. */
export const middleAt = (clip: ActiveClip, scene: LayoutScene): Point =>
  throughMatrix(onFrame(clip, scene, matrixOf(layOut(clip, scene).steps, scene)), { x: 0, y: 0 })

/** Turns places on the frame into ways of a clip's own position, whatever leads it or brings it nearer. */
function wayTo(clip: ActiveClip, scene: LayoutScene): (place: Point) => Point {
  const { posX, posY } = placementOf(clip)
  const seenAt = ({ x, y }: Point) =>
    middleAt({ ...clip, props: { ...clip.props, posX: posX + x, posY: posY + y } }, scene)
  const ways = cornersOf({ width: 20, height: 20 })
  const back = homographyBetween(ways.map(seenAt), ways)
  return (place) => (back ? projected(back, place) : { x: 0, y: 0 })
}

/** The same for ways on the frame. */
export function ownWays(clip: ActiveClip, scene: LayoutScene): (way: Point) => Point {
  const [now, toOwn] = [middleAt(clip, scene), wayTo(clip, scene)]
  return ({ x, y }) => toOwn({ x: now.x + x, y: now.y + y })
}

/** The position that a clip needs for its middle to be seen at a point, whatever else moves it. */
export function positionAt(clip: ActiveClip, scene: LayoutScene, point: Point) {
  const [{ posX, posY }, way] = [placementOf(clip), wayTo(clip, scene)(point)]
  return { posX: posX + way.x, posY: posY + way.y }
}
