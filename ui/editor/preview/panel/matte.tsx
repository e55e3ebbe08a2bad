import type { ComponentProps, CSSProperties } from 'react'
import type { TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { ClipLayer } from '../layers/ClipLayer'
import type { Scene } from '../layers/scene'
import { type PreviewScope, PreviewScopeContext, usePreviewScope, useRegistered } from './previewScope'

type MatteType = NonNullable<TimelineClip['trackMatteType']>

/** Rows of a colour matrix that make what the matte leaves out, as the opacity of one colour. */
const LEFT_OUT: Readonly<Record<MatteType, string>> = {
  alpha: '0 0 0 -1 1',
  'alpha-inverted': '0 0 0 1 0',
  luma: '-0.299 -0.587 -0.114 0 1',
  'luma-inverted': '0.299 0.587 0.114 0 0',
}

const Full = (props: ComponentProps<'div'>) => (
  <div {...props} className="absolute inset-0 flex items-center justify-center" />
)

/** What cuts a clip out: another one that is not seen itself, or all that is seen below it. */
export interface Matte {
  clips: readonly ActiveClip[]
  type: MatteType
  isSeen: boolean
}

interface MatteProps {
  clip: ActiveClip
  matte: Matte
  scene: Scene
  style: CSSProperties
}

/**
 * A clip that another one cuts out. A page has no masks made of other elements, so the cut-out clip is added to the
 * picture: first what is below it is darkened by just its share, then its own light is put there.
 */
export function MattedLayer({ clip, matte, scene, style }: MatteProps) {
  const scope = usePreviewScope()
  const copies: PreviewScope = { ...scope, isCopy: true }
  // Both can be taken by the hand; what shows them a second time goes along.
  const clipRef = useRegistered(scope.elements.layerWrappers, clip.layerKey)
  const { clips, type, isSeen } = matte
  const matteRef = useRegistered(scope.elements.layerWrappers, clips[0]?.layerKey ?? '')
  const filterId = (colour: string) => `matte-${colour}-${clip.layerKey.replace(/[^\w-]/g, '_')}`
  const leftOut = (colour: 'white' | 'black', isCopy: boolean) => {
    const content = clips.map((cutter) => (
      <Full
        key={cutter.layerKey}
        ref={isCopy || scope.isCopy || cutter.standby ? null : matteRef}
        data-copy-of={isCopy ? cutter.layerKey : undefined}
      >
        <ClipLayer clip={cutter} scene={scene} />
      </Full>
    ))
    return (
      <Full style={{ filter: `url(#${filterId(colour)})`, overflow: 'hidden' }}>
        {type.startsWith('luma') && <div className="absolute inset-0 bg-black" />}
        {isCopy ? <PreviewScopeContext value={copies}>{content}</PreviewScopeContext> : content}
      </Full>
    )
  }
  return (
    <>
      <svg aria-hidden="true" width="0" height="0" className="absolute">
        {(['white', 'black'] as const).map((colour) => {
          const row = `0 0 0 0 ${colour === 'white' ? 1 : 0}`
          return (
            <filter
              key={colour}
              id={filterId(colour)}
              x="0"
              y="0"
              width="1"
              height="1"
              colorInterpolationFilters="sRGB"
            >
              <feColorMatrix type="matrix" values={`${row} ${row} ${row} ${LEFT_OUT[type]}`} />
            </filter>
          )
        })}
      </svg>
      <div
        className="pointer-events-none absolute inset-0 bg-white"
        style={{ ...style, mixBlendMode: 'multiply' }}
      >
        <PreviewScopeContext value={copies}>
          <Full data-copy-of={clip.layerKey} style={{ filter: 'brightness(0)' }}>
            <ClipLayer clip={clip} scene={scene} />
          </Full>
        </PreviewScopeContext>
        {leftOut('white', true)}
      </div>
      <div
        data-clip-id={clip.id}
        data-standby={clip.standby || undefined}
        className="pointer-events-none absolute inset-0 bg-black"
        style={{ ...style, mixBlendMode: 'plus-lighter' }}
      >
        <Full ref={clip.standby || scope.isCopy ? null : clipRef}>
          <ClipLayer clip={clip} scene={scene} />
        </Full>
        {leftOut('black', isSeen)}
      </div>
    </>
  )
}
