/*
 * Draws one clip several times over, once for each pass of its blend mode, so that every pass
 * mixes with what the passes before it left. The mode must be a key of BLEND_MODES.
 */
import type { CSSProperties } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { BLEND_MODES, BlendFilter, type BlendPass } from '@/ui/render/blend-modes'
import { ClipLayer } from '../layers/ClipLayer'
import type { Scene } from '../layers/scene'
import { type PreviewScope, PreviewScopeContext, usePreviewScope } from './previewScope'

/**
 * White in difference mode inverts what lies below: 0.3 becomes 0.7. Placed before and after a
 * pass, it has the pass mix with the negative and then turns the result back.
 */
const Negative = ({ zIndex, visibility }: CSSProperties) => (
  <div className="absolute inset-0 bg-white" style={{ zIndex, visibility, mixBlendMode: 'difference' }} />
)

interface BlendedLayerProps {
  clip: ActiveClip
  scene: Scene
  /** Of the clip's frame-sized layer. */
  style: CSSProperties
  mode: string
}

/** A clip whose way to mix takes several layers, one after the other into the same picture. */
export function BlendedLayer({ clip, scene, style, mode }: BlendedLayerProps) {
  const scope = usePreviewScope()
  // Tells the layers inside later passes that they repeat the first, which alone carries the
  // clip's id.
  const copies: PreviewScope = { ...scope, isCopy: true }
  const frame = Math.round(scene.time * scene.fps)
  const pass = ({ blend, filter, ground, inNegative }: BlendPass, i: number) => {
    // Characters that could break the url(#...) reference become underscores: a:1 turns into a_1.
    const id = `blend-${mode}-${i}-${clip.layerKey.replace(/[^\w-]/g, '_')}`
    return (
      <div key={`${mode}-${i}`} className="contents">
        {filter && <BlendFilter id={id} name={filter} frame={frame} />}
        {inNegative && <Negative {...style} />}
        <div
          data-clip-id={i === 0 ? clip.id : undefined}
          className="pointer-events-none absolute inset-0"
          style={{ ...style, mixBlendMode: blend, background: ground }}
        >
          <div className="absolute inset-0" style={{ filter: filter && `url(#${id})` }}>
            <PreviewScopeContext value={i === 0 ? scope : copies}>
              <ClipLayer clip={clip} scene={scene} />
            </PreviewScopeContext>
          </div>
        </div>
        {inNegative && <Negative {...style} />}
      </div>
    )
  }
  return BLEND_MODES[mode]!.passes.map(pass)
}
