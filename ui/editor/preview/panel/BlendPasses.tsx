import { type CSSProperties, type ReactNode, type Ref, useMemo } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { BlendFilter, type BlendPass } from '@/ui/render/blend-modes'
import type { Scene } from '../layers/scene'
import { type PreviewScope, PreviewScopeContext, usePreviewScope } from './previewScope'

const Negative = ({ zIndex, visibility }: CSSProperties) => (
  <div className="absolute inset-0 bg-white" style={{ zIndex, visibility, mixBlendMode: 'difference' }} />
)

interface Props {
  clip: ActiveClip
  scene: Scene
  passes: readonly BlendPass[]
  /** Of the clip's frame-sized layer. */
  style: CSSProperties
  wrapper: Ref<HTMLDivElement>
  children: ReactNode
}

/**
 * A clip's layer, mixed with what lies below it. Some ways to mix take several layers, one after the other into the same
 * picture; the first one stays the same whichever way is chosen, so that none loads the clip anew.
 */
export function BlendPasses({ clip, scene, passes, style, wrapper, children }: Props) {
  const scope = usePreviewScope()
  const copies = useMemo<PreviewScope>(() => ({ ...scope, isCopy: true }), [scope])
  return passes.map(({ blend, filter, ground, inNegative }, i) => {
    const id = `blend-${filter}-${i}-${clip.layerKey.replace(/[^\w-]/g, '_')}`
    return (
      <div key={i} className="contents">
        {filter && <BlendFilter id={id} name={filter} frame={Math.round(scene.time * scene.fps)} />}
        {inNegative && <Negative {...style} />}
        <div
          ref={i === 0 ? wrapper : undefined}
          data-clip-id={i === 0 ? clip.id : undefined}
          data-copy-of={i > 0 ? clip.layerKey : undefined}
          data-standby={clip.standby || undefined}
          className="pointer-events-none absolute inset-0"
          style={{ ...style, mixBlendMode: blend === 'normal' ? undefined : blend, background: ground }}
        >
          <div
            className="absolute inset-0 flex items-center justify-center"
            style={{ filter: filter && `url(#${id})` }}
          >
            <PreviewScopeContext value={i === 0 ? scope : copies}>{children}</PreviewScopeContext>
          </div>
        </div>
        {inNegative && <Negative {...style} />}
      </div>
    )
  })
}
