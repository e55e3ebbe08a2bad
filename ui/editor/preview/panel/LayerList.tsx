import type { CSSProperties } from 'react'
import { clipRectToCssInset } from '@/common/frame'
import type { ActiveClip } from '@/common/timeline'
import { TransitionOverlay, transitionStyle } from '@/ui/render/transitions'
import { BackgroundBlurCanvas, bgBlurOf } from '../layers/BackgroundBlurCanvas'
import { ClipLayer } from '../layers/ClipLayer'
import type { Scene } from '../layers/scene'
import { MattedLayer, matteIdOf } from './matte'
import { usePreviewScope, useRegistered } from './previewScope'

export interface LayerEntry {
  clip: ActiveClip
  /** Kept in place but not shown: a picture that is loaded before its cut. */
  isHidden?: boolean
}

const NOT_BLENDED = new Set(['stencil-alpha', 'stencil-luma', 'silhouette-alpha', 'silhouette-luma'])

function wrapperStyle({ clip, isHidden }: LayerEntry, scene: Scene): CSSProperties {
  const blendMode = String(clip.blendMode ?? clip.props?.blendMode ?? 'normal')
  return {
    zIndex: clip.zIndex,
    visibility: isHidden ? 'hidden' : undefined,
    clipPath: clipRectToCssInset(clip.props, scene.width, scene.height) ?? undefined,
    ...(NOT_BLENDED.has(blendMode)
      ? { opacity: 0 }
      : blendMode !== 'normal' && { mixBlendMode: blendMode as CSSProperties['mixBlendMode'] }),
  }
}

function EditingMarks({ clip }: { clip: ActiveClip }) {
  return (
    <>
      {clip.guideLayer && (
        <div className="pointer-events-none absolute inset-0 z-50 border-2 border-accent/60 border-dashed" />
      )}
      {clip.preserveTransparency && (
        <span
          title="Transparenz erhalten: genau zu sehen erst im Export"
          className="absolute top-2 right-2 z-50 rounded bg-scrim px-2 text-xl"
        >
          PT
        </span>
      )}
    </>
  )
}

function Layer({ entry, scene }: { entry: LayerEntry; scene: Scene }) {
  const { elements, exportMode } = usePreviewScope()
  const { clip } = entry
  const blur = bgBlurOf(clip)
  const register = useRegistered(elements.layerWrappers, clip.layerKey)
  return (
    <div
      ref={clip.standby ? undefined : register}
      data-clip-id={clip.id}
      data-standby={clip.standby || undefined}
      className="pointer-events-none absolute inset-0 flex items-center justify-center"
      style={wrapperStyle(entry, scene)}
    >
      {blur && (
        <div className="absolute inset-0" style={{ opacity: transitionStyle(clip).opacity }}>
          <BackgroundBlurCanvas clip={clip} scene={scene} settings={blur} />
        </div>
      )}
      <ClipLayer clip={clip} scene={scene} />
      {!clip.crossfadeUnderlay && <TransitionOverlay clip={clip} />}
      {!exportMode && <EditingMarks clip={clip} />}
    </div>
  )
}

/** The picture itself: one frame-sized layer for each visible clip, but none for those that only cut out others. */
export function LayerList({ entries, scene }: { entries: readonly LayerEntry[]; scene: Scene }) {
  const shown = entries.filter(({ clip, isHidden }) => !clip.standby && !isHidden).map(({ clip }) => clip)
  const mattes = new Map(
    shown.flatMap((clip) => {
      const matte = shown.find(({ id }) => id === matteIdOf(clip))
      return matte ? [[clip.layerKey, matte]] : []
    }),
  )
  const cutters = new Set([...mattes.values()].map(({ layerKey }) => layerKey))
  return entries.map((entry) => {
    const { clip } = entry
    if (cutters.has(clip.layerKey)) return null
    const key = `${clip.trackId}:${clip.layerKey}`
    const matte = mattes.get(clip.layerKey)
    return matte ? (
      <MattedLayer key={key} clip={clip} matte={matte} scene={scene} style={wrapperStyle(entry, scene)} />
    ) : (
      <Layer key={key} entry={entry} scene={scene} />
    )
  })
}
