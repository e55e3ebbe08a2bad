import { useState } from 'react'
import { isCaption } from '@/common/captions'
import type { Composition } from '@/common/project'
import type { ActiveClip, NestedPicture } from '@/common/timeline'
import { useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'
import { isOnItsWay } from '../media/hasPicture'
import { FilmLooks, withTrails } from '../overlays/FilmLooks'
import { onClearGround } from '../panel/clearGround'
import { LayerList } from '../panel/LayerList'
import { CutOut } from '../panel/matte'
import { usePreviewScope } from '../panel/previewScope'
import { useShownCaptions } from '../panel/useShownCaptions'
import { useWholeFrames } from '../panel/useWholeFrames'
import { CaptionLayer } from './captions'
import type { Scene } from './scene'
import type { LayerKind, LayerProps } from './types'

interface PictureProps {
  /** Tells it from other compositions in the picture. */
  name: string
  picture: NestedPicture
  composition: Composition
  /** Of the film around it. */
  scene: Scene
}

/** A composition is drawn like the film around it, with its transitions, masks, looks and captions. */
function Picture({ name, picture, composition, scene }: PictureProps) {
  const { weight, time, clips, looks } = picture
  const { exportMode } = scene
  const scope = usePreviewScope()
  const isStepped = useStoreSelector(scope.frameByFrame)
  const hidesCaptions = useEditorSelector((state) => state.captionPreviewVisible === false)
  const { parts, isWaiting } = useWholeFrames(clips, scope, {
    isOn: !exportMode && !isStepped,
    isDragged: scene.motion === 'drag',
  })
  const isSeen = (clip: ActiveClip) => (exportMode ? !clip.guideLayer : !(hidesCaptions && isCaption(clip)))
  const seen = parts.filter(({ clip }) => isSeen(clip))
  const isClear = !composition.backgroundColor || composition.backgroundColor === 'transparent'
  const { entries, mattes } = isClear ? onClearGround(seen, looks.length > 0) : { entries: seen, mattes: [] }
  const captions = useShownCaptions(
    clips.filter((clip) => clip.captionData && isSeen(clip)),
    () =>
      exportMode ||
      isStepped ||
      scene.playing ||
      scene.motion === 'drag' ||
      !(isWaiting || clips.some((clip) => isOnItsWay(clip, scope))),
  )
  const { tracks, markers = [] } = composition
  // It may be enlarged as a whole.
  const own: Scene = {
    ...scene,
    seen: scene.exportMode ? scene.seen : undefined,
    time,
    clips,
    tracks,
    markers,
  }
  return (
    // Looks that change what lies below them end at the composition.
    <div
      className="absolute inset-0"
      style={{ opacity: weight, willChange: looks.length > 0 ? 'opacity' : undefined }}
    >
      <CutOut name={`in-${name}`} mattes={mattes} scene={own}>
        <FilmLooks looks={looks} time={time} frame={scene} unit={devicePixelRatio}>
          <LayerList entries={withTrails(entries, looks)} scene={own} isOnClearGround={isClear} />
        </FilmLooks>
      </CutOut>
      <CaptionLayer captions={captions} frame={scene} />
    </div>
  )
}

function PrecompLayer({ clip, style, scene }: LayerProps) {
  const found = scene.compositions.find(({ id }) => id === clip.compositionId)
  const [first] = useState(found)
  // One that was just dissolved is seen until its clips have their own pictures.
  const composition = found ?? (clip.standby ? first : undefined)
  if (!composition)
    return (
      <div className="flex items-center justify-center text-4xl text-muted" style={style}>
        Missing Composition
      </div>
    )
  const collapses = clip.collapseTransformations
  return (
    <div
      className="relative isolate h-full w-full"
      style={{
        ...style,
        overflow: collapses ? undefined : 'hidden',
        background: collapses || scene.drawsApart ? undefined : composition.backgroundColor,
        transformStyle: collapses ? 'preserve-3d' : style.transformStyle,
      }}
    >
      {/* Two are shares of one picture: they add up, or what lies behind would shine through. */}
      <div
        className={cx(
          'absolute inset-0',
          (clip.nested?.length ?? 0) > 1 && 'isolate *:mix-blend-plus-lighter',
        )}
      >
        {clip.nested?.map((picture, i) => (
          <Picture key={i} name={`${clip.layerKey}-${i}`} {...{ picture, composition, scene }} />
        ))}
      </div>
    </div>
  )
}

export const precompLayer: LayerKind = { applies: (clip) => clip.type === 'precomp', Layer: PrecompLayer }
