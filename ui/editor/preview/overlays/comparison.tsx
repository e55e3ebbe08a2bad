import { type CSSProperties, type ReactNode, useRef } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { useDispatch } from '@/ui/editor/state'
import { withoutLook } from '@/ui/render/looks'
import { consume, holdPointer, Icon, type Spot } from '@/ui/shell/kit'
import type { Scene } from '../layers/scene'
import type { PlaybackMoment } from '../media/sync'
import type { FramePart } from '../media/wholeFrames'
import { LayerList } from '../panel/LayerList'
import { PreviewScopeContext } from '../panel/previewScope'
import { usePreviewScopeValue } from '../panel/usePreviewScopeValue'
import { useMediaSync } from '../panel/useSync'
import { useWholeFrames } from '../panel/useWholeFrames'

type ComparisonMode = 'split' | 'sideBySide' | 'overlay'

export const comparisonModeOf = (mode: unknown): ComparisonMode | null =>
  mode === 'split' || mode === 'sideBySide' || mode === 'overlay' ? mode : null

interface Comparison {
  mode: ComparisonMode
  /** Share of the picture's width left of the divider. */
  split: number
}

const percent = (share: number) => `${(Math.min(1, Math.max(0, share)) * 100).toFixed(2)}%`

function shapeOf({ mode, split }: Comparison, side: 'original' | 'graded'): CSSProperties {
  const isOriginal = side === 'original'
  // The lower one stays whole: two halves would let the dark ground through.
  if (mode === 'overlay') return isOriginal ? {} : { opacity: 0.5 }
  if (mode === 'sideBySide') return { transform: `translateX(${isOriginal ? -25 : 25}%) scale(0.5)` }
  return { clipPath: isOriginal ? `inset(0 ${percent(1 - split)} 0 0)` : `inset(0 0 0 ${percent(split)})` }
}

/** The clips as they were filmed. */
const ungraded = (clip: ActiveClip): ActiveClip => ({
  ...withoutLook(clip),
  effectInstances: [],
  nested: clip.nested?.map((one) => ({ ...one, looks: [], clips: one.clips.map(ungraded) })),
})

interface OriginalLayersProps {
  entries: readonly FramePart[]
  scene: Scene
  proxyMode: Parameters<typeof usePreviewScopeValue>[1]
  moment: Omit<PlaybackMoment, 'isDecoded'>
}
const NO_SOUNDS: never[] = []

/** A second view of the same moment, with players of its own, that nothing was done to. */
function OriginalLayers({ entries, scene, proxyMode, moment }: OriginalLayersProps) {
  const sync = useRef((_: string) => {})
  const scope = usePreviewScopeValue(false, proxyMode, (key) => sync.current(key), true)
  const [coming, present] = [true, false].map((isComing) =>
    entries
      .map(({ clip }) => ungraded(clip))
      .filter((clip) => !clip.standby && Boolean(clip.isComing) === isComing),
  )
  const isDragged = scene.motion === 'drag'
  const { parts } = useWholeFrames(present!, scope, { isOn: true, isDragged })
  const plain = [...parts, ...coming!.map((clip) => ({ clip, isHidden: true }))]
  const clips = plain.map(({ clip }) => clip)
  sync.current = useMediaSync(scope.elements, clips, NO_SOUNDS, { ...moment, isDecoded: () => true }).sync
  return (
    <PreviewScopeContext.Provider value={scope}>
      <LayerList entries={plain} scene={{ ...scene, effectsPreview: null }} />
    </PreviewScopeContext.Provider>
  )
}

interface OriginalSideProps extends Comparison, OriginalLayersProps {
  /** A picture that was set to compare with. */
  reference: unknown
}

/** What the film is compared with: the clips as they were filmed, or a picture that the user has set. */
export const OriginalSide = ({ mode, split, reference, ...original }: OriginalSideProps) => (
  <div
    data-comparison="original"
    className="absolute inset-0 isolate"
    style={shapeOf({ mode, split }, 'original')}
  >
    {typeof reference === 'string' ? (
      <img src={reference} alt="Reference" draggable={false} className="size-full object-contain" />
    ) : (
      <OriginalLayers {...original} />
    )}
  </div>
)

/** Holds the film's layers, so that turning a comparison on or off doesn't load them anew. */
export const GradedSide = ({ mode, split, children }: Partial<Comparison> & { children: ReactNode }) =>
  mode ? (
    <div
      data-comparison="graded"
      className="absolute inset-0 isolate"
      style={shapeOf({ mode, split: split ?? 0.5 }, 'graded')}
    >
      {children}
    </div>
  ) : (
    // No box around the layers: they blend with the background as with each other.
    <div className="contents">{children}</div>
  )

const Label = ({ className, children }: { className: string; children: string }) => (
  <span
    className={`absolute top-11 select-none rounded bg-scrim px-1.5 py-0.5 font-mono text-[10px] text-text/80 ${className}`}
  >
    {children}
  </span>
)

interface ComparisonMarksProps extends Comparison {
  /** Of the canvas on the screen. */
  size: { width: number; height: number }
  pan: { x: number; y: number }
}

/** Names the sides of a comparison; the line between them can be dragged, also where it lies on a clip. */
export function ComparisonMarks({ mode, split, size, pan }: ComparisonMarksProps) {
  const dispatch = useDispatch()
  const area = useRef<HTMLDivElement>(null)
  const drag = ({ clientX }: Spot) => {
    const { left, width } = area.current!.getBoundingClientRect()
    dispatch({ type: 'SET_COMPARISON_SPLIT', payload: (clientX - left) / width })
  }
  return (
    <div
      ref={area}
      className="pointer-events-none absolute top-1/2 left-1/2 z-10"
      style={{ ...size, transform: `translate(-50%, -50%) translate(${pan.x}px, ${pan.y}px)` }}
    >
      {mode === 'overlay' ? (
        <Label className="left-1/2 -translate-x-1/2">Overlay: Original + Graded</Label>
      ) : (
        <>
          <Label className="left-2">Original</Label>
          <Label className="right-2">Graded</Label>
        </>
      )}
      {mode === 'sideBySide' && (
        <span className="absolute inset-y-0 left-1/2 w-0.5 -translate-x-1/2 bg-text/40" />
      )}
      {mode === 'split' && (
        <div
          data-testid="comparison-divider"
          onPointerDown={(event) => {
            consume(event)
            holdPointer(event, drag)
          }}
          className="pointer-events-auto absolute inset-y-0 flex w-4 -translate-x-1/2 cursor-col-resize touch-none items-center justify-center"
          style={{ left: percent(split) }}
        >
          <span className="absolute inset-y-0 w-0.5 bg-text/90" />
          <span className="relative flex size-6 shrink-0 items-center justify-center rounded-full bg-text text-surface shadow-thumb">
            <Icon name="swap_horiz" size={14} />
          </span>
        </div>
      )}
    </div>
  )
}
