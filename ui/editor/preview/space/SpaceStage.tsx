import { useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { defaultLight, frameCamera } from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import { UndrawnClipError } from '../frames/latePictures'
import type { Scene } from '../layers/scene'
import { show } from '../layers/screenSize'
import { useLatePicture } from '../layers/useLatePicture'
import { useRedraw } from '../layers/useRedraw'
import { usePreviewScope } from '../panel/previewScope'
import { type Surfaces, spaceView } from './layers'
import { sharedRenderer } from './sharedRenderer'

/** Longer side of the picture while editing; a film gets all its pixels, also one that is larger than its project. */
const RESTING_SIZE = 1280
const PLAYING_SIZE = 960

/** Has what several clips are drawn on drawn anew whenever one of them has another picture. */
export function Feed({ clip, onPicture }: { clip: ActiveClip; onPicture: () => void }) {
  useRedraw(clip.id, clip.layerKey, onPicture)
  return null
}

/** Shows the clips of one room as a viewer before the frame would see them. */
export function SpaceStage({ clips, scene }: { clips: readonly ActiveClip[]; scene: Scene }) {
  const { elements, exportMode } = usePreviewScope()
  const canvas = useRef<HTMLCanvasElement>(null)
  const surfaces = useRef<Surfaces>(new Map())
  const latest = useRef({ clips, scene })
  latest.current = { clips, scene }

  const draw = useCallback(() => {
    const surface = canvas.current
    if (!surface) return
    const { clips, scene } = latest.current
    const shared = sharedRenderer()
    if (!shared) {
      if (exportMode)
        throw new UndrawnClipError(clips[0]!.id, '3D-Ebenen brauchen WebGL, das es hier nicht gibt.')
      return
    }
    const longest = Math.max(scene.width, scene.height)
    const share = exportMode
      ? Math.max(1, scene.seen ?? 1)
      : Math.min(1, (scene.playing ? PLAYING_SIZE : RESTING_SIZE) / longest)
    const width = Math.round(scene.width * share)
    const height = Math.round(scene.height * share)
    const { layers, pictures } = spaceView(clips, scene, elements, { width, height }, surfaces.current)
    for (const layerKey of surfaces.current.keys())
      if (!clips.some((clip) => clip.layerKey === layerKey)) surfaces.current.delete(layerKey)
    const camera = frameCamera(scene.width, scene.height)
    shared.renderScene({ layers, camera, lights: [defaultLight(scene.height)] }, pictures, width, height)
    show(shared.canvas, surface)
  }, [elements, exportMode])

  const asked = useRef(0)
  /** After the effects of the clips, and once for all of them. */
  const ask = useCallback(() => {
    if (exportMode || asked.current) return
    asked.current = requestAnimationFrame(() => {
      asked.current = 0
      draw()
    })
  }, [draw, exportMode])
  useEffect(() => () => cancelAnimationFrame(asked.current), [])
  // Its clips are seen nowhere else, so the first picture can't wait for the next frame of the screen.
  useLayoutEffect(() => {
    if (!exportMode) draw()
  }, [draw, exportMode])
  useEffect(ask)
  useLatePicture(clips[0]!.id, () => draw, 'copy')

  return (
    <>
      <canvas
        ref={canvas}
        data-testid="space"
        data-clip-id={scene.drawsApart ? clips[0]!.id : undefined}
        className="pointer-events-none absolute inset-0 size-full"
        style={{ zIndex: clips.at(-1)!.zIndex }}
      />
      {!exportMode && clips.map((clip) => <Feed key={clip.layerKey} clip={clip} onPicture={ask} />)}
    </>
  )
}
