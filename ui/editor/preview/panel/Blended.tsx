import { type ComponentProps, type CSSProperties, type ReactNode, useMemo } from 'react'
import type { BlendModeName } from '@/common/project'
import { BLEND_PASSES, BlendFilter } from '@/ui/render/blend-modes'
import type { Scene } from '../layers/scene'
import { type PreviewScope, PreviewScopeContext, usePreviewScope } from './previewScope'

const Negative = ({ zIndex, visibility }: CSSProperties) => (
  <div className="absolute inset-0 bg-white" style={{ zIndex, visibility, mixBlendMode: 'difference' }} />
)

interface BlendedProps {
  /** Tells its filters from those of others. */
  name: string
  blend: BlendModeName
  scene: Scene
  style: CSSProperties | undefined
  /** Of the frame-sized layer, or of one more that shows it again. */
  attributes: (isCopy: boolean) => ComponentProps<'div'> & { [data: `data-${string}`]: string | undefined }
  children: ReactNode
}

/**
 * A layer, mixed with what lies below it. Some ways to mix take several layers, one after the other into the same
 * picture; the first one stays the same whichever way is chosen, so that none loads its clips anew.
 */
export function Blended({ name, blend, scene, style = {}, attributes, children }: BlendedProps) {
  const scope = usePreviewScope()
  const copies = useMemo<PreviewScope>(() => ({ ...scope, isCopy: true }), [scope])
  return BLEND_PASSES[blend].map(({ blend, filter, ground, inNegative }, i) => {
    const id = `blend-${filter}-${i}-${name.replace(/[^\w-]/g, '_')}`
    return (
      <div key={i} className="contents">
        {filter && <BlendFilter id={id} name={filter} frame={Math.round(scene.time * scene.fps)} />}
        {inNegative && <Negative {...style} />}
        <div
          {...attributes(i > 0)}
          className="pointer-events-none absolute inset-0"
          style={{ ...style, mixBlendMode: blend === 'normal' ? undefined : blend, background: ground }}
        >
          <div
            className="absolute inset-0 flex items-center justify-center"
            // HDR films darken a clip before it is mixed.
            style={{ filter: filter && `var(--paper,) url(#${id})` }}
          >
            <PreviewScopeContext value={i === 0 ? scope : copies}>{children}</PreviewScopeContext>
          </div>
        </div>
        {inNegative && <Negative {...style} />}
      </div>
    )
  })
}
