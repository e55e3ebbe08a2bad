import { numberOr } from '@/common/basics'
import { freePartOf, movedPart } from '@/common/frame'
import { withoutBox } from '@/common/layout'
import { canvasOf, type EditorState, mediumOf, type PropsPatch, type TimelineClip } from '@/common/project'

const PLACES = ['posX', 'posY', 'scale'] as const

/**
 * What a new place means for the box that a small picture is limited to: that goes along. A box has one place, so a
 * picture that moves on its way, or goes with another clip, leaves it. One that only grows on its way zooms within it.
 */
export function boxWithPicture(
  clip: TimelineClip,
  patch: PropsPatch,
  state: Pick<EditorState, 'media' | 'canvasSettings' | 'canvasWidth' | 'canvasHeight'>,
): PropsPatch {
  const isPlaced = PLACES.some((name) => name in patch)
  const box = isPlaced && !('clipRect' in patch) ? freePartOf(clip.props) : null
  if (!box) return {}
  const canvas = canvasOf(state)
  const isKeyed = (name: string) => Boolean(clip.keyframes?.[name]?.length)
  const placeOf = (props: PropsPatch = {}) => ({
    x: canvas.width / 2 + numberOr(props.posX),
    y: canvas.height / 2 + numberOr(props.posY),
    scale: isKeyed('scale') ? 100 : numberOr(props.scale, 100),
  })
  const [from, to] = [placeOf(clip.props), placeOf({ ...clip.props, ...patch })]
  // What has shrunk to nothing could not grow again.
  if (from.scale <= 0 || to.scale <= 0) return { clipRect: undefined }
  if (clip.parentClipId || isKeyed('posX') || isKeyed('posY')) {
    return withoutBox(clip, mediumOf(clip, state.media), canvas)
  }
  const size = to.scale / from.scale
  const move = { a: size, d: size, e: to.x - size * from.x, f: to.y - size * from.y }
  return { clipRect: movedPart(box, move, canvas) }
}
