import { backThroughMatrix, matrixOfText, onFrame, throughMatrix } from '@/common/layout'
import { type Point, showsMedium } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import type { Scene } from '../../layers/scene'
import { clipLayerStyle, expressionOffsetsOf } from '../../layers/style'
import { frameSpace, type WorkedClip } from './HandTool'

/** Between places on a clip that the page draws and where they are seen, in pixels from the middle; null for pictures. */
export function drawnPlace(clip: ActiveClip, scene: Scene) {
  if (showsMedium(clip)) return null
  const { transform } = clipLayerStyle(clip, scene, expressionOffsetsOf(clip, scene))
  const layer = onFrame(clip, scene, matrixOfText(transform, scene))
  const toClip = backThroughMatrix(layer)
  return toClip && { toClip, toFrame: (place: Point) => throughMatrix(layer, place) }
}

/** The same as percent of a frame that goes with the clip. */
export function clipSpace(clip: ActiveClip, scene: Scene): WorkedClip['space'] | null {
  const place = drawnPlace(clip, scene)
  if (!place) return null
  const frame = frameSpace(scene)
  const [middle, beside] = [place.toFrame({ x: 0, y: 0 }), place.toFrame({ x: 1, y: 0 })]
  return {
    width: scene.width * Math.hypot(beside.x - middle.x, beside.y - middle.y),
    toCanvas: (at) => place.toFrame(frame.toCanvas(at)),
    toPicture: (at) => frame.toPicture(place.toClip(at)),
    isSeen: () => true,
  }
}
