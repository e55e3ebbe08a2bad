import { actionWith, type EditorAction } from '@/common/editing'
import { croppedPart, homographyBetween, projected } from '@/common/geometry'
import { backThroughMatrix, clipAtTime, leaderSteps, matrixOf } from '@/common/layout'
import { cornersOf, followingKeyframes, PIN_CORNERS, type PlaneTrack } from '@/common/motion'
import { clipPropertiesOf, type Point, showsMedium } from '@/common/project'
import { type ActiveClip, frameIndexAt } from '@/common/timeline'
import { commonSpan, pieceAt } from '../tracking/followPlan'
import { placeOnCanvas, type SceneAt, sourceTimeAt } from '../tracking/sourcePlace'

interface Pinning {
  target: ActiveClip
  /** The pieces of the take that shows the surface. */
  take: readonly ActiveClip[]
  track: PlaneTrack
  sceneAt: SceneAt
  fps: number
  /** Canvas pixels that the clip covers by itself. */
  size: { width: number; height: number }
}

/** Where it stood before would move it away from its surface. */
const PLACE = { posX: 0, posY: 0, scale: 100, rotation: 0 }
/** What would hold it there, hide it elsewhere, or tilt and stretch it on its surface. */
const HOLDS = Object.fromEntries(
  [...clipPropertiesOf('stretch', 'space'), 'posZ', 'responsive', 'clipRect', 'splitLayout'].map((name) => [
    name,
    undefined,
  ]),
)

/** From a place on the canvas to the one that the clips which lead a clip bring there. */
function beforeLeaders(target: ActiveClip, time: number, sceneAt: SceneAt): (place: Point) => Point {
  const scene = sceneAt(time)
  const matrix = matrixOf(leaderSteps(clipAtTime(target, time), scene), scene)
  return (matrix && backThroughMatrix(matrix)) ?? ((place) => place)
}

/** Where the corners of a clip's whole picture have to lie for what is left of it to cover a surface. */
function aroundCrop({ target, size }: Pick<Pinning, 'target' | 'size'>, surface: Point[]): Point[] {
  const part = croppedPart(size, target.props ?? {})
  if (!showsMedium(target) || (part.width === size.width && part.height === size.height)) return surface
  const seen = cornersOf(part).map(({ x, y }) => ({ x: x + part.x, y: y + part.y }))
  const move = homographyBetween(seen, surface)
  return move ? cornersOf(size).map((corner) => projected(move, corner)) : surface
}

/** Lays a clip on a surface that was followed. */
export function pinPlan({ target, take, track, sceneAt, fps, size }: Pinning): EditorAction[] {
  const { start, end } = commonSpan(target, take)
  const [first, last] = [Math.ceil(start * fps - 0.001), Math.ceil(end * fps - 0.001) - 1]
  const frames = Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => (first + i) / fps)
  const seen = frames.map((time) => {
    const piece = pieceAt(take, time)
    const at = frameIndexAt(sourceTimeAt(piece, time) - track.start, track.fps)
    const { corners } = track.places[Math.min(track.places.length - 1, Math.max(0, at))]!
    const back = beforeLeaders(target, time, sceneAt)
    const surface = corners.map((corner): Point => back(placeOnCanvas(piece, time, corner, sceneAt)))
    return aroundCrop({ target, size }, surface)
  })
  const clipId = target.id
  const stamp = Date.now().toString(36)
  const along = (corner: number, axis: 'x' | 'y'): EditorAction => {
    const length = sceneAt(start)[axis === 'x' ? 'width' : 'height']
    const way = seen.map((corners, i) => ({
      time: frames[i]! - target.start,
      value: corners[corner]![axis],
    }))
    const keyframes = followingKeyframes(way, `${stamp}-${corner}${axis}`).map((keyframe) => ({
      ...keyframe,
      value: Math.round((50 + (100 * Number(keyframe.value)) / length) * 1000) / 1000,
    }))
    const property = PIN_CORNERS[corner]! + axis.toUpperCase()
    return { type: 'SET_KEYFRAMES', payload: { clipId, property, keyframes } }
  }
  return [
    ...Object.keys({ ...PLACE, ...HOLDS })
      .filter((property) => target.keyframes?.[property]?.length)
      .map(
        (property): EditorAction => ({ type: 'SET_KEYFRAMES', payload: { clipId, property, keyframes: [] } }),
      ),
    actionWith('UPDATE_CLIP_PROPS', {
      clipId,
      props: { ...PLACE, ...HOLDS, cornerPinSize: size },
    }),
    ...PIN_CORNERS.flatMap((_, corner) => [along(corner, 'x'), along(corner, 'y')]),
  ]
}
