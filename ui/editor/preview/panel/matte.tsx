import type { ComponentProps, ReactNode } from 'react'
import type { TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { cx } from '@/ui/shell/kit'
import { ClipLayer } from '../layers/ClipLayer'
import type { Scene } from '../layers/scene'
import { type PreviewScope, PreviewScopeContext, usePreviewScope, useRegistered } from './previewScope'

type MatteType = NonNullable<TimelineClip['trackMatteType']>

/** Rows of a colour matrix that make what the matte leaves of a clip, as an opacity. */
const LEFT: Readonly<Record<MatteType, string>> = {
  alpha: '0 0 0 1 0',
  'alpha-inverted': '0 0 0 -1 1',
  luma: '0.299 0.587 0.114 0 0',
  'luma-inverted': '-0.299 -0.587 -0.114 0 1',
}

/** What cuts a clip out: another one that is not seen itself, or all that is seen below it. */
export interface Matte {
  clips: readonly ActiveClip[]
  type: MatteType
  isSeen: boolean
}

const Half = ({ className, ...props }: ComponentProps<'div'>) => (
  <div {...props} className={cx('absolute inset-y-0 w-1/2 overflow-hidden', className)} />
)

const Full = (props: ComponentProps<'div'>) => (
  <div {...props} className="absolute inset-0 flex items-center justify-center" />
)

interface CutOutProps {
  name: string
  matte: Matte
  scene: Scene
  /** The clip's own picture. */
  children: ReactNode
}

/**
 * Cuts a picture out. A page has no masks made of other elements, but its filters can push a picture: both are drawn
 * side by side, and one filter lays the matte over the clip.
 */
export function CutOut({ name, matte, scene, children }: CutOutProps) {
  const scope = usePreviewScope()
  const copies: PreviewScope = { ...scope, isCopy: true }
  const { clips, type, isSeen } = matte
  // It can be taken by the hand, though it isn't seen.
  const register = useRegistered(scope.elements.layerWrappers, clips[0]?.layerKey ?? '')
  const id = `matte-${name.replace(/[^\w-]/g, '_')}`
  const cutters = clips.map((cutter) => (
    <Full
      key={cutter.layerKey}
      ref={isSeen || scope.isCopy || cutter.standby ? null : register}
      data-copy-of={isSeen || scope.isCopy ? cutter.layerKey : undefined}
    >
      <ClipLayer clip={cutter} scene={scene} />
    </Full>
  ))
  return (
    <div className="absolute inset-0 overflow-hidden">
      <svg aria-hidden="true" width="0" height="0" className="absolute">
        <filter id={id} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
          <feOffset dx={-scene.width} />
          <feColorMatrix type="matrix" values={`${'0 0 0 0 0 '.repeat(3)}${LEFT[type]}`} result="left" />
          <feComposite in="SourceGraphic" in2="left" operator="in" />
        </filter>
      </svg>
      <div className="absolute inset-y-0 left-0 w-[200%]" style={{ filter: `url(#${id})` }}>
        <Half className="left-0 flex items-center justify-center">{children}</Half>
        <Half className={cx('left-1/2', type.startsWith('luma') && 'bg-black')}>
          {isSeen ? <PreviewScopeContext value={copies}>{cutters}</PreviewScopeContext> : cutters}
        </Half>
      </div>
    </div>
  )
}
