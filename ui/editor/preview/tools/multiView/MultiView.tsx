/*
 * Shows the clips that stand in space in four panes at once and lets them be moved there. Each
 * render works out the pieces and the cameras that take them in; one drag is shared by the panes.
 * Panes register how they draw, and news from a clip's feed or a render asks for one animation
 * frame in which the registered panes redraw. Each pane then calls look for the layers and
 * pictures of that moment.
 */
import { useCallback, useEffect, useRef } from 'react'
import { type SpaceCamera, type SpaceViewName, type Vec3, viewCamera } from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { IconButton } from '@/ui/shell/kit'
import type { Scene } from '../../layers/scene'
import { usePreviewScope } from '../../panel/previewScope'
import { type Surfaces, spaceView } from '../../space/layers'
import { Feed } from '../../space/SpaceStage'
import { useEscape } from '../useToolKeys'
import { piecesOf, stageOf } from './pieces'
import { SpacePane } from './SpacePane'
import { useSpaceDrag } from './useSpaceDrag'

/**
 * Also the order in the grid: top and front above, side and camera below.
 */
const VIEWS: readonly SpaceViewName[] = ['top', 'front', 'side', 'camera']

interface MultiViewProps {
  clips: readonly ActiveClip[]
  scene: Scene
}

/** The clips that stand in space, from above, from the front, from the side and as the film shows them. */
export const MultiView = (props: MultiViewProps) =>
  useEditorSelector((state) => state.multiViewActive) ? <Views {...props} /> : null

/** Everything that the views have to show; it holds still while a clip is being moved. */
function useCameras(points: readonly Vec3[], scene: Scene, isHeld: boolean) {
  const cameras = useRef<Record<SpaceViewName, SpaceCamera>>(undefined)
  // Fitting the cameras anew during a drag would shift the view under the pointer. The second
  // condition covers a first render, when there is nothing to hold on to yet.
  if (!isHeld || !cameras.current)
    cameras.current = Object.fromEntries(
      VIEWS.map((view) => [view, viewCamera(view, points, scene)]),
    ) as Record<SpaceViewName, SpaceCamera>
  return cameras.current
}

function Views({ clips, scene }: MultiViewProps) {
  const dispatch = useDispatch()
  const { elements } = usePreviewScope()
  const surfaces = useRef<Surfaces>(new Map())
  const pieces = piecesOf(clips, scene)
  const drag = useSpaceDrag(scene, pieces)
  const { frame, viewer } = stageOf(scene)
  // Frame and viewer are always among the points, so the cameras have something to fit even
  // without a clip.
  const points = [...frame, viewer, ...pieces.flatMap(({ corners }) => corners)]
  const cameras = useCameras(points, scene, drag.isMoving)

  const drawers = useRef(new Set<() => void>())
  // Hands back the way to sign off, which the pane uses as its effect's cleanup. It stays the same
  // function across renders, so panes don't register again each time.
  const whenDrawn = useCallback((draw: () => void) => {
    drawers.current.add(draw)
    return () => drawers.current.delete(draw)
  }, [])
  const asked = useRef(0)
  /** Once for the news of all clips. */
  const ask = useCallback(() => {
    // A pending request has an id other than 0, so further calls add none. It is cleared before
    // drawing, so that news arriving meanwhile gets a frame of its own.
    asked.current ||= requestAnimationFrame(() => {
      asked.current = 0
      for (const draw of drawers.current) draw()
    })
  }, [])
  // Has no dependency list on purpose: after each render, as when a clip was moved, the panes are
  // drawn again.
  useEffect(ask)
  // A frame still waiting on unmounting would otherwise draw for panes that are gone.
  useEffect(() => () => cancelAnimationFrame(asked.current), [])
  const look = () => {
    const shown = pieces.map(({ clip }) => clip)
    const { layers, pictures } = spaceView(shown, scene, elements, scene, surfaces.current)
    // Mirrors need the film's own viewer.
    const plain = { reflectivity: 0, refractionIndex: 1 }
    // The layers are copied with their plain material, so those from spaceView stay untouched.
    return {
      pictures,
      layers: layers.map((layer) => ({ ...layer, material: { ...layer.material, ...plain } })),
    }
  }

  const leave = () => dispatch({ type: 'TOGGLE_MULTI_VIEW' })
  useEscape(leave)

  return (
    <div
      data-testid="multi-view"
      className="absolute inset-0 z-40 grid grid-cols-2 grid-rows-2 gap-px bg-line"
    >
      {VIEWS.map((view) => (
        <SpacePane key={view} {...{ view, pieces, scene, drag, look, whenDrawn }} camera={cameras[view]} />
      ))}
      {pieces.map(({ clip }) => (
        <Feed key={clip.layerKey} clip={clip} onPicture={ask} />
      ))}
      {pieces.length === 0 && (
        <p className="absolute inset-0 m-auto h-fit w-fit max-w-xs rounded-lg bg-surface-2 p-3 text-center text-sm">
          Hier steht noch kein Clip im Raum. Schalte bei einem Clip unter „3D“ „Im Raum drehen“ ein.
        </p>
      )}
      <IconButton
        icon="close"
        title="3D-Ansichten schließen"
        className="absolute top-1 right-1 bg-scrim! text-text!"
        onClick={() => leave()}
      />
    </div>
  )
}
