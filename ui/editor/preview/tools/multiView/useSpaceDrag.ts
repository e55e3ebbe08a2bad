import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { actionWith, type Gesture } from '@/common/editing'
import { leaderSteps, matrixOf } from '@/common/layout'
import {
  IDENTITY,
  invertMatrix4,
  type SpaceCamera,
  type SpaceViewName,
  type Vec3,
  wayInView,
} from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import { useEditor } from '@/ui/editor/state'
import { STILL_PX } from '@/ui/shell/kit'
import type { Scene } from '../../layers/scene'
import type { SpacePiece } from './pieces'

interface Drag {
  piece: SpacePiece
  view: SpaceViewName
  camera: SpaceCamera
  from: { x: number; y: number }
  place: Vec3
  gesture?: Gesture
}

const placeOf = ({ props: { posX, posY, translateZ, posZ } = {} }: ActiveClip): Vec3 => [
  Number(posX ?? 0),
  Number(posY ?? 0),
  Number(translateZ ?? posZ ?? 0),
]

/** A way in the scene as one of the clip's own place, which another clip may lead. */
function ownWay(clip: ActiveClip, scene: Scene, [x, y, z]: Vec3): Vec3 {
  const leader = invertMatrix4(matrixOf(leaderSteps(clip, scene), scene) ?? IDENTITY)
  return [0, 1, 2].map(
    (row) => leader[row]! * x + leader[row + 4]! * y + leader[row + 8]! * z,
  ) as unknown as Vec3
}

export function useSpaceDrag(scene: Scene) {
  const { beginGesture, dispatch } = useEditor()
  const drag = useRef<Drag | null>(null)
  const [isMoving, setMoving] = useState(false)

  function begin(event: PointerEvent, piece: SpacePiece, view: SpaceViewName, camera: SpaceCamera) {
    if (event.button !== 0) return
    dispatch({ type: 'SELECT_CLIP', payload: piece.clip.id })
    if (piece.clip.locked) return
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = {
      piece,
      view,
      camera,
      from: { x: event.clientX, y: event.clientY },
      place: placeOf(piece.clip),
    }
    setMoving(true)
  }

  /** Scale is what one pixel of the frame measures on the screen. */
  function move(event: PointerEvent, scale: number) {
    const current = drag.current
    if (!current) return
    const hand = { x: event.clientX - current.from.x, y: event.clientY - current.from.y }
    if (!current.gesture && Math.hypot(hand.x, hand.y) < STILL_PX) return
    current.gesture ??= beginGesture()
    const { piece, view, camera, place } = current
    const way = wayInView(view, camera, piece.middle, { x: hand.x / scale, y: hand.y / scale }, scene)
    const own = ownWay(piece.clip, scene, way)
    const props = Object.fromEntries(
      (['posX', 'posY', 'translateZ'] as const).flatMap((key, axis) =>
        Math.abs(own[axis]!) > 1e-6 ? [[key, Math.round((place[axis]! + own[axis]!) * 10) / 10]] : [],
      ),
    )
    dispatch(actionWith('UPDATE_CLIP_PROPS_BATCH', { clipId: piece.clip.id, props, currentTime: scene.time }))
  }

  function end(isKept: boolean) {
    const gesture = drag.current?.gesture
    drag.current = null
    setMoving(false)
    if (isKept) gesture?.end()
    else gesture?.cancel()
  }
  useEffect(() => () => drag.current?.gesture?.cancel(), [])
  return { isMoving, begin, move, end }
}
