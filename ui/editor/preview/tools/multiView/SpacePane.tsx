/*
 * Shows the scene through one camera in two stacked layers. Below lies a canvas with the rendered
 * clips, drawn whenever the parent calls the registered draw function; above lies an SVG in scene
 * pixels with the film's frame, the lines of sight and an outline for each clip that can be
 * grasped. The outlines take the pointer and pass it on to the shared drag together with this
 * pane's view and camera. Both layers fill a box with the scene's proportions, so they match at
 * any pane size.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { defaultLight, type SpaceCamera, type SpaceLayer, type SpaceViewName } from '@/common/space'
import { useEditorSelector } from '@/ui/editor/state'
import type { LayerPicture } from '@/ui/render/space'
import { cx } from '@/ui/shell/kit'
import type { Scene } from '../../layers/scene'
import { sharedRenderer } from '../../space/sharedRenderer'
import { listOf } from '../CanvasDrawing'
import { graspable, type SpacePiece, seenBy, stageOf } from './pieces'
import type { useSpaceDrag } from './useSpaceDrag'

const LABELS: Record<SpaceViewName, string> = {
  top: 'Oben',
  front: 'Vorne',
  side: 'Seite',
  camera: 'Kamera',
}

/** Longer side of a pane's picture. */
const PICTURE = 640

interface SpacePaneProps {
  view: SpaceViewName
  /**
   * Held still by the parent during a drag, so picture and outlines keep their scale meanwhile.
   */
  camera: SpaceCamera
  pieces: readonly SpacePiece[]
  scene: Scene
  /**
   * The same drag for the four panes; moving a clip in one holds the cameras of the others too.
   */
  drag: ReturnType<typeof useSpaceDrag>
  /** What the clips show now. */
  look(): { layers: SpaceLayer[]; pictures: Map<string, LayerPicture> }
  /** Says how the pane's picture is drawn, for whenever there is something new to see. */
  whenDrawn(draw: () => void): () => void
}

/** The scene from one side; its clips can be taken hold of. */
export function SpacePane({ view, camera, pieces, scene, drag, look, whenDrawn }: SpacePaneProps) {
  const selectedId = useEditorSelector((state) => state.selectedClipId)
  const canvas = useRef<HTMLCanvasElement>(null)
  const drawing = useRef<SVGSVGElement>(null)
  // Takes a point in space to its place in this pane, in the pixels of the scene that the SVG's
  // viewBox uses.
  const seen = seenBy(camera, scene)
  const { frame, viewer } = stageOf(scene)
  // As an effect event it reads the props of the latest render, though it is registered only once.
  const draw = useEffectEvent(() => {
    const [surface, renderer] = [canvas.current, sharedRenderer()]
    // Without a renderer the pane has no picture, but its outlines still show and can be dragged.
    if (!surface || !renderer) return
    const { layers, pictures } = look()
    // Fits the longer side to PICTURE: a scene of 1920 by 1080 gets a third, 640 by 360.
    const share = PICTURE / Math.max(scene.width, scene.height)
    // Setting the size also empties the canvas, so nothing of the last picture shines through
    // where the new one is transparent.
    surface.width = Math.round(scene.width * share)
    surface.height = Math.round(scene.height * share)
    const lights = [defaultLight(scene.height)]
    renderer.renderScene({ layers, camera, lights }, pictures, surface.width, surface.height)
    // The renderer and its canvas are shared, so the picture has to be copied at once, before the
    // next pane renders over it.
    surface.getContext('2d')!.drawImage(renderer.canvas, 0, 0)
  })
  // The effect returns what whenDrawn gives back, so an unmounted pane is no longer drawn.
  useEffect(() => whenDrawn(() => draw()), [whenDrawn])
  // Only from above and from the side do lines run from the viewer to the frame's corners 0 and 2.
  // Their first coordinates serve as React keys below and so have to differ.
  const sight = view === 'top' || view === 'side' ? [frame[0]!, frame[2]!] : []
  return (
    <div
      data-space-view={view}
      className="@container-size relative grid min-h-0 min-w-0 place-items-center overflow-hidden bg-surface"
    >
      <div
        className="relative"
        style={{
          aspectRatio: `${scene.width} / ${scene.height}`,
          width: `min(100cqw, ${(100 * scene.width) / scene.height}cqh)`,
        }}
      >
        <canvas ref={canvas} className="absolute inset-0 size-full" />
        <svg
          ref={drawing}
          aria-hidden="true"
          viewBox={`0 0 ${scene.width} ${scene.height}`}
          className="absolute inset-0 size-full overflow-visible"
        >
          <g className="fill-none stroke-white/40">
            <polygon
              points={listOf(frame.map(seen))}
              strokeDasharray="4 4"
              vectorEffect="non-scaling-stroke"
            />
            {sight.map((corner) => (
              <polyline
                key={corner[0]}
                points={listOf([viewer, corner].map(seen))}
                vectorEffect="non-scaling-stroke"
              />
            ))}
          </g>
          {graspable(pieces, seen).map(({ piece, outline }) => {
            // Used for two polygons: a wide invisible one that takes the pointer and a thin
            // visible one that lets it through. While dragging, the move also gets the screen
            // pixels per scene pixel, so a pane 480 wide showing a scene of 1920 passes 0.25.
            // Lifting the pointer ends the drag with true, a cancelled one with false.
            const points = listOf(outline)
            return (
              <g
                key={piece.clip.layerKey}
                data-space-clip={piece.clip.id}
                className={piece.clip.locked ? '' : 'cursor-move'}
                onPointerDown={(event) => drag.begin(event, piece, view, camera)}
                onPointerMove={(event) =>
                  drag.move(event, drawing.current!.getBoundingClientRect().width / scene.width)
                }
                onPointerUp={() => drag.end(true)}
                onPointerCancel={() => drag.end(false)}
              >
                {/* From the side a picture is a line; a hand needs more to hold on to. */}
                <polygon
                  points={points}
                  strokeWidth={14}
                  vectorEffect="non-scaling-stroke"
                  className="fill-transparent stroke-transparent"
                />
                <polygon
                  points={points}
                  strokeWidth={piece.clip.id === selectedId ? 2 : 1}
                  vectorEffect="non-scaling-stroke"
                  className={cx(
                    'pointer-events-none fill-none',
                    piece.clip.id === selectedId ? 'stroke-accent' : 'stroke-white/70',
                  )}
                />
              </g>
            )
          })}
        </svg>
      </div>
      <span className="pointer-events-none absolute top-2 left-2 rounded bg-black/60 px-1.5 py-0.5 text-white text-xs">
        {LABELS[view]}
      </span>
    </div>
  )
}
