import { type ComponentProps, Fragment, type ReactNode } from 'react'
import type { TimelineClip } from '@/common/project'
import { type ActiveClip, matteIdsOf } from '@/common/timeline'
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

const Full = (props: ComponentProps<'div'>) => (
  <div {...props} className="absolute inset-0 flex items-center justify-center" />
)

/** Whether a matte's clips are drawn elsewhere already: what cuts out several clips is played for the first of them. */
const isPlayedFor = (name: string, { clips }: Matte, scene: Scene) =>
  clips.every(({ id }) => {
    const first = scene.clips.find((clip) => matteIdsOf(clip).includes(id))
    return !first || first.layerKey === name
  })

/** The clips of a matte, in a place of their own. */
function Cutters({ name, matte, scene }: { name: string; matte: Matte; scene: Scene }) {
  const { clips } = matte
  const isSeen = matte.isSeen || !isPlayedFor(name, matte, scene)
  const scope = usePreviewScope()
  const copies: PreviewScope = { ...scope, isCopy: true }
  const isCopy = isSeen || scope.isCopy
  // It can be taken by the hand, though it isn't seen.
  const register = useRegistered(scope.elements.layerWrappers, clips[0]?.layerKey ?? '')
  return (
    <PreviewScopeContext value={isSeen ? copies : scope}>
      {clips.map((cutter) => (
        <Full
          key={cutter.layerKey}
          ref={isCopy || cutter.standby ? null : register}
          data-copy-of={isCopy ? cutter.layerKey : undefined}
        >
          <ClipLayer clip={cutter} scene={scene} />
        </Full>
      ))}
    </PreviewScopeContext>
  )
}

/** One picture times the other. Without a share of each, which nobody sees, a page draws no change of one alone. */
const TIMES = { operator: 'arithmetic', k1: 1, k2: 1e-5, k3: 1e-5 }

/** Lays each matte, which stands so many pictures to the right, over what is left of the first picture. */
const CutOutFilter = ({ id, mattes, width }: { id: string; mattes: readonly Matte[]; width: number }) => (
  <svg aria-hidden="true" width="0" height="0" className="absolute">
    <filter id={id} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
      {mattes.map(({ type }, i) => (
        <Fragment key={i}>
          <feOffset in="SourceGraphic" dx={-(i + 1) * width} />
          <feColorMatrix
            type="matrix"
            values={`${'0 0 0 0 1 '.repeat(3)}${LEFT[type]}`}
            result={`matte${i}`}
          />
          <feComposite
            in={i ? `cut${i - 1}` : 'SourceGraphic'}
            in2={`matte${i}`}
            {...TIMES}
            result={`cut${i}`}
          />
        </Fragment>
      ))}
    </filter>
  </svg>
)

interface CutOutProps {
  name: string
  mattes: readonly Matte[]
  scene: Scene
  /** The picture itself. */
  children: ReactNode
}

/**
 * Cuts a picture out. A page has no masks made of other elements, but its filters can push a picture: all are drawn
 * side by side, and one filter lays the mattes over the picture. Its boxes are there without any too, so that none
 * loads the clips anew.
 */
export function CutOut({ name, mattes, scene, children }: CutOutProps) {
  const id = `matte-${name.replace(/[^\w-]/g, '_')}`
  const pictures = mattes.length + 1
  const isOn = mattes.length > 0
  const place = (index: number) => ({ left: `${(100 * index) / pictures}%`, width: `${100 / pictures}%` })
  return (
    <div className={isOn ? 'absolute inset-0 overflow-hidden' : 'contents'}>
      {isOn && <CutOutFilter id={id} mattes={mattes} width={scene.width} />}
      <div
        className={isOn ? 'absolute inset-y-0 left-0' : 'contents'}
        style={isOn ? { width: `${100 * pictures}%`, filter: `url(#${id})` } : undefined}
      >
        <div
          className={
            isOn ? 'absolute inset-y-0 flex items-center justify-center overflow-hidden' : 'contents'
          }
          style={isOn ? place(0) : undefined}
        >
          {children}
        </div>
        {mattes.map((matte, i) => (
          <div
            key={i}
            className={cx('absolute inset-y-0 overflow-hidden', matte.type.startsWith('luma') && 'bg-black')}
            style={place(i + 1)}
          >
            <Cutters name={name} matte={matte} scene={scene} />
          </div>
        ))}
      </div>
    </div>
  )
}
