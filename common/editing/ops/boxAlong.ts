import { numberOr } from '@/common/basics'
import { freePartOf, movedPart } from '@/common/frame'
import type { Size } from '@/common/geometry'
import type { PropsPatch, TimelineClip } from '@/common/project'

const PLACES = ['posX', 'posY', 'scale'] as const

/**
 * What a new place means for the box that a small picture is limited to: that goes along. A box has one place, so a
 * picture that moves on its way, or goes with another clip, leaves it and is seen whole.
 */
export function boxAlong(clip: TimelineClip, patch: PropsPatch, canvas: Size): PropsPatch {
  const isPlaced = PLACES.some((name) => name in patch)
  const box = isPlaced && !('clipRect' in patch) ? freePartOf(clip.props) : null
  if (!box) return {}
  const placeOf = (props: PropsPatch = {}) => ({
    x: canvas.width / 2 + numberOr(props.posX),
    y: canvas.height / 2 + numberOr(props.posY),
    scale: numberOr(props.scale, 100),
  })
  const [from, to] = [placeOf(clip.props), placeOf({ ...clip.props, ...patch })]
  const isKeyed = (name: string) => Boolean(clip.keyframes?.[name]?.length)
  const isMoving =
    clip.parentClipId || isKeyed('posX') || isKeyed('posY') || ('scale' in patch && isKeyed('scale'))
  // What has shrunk to nothing could not grow again.
  if (isMoving || from.scale <= 0 || to.scale <= 0) return { clipRect: undefined }
  const size = to.scale / from.scale
  const move = { a: size, d: size, e: to.x - size * from.x, f: to.y - size * from.y }
  return { clipRect: movedPart(box, move, canvas) }
}
