/*
 * Pushes a clip's picture about with a round brush, or eases it back. A press picks the mesh to go
 * on from and puts it in a ref; each move computes the next mesh from that one and stores it on
 * the clip, so moves that come faster than renders still build on each other. `pushed` and
 * `putBack` count in pixels of the picture at full size, so places are converted on the way in and
 * back again for the ring.
 */
import { useState } from 'react'
import { actionWith, type Gesture } from '@/common/editing'
import type { Point } from '@/common/project'
import { isInPixels } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import type { LiquifyMesh } from '@/ui/render/geometry'
import { IconButton, SegmentedControl, Slider } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { clipSpace } from '../handwork/clipSpace'
import { fullSizeOf } from '../handwork/fullSize'
import {
  HandSurface,
  type HandToolProps,
  iconOptions,
  useWorkedClip,
  type WorkedClip,
} from '../handwork/HandTool'
import { useEditDrag } from '../useEditDrag'
import { freshMesh, pushed, putBack } from './push'

const WAYS = [
  { value: 'push', icon: 'swipe', title: 'Schieben: nimmt das Bild mit dem Pinsel mit' },
  { value: 'restore', icon: 'healing', title: 'Zurückholen: lässt das Bild wieder, wie es war' },
] as const

/** Pushes a clip's picture into shape with a brush. */
export function LiquifyTool(props: HandToolProps) {
  const worked = useWorkedClip('liquify', props, { takes: 'all' })
  if (!worked) return null
  const { clip, space } = worked
  const known = clip.props?.liquifyMesh as LiquifyMesh | null | undefined
  // Older projects have theirs on the frame.
  const onClip = known && !known.onClip ? null : clipSpace(clip, props.sceneAt(props.time))
  // `onClip` is null for a mesh without that mark and also where `clipSpace` has none to give, as
  // for pictures; the space of the hand tool serves then, and a fresh mesh goes unmarked.
  return (
    <LiquifySurface key={clip.id} {...props} clip={clip} space={onClip ?? space} isOnClip={onClip !== null} />
  )
}

interface SurfaceProps extends HandToolProps, WorkedClip {
  isOnClip: boolean
}

function LiquifySurface({ clip, space, isOnClip, canvas, scale, pan }: SurfaceProps) {
  const { beginGesture, dispatch } = useEditor()
  const [way, setWay] = useKept<(typeof WAYS)[number]['value']>('liquify way', 'push')
  /** Percent of the picture's width. */
  const [brush, setBrush] = useKept('liquify brush', 20)
  const [pointer, setPointer] = useState<Point | null>(null)
  const { drag: stroke, ends } = useEditDrag<{ last: Point; mesh: LiquifyMesh; edit: Gesture }>()

  const known = clip.props?.liquifyMesh as LiquifyMesh | null | undefined
  const size = fullSizeOf({ clip, space }, canvas)
  // The brush is a diameter: 20 percent of 1920 pixels gives a radius of 192.
  const radius = (brush / 200) * size.width

  const inPixels = (place: Point) => size.toPixels(space.toPicture(place))
  const store = (mesh: LiquifyMesh | null) =>
    dispatch(actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, property: 'liquifyMesh', value: mesh }))
  function press(place: Point) {
    // Nothing was pushed yet that could go back.
    if (way === 'restore' && !known) return
    const { width, height } = size
    // A mesh already there keeps its own size and marks; only a fresh one takes those of the clip
    // as it is now.
    const mesh = known ?? {
      ...freshMesh({ width, height }),
      ...(isOnClip && { onClip: true, isInPixels: isInPixels(clip) }),
    }
    // Nothing is stored yet: a press without a move leaves the mesh as it was.
    stroke.current = { last: inPixels(place), mesh, edit: beginGesture('Verflüssigen') }
  }
  function move(place: Point) {
    const at = inPixels(place)
    // Set before the check below, so the ring follows the pointer between strokes too.
    setPointer(at)
    const { current } = stroke
    if (!current) return
    const { last, mesh } = current
    // A push acts where the hand was, along the way since: from 100, 100 to 110, 100 it pushes by
    // 10, 0 around 100, 100. Putting back acts where the hand is now.
    current.mesh =
      way === 'push'
        ? pushed(mesh, { at: last, radius }, { x: at.x - last.x, y: at.y - last.y }, size)
        : putBack(mesh, { at, radius }, size)
    current.last = at
    store(current.mesh)
  }
  const shown = pointer && space.toCanvas(size.toPercent(pointer))
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="liquify-tool"
      className="cursor-none"
      onPress={press}
      onMove={move}
      {...ends}
      controls={
        <>
          <SegmentedControl ariaLabel="Pinsel" value={way} options={iconOptions(WAYS)} onChange={setWay} />
          <IconButton
            icon="delete"
            disabled={!clip.props?.liquifyMesh}
            title="Alles Verschobene zurücksetzen"
            onClick={() => store(null)}
          />
        </>
      }
      settings={<Slider layout="inline" label="Größe" min={8} max={80} value={brush} onChange={setBrush} />}
    >
      {shown && (
        <circle
          cx={shown.x}
          cy={shown.y}
          r={radius * size.grown}
          className="fill-none stroke-white"
          strokeWidth={1.5 / scale}
        />
      )}
    </HandSurface>
  )
}
