/*
 * Turns a pointer drag on a piece in a space view into new positions for its clip and for the
 * clips that are dragged along with it. A press stores those clips as they stood, each later move
 * works out the whole way since the press and applies it to the stored clips, and the release
 * keeps or cancels the gesture. All of this hangs on one ref, so a move without a press before it
 * changes nothing.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { tenths } from '@/common/basics'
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
import { draggedAlong } from '../draggedAlong'
import type { SpacePiece } from './pieces'

interface Drag {
  piece: SpacePiece
  view: SpaceViewName
  camera: SpaceCamera
  /**
   * Client coordinates of the press. Moves are measured from here and not from the move before, so
   * rounding does not add up.
   */
  from: { x: number; y: number }
  /** As they stood. */
  moved: readonly ActiveClip[]
  /**
   * Missing until the hand has gone STILL_PX from the press, which is how the release tells a
   * click from a drag.
   */
  gesture?: Gesture
}

/**
 * translateZ wins over posZ, and it is the one that a drag writes.
 */
const placeOf = ({ props: { posX, posY, translateZ, posZ } = {} }: ActiveClip): Vec3 => [
  Number(posX ?? 0),
  Number(posY ?? 0),
  Number(translateZ ?? posZ ?? 0),
]

/** A way in the scene as one of the clip's own place, which another clip may lead. */
function ownWay(clip: ActiveClip, scene: Scene, [x, y, z]: Vec3): Vec3 {
  // Only the turning and scaling entries of the inverse are used below. A way has no place of its
  // own, so the leader's shift in entries 12 to 14 must stay out.
  const leader = invertMatrix4(matrixOf(leaderSteps(clip, scene), scene) ?? IDENTITY)
  return [0, 1, 2].map(
    (row) => leader[row]! * x + leader[row + 4]! * y + leader[row + 8]! * z,
  ) as unknown as Vec3
}

export function useSpaceDrag(scene: Scene, pieces: readonly SpacePiece[]) {
  const { apply, beginGesture, dispatch, getState } = useEditor()
  const drag = useRef<Drag | null>(null)
  const [isMoving, setMoving] = useState(false)

  function begin(event: PointerEvent, piece: SpacePiece, view: SpaceViewName, camera: SpaceCamera) {
    if (event.button !== 0) return
    const { clip } = piece
    // Comes before the check for a lock, so a locked clip can still be selected, just not dragged.
    if (!getState().selectedClipIds.includes(clip.id)) dispatch({ type: 'SELECT_CLIP', payload: clip.id })
    if (clip.locked) return
    const clips = pieces.map((one) => one.clip)
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = {
      piece,
      view,
      camera,
      from: { x: event.clientX, y: event.clientY },
      moved: [clip, ...draggedAlong(clip, clips, getState())],
    }
    setMoving(true)
  }

  /** Scale is what one pixel of the frame measures on the screen. */
  function move(event: PointerEvent, scale: number) {
    const current = drag.current
    if (!current) return
    const hand = { x: event.clientX - current.from.x, y: event.clientY - current.from.y }
    // Counts only until the gesture has begun; after that the hand may come back close to where it
    // started.
    if (!current.gesture && Math.hypot(hand.x, hand.y) < STILL_PX) return
    current.gesture ??= beginGesture()
    const { piece, view, camera, moved } = current
    const way = wayInView(view, camera, piece.middle, { x: hand.x / scale, y: hand.y / scale }, scene)
    apply(
      moved.map((clip) => {
        const [own, place] = [ownWay(clip, scene, way), placeOf(clip)]
        // An axis that does not change is left out, so its property is not written at all.
        const props = Object.fromEntries(
          (['posX', 'posY', 'translateZ'] as const).flatMap((key, axis) =>
            Math.abs(own[axis]!) > 1e-6 ? [[key, tenths(place[axis]! + own[axis]!)]] : [],
          ),
        )
        return actionWith('UPDATE_CLIP_PROPS_BATCH', { clipId: clip.id, props, currentTime: scene.time })
      }),
    )
  }

  function end(isKept: boolean) {
    const { gesture, piece } = drag.current ?? {}
    // Only a click means one of several that are chosen.
    if (isKept && piece && !gesture) dispatch({ type: 'SELECT_CLIP', payload: piece.clip.id })
    drag.current = null
    setMoving(false)
    if (isKept) gesture?.end()
    else gesture?.cancel()
  }
  // A gesture that is still open when the component goes away is cancelled, not kept.
  useEffect(() => () => drag.current?.gesture?.cancel(), [])
  return { isMoving, begin, move, end }
}
