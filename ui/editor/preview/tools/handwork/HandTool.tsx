import {
  type DOMAttributes,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'
import { isHeld, piecesOf } from '@/common/editing'
import { takesEffects } from '@/common/editing/effects'
import type { Size } from '@/common/geometry'
import { clipsOfFilm, type EditorState, findClip, type Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { stopLastingWork, useEditor, useEditorSelector, workOn } from '@/ui/editor/state'
import { cx, Icon, IconButton, SmallButton } from '@/ui/shell/kit'
import { usePreviewScope } from '../../panel/previewScope'
import { CanvasDrawing, type CanvasView, pointOnCanvas } from '../CanvasDrawing'
import { pictureSpace, type SceneAt } from '../tracking/sourcePlace'
import { useToolKeys } from '../useToolKeys'

export interface HandToolProps extends CanvasView {
  /** Those in the picture now. */
  clips: readonly ActiveClip[]
  time: number
  sceneAt: SceneAt
}

/** What the page draws by itself is worked on where it lies in the frame. */
export const frameSpace = ({ width, height }: Size): NonNullable<ReturnType<typeof pictureSpace>> => ({
  width,
  toCanvas: ({ x, y }) => ({ x: (x / 100 - 0.5) * width, y: (y / 100 - 0.5) * height }),
  toPicture: ({ x, y }) => ({ x: (x / width + 0.5) * 100, y: (y / height + 0.5) * 100 }),
  isSeen: ({ x, y }) => Math.min(x, y) >= 0 && Math.max(x, y) <= 100,
})

/** The chosen clip, while a tool is in the hand and may change it. */
export function useChosenClip(
  clips: readonly ActiveClip[],
  isInHand: (state: EditorState) => boolean | undefined,
): ActiveClip | null {
  const clipId = useEditorSelector((state) => {
    const chosen = isInHand(state) && findClip(state.tracks, state.selectedClipId)
    return chosen && !isHeld(chosen.track, chosen.clip) ? chosen.clip.id : null
  })
  return clips.find(({ id }) => id === clipId) ?? null
}

/** The clip that a tool works on, and how its picture lies on the canvas. */
export function useWorkedClip(
  mode: EditorState['toolMode'],
  { clips, time, canvas, sceneAt }: HandToolProps,
  { takes = 'pictures' }: { takes?: 'pictures' | 'all' } = {},
) {
  const clip = useChosenClip(clips, ({ toolMode }) => toolMode === mode)
  if (!clip) return null
  const isDrawn = clip.type === 'video' || clip.type === 'image'
  if (!isDrawn) return takes === 'all' && takesEffects(clip) ? { clip, space: frameSpace(canvas) } : null
  const space = pictureSpace(clip, time, sceneAt)
  return space && { clip, space }
}

export type WorkedClip = NonNullable<ReturnType<typeof useWorkedClip>>

/** Of tools whose work takes a while. */
export interface LongToolProps extends HandToolProps {
  /** Whether the picture stands still, so that work can begin. */
  isStill: boolean
}

export interface Held {
  /** Tells that work begins or is over. */
  hold(isWorking: boolean): void
}

/**
 * The clip that a tool works on. While the work takes its time, it stays that one wherever the playhead goes and
 * whatever is chosen, opened or cut; only the clip's end or another tool stops it.
 */
export function useHeldWork<Work extends { clip: ActiveClip }>(
  found: Work | null,
  isInHand: (state: EditorState) => boolean,
): Held & { work: Work | null } {
  const [held, setHeld] = useState<Work | null>(null)
  const isWorking = held !== null
  useEffect(() => {
    if (!isWorking) return
    const name = 'tool'
    void workOn(name, ({ signal }) => new Promise((end) => signal.addEventListener('abort', end)))
    return () => stopLastingWork(name)
  }, [isWorking])
  const isChosen = useEditorSelector(isInHand)
  const isThere = useEditorSelector(
    (state) => held !== null && piecesOf([{ clips: clipsOfFilm(state) }], held.clip.id).length > 0,
  )
  return {
    work: isChosen ? (isThere ? held : found) : null,
    hold: (isWorking) => setHeld(isWorking ? found : null),
  }
}

/** Shows what lies below a clip that shall be put onto it. */
export function useFaint({ layerKey }: ActiveClip, isFaint = true) {
  const { elements } = usePreviewScope()
  useEffect(() => {
    const layer = isFaint ? elements.layerWrappers.get(layerKey) : undefined
    const faint = layer?.animate({ opacity: 0.3 }, { duration: 300, fill: 'forwards' })
    return () => faint?.cancel()
  }, [elements, isFaint, layerKey])
}

/** The film that a tool works through. */
export function useHeldFilm(mode: EditorState['toolMode'], { isStill, ...props }: LongToolProps) {
  const worked = useWorkedClip(mode, props)
  const { work, hold } = useHeldWork(isStill ? worked : null, ({ toolMode }) => toolMode === mode)
  return work?.clip.type === 'video' ? { ...work, hold } : null
}

export type HeldFilm = HandToolProps & WorkedClip & Held

type PointerHandlers = Pick<
  DOMAttributes<Element>,
  `onPointer${'Down' | 'Move'}${'' | 'Capture'}` | 'onPointerUp' | 'onPointerCancel'
>

interface HandSurfaceProps extends CanvasView, PointerHandlers {
  ref?: RefObject<SVGSVGElement | null>
  testId: string
  /** The main button goes down; places count from the middle of the canvas, like those of the drawing. */
  onPress?(at: Point, event: PointerEvent): void
  onMove?(at: Point, event: PointerEvent): void
  /** What to do next, where that is not plain. */
  hint?: string | null
  controls?: ReactNode
  /** Open on demand: they would hide the picture. */
  settings?: ReactNode
  /** Answers whether it has used the key. */
  onKey?(event: KeyboardEvent): boolean
  className?: string
  /** For tools that have a switch of their own. */
  onLeave?(): void
  doneLabel?: string
  children?: ReactNode
}

/** Lies on the whole viewer while a tool works on one picture, with the tool's controls below. */
export function HandSurface({
  ref,
  testId,
  onPress,
  onMove,
  hint,
  controls,
  settings,
  onKey,
  className,
  onLeave,
  doneLabel = 'Fertig',
  children,
  ...rest
}: HandSurfaceProps) {
  const own = useRef<SVGSVGElement>(null)
  const drawing = ref ?? own
  const [isOpen, setOpen] = useState(false)
  const { dispatch } = useEditor()
  const { canvas, scale, pan, ...pointer } = rest
  const leave = onLeave ?? (() => dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } }))
  useToolKeys((event) => {
    if (event.key !== 'Escape') return Boolean(onKey?.(event))
    leave()
    return true
  })
  const placeOf = (event: PointerEvent): Point => {
    const { x, y } = pointOnCanvas(drawing.current!, event, scale)
    return { x: x - canvas.width / 2, y: y - canvas.height / 2 }
  }
  return (
    <div
      data-testid={testId}
      data-hand-tool
      className={cx('absolute inset-0 z-40 touch-none', className)}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        onPress?.(placeOf(event), event)
      }}
      onPointerMove={(event) => onMove?.(placeOf(event), event)}
      {...pointer}
    >
      <CanvasDrawing ref={drawing} from="middle" {...{ canvas, scale, pan }}>
        {children}
      </CanvasDrawing>
      <div
        onPointerDown={(event) => event.stopPropagation()}
        className="pointer-events-none absolute inset-2 mx-auto flex w-fit cursor-default flex-col items-center justify-end gap-1.5 text-xs"
      >
        {isOpen && (
          <div className="pointer-events-auto min-h-0 w-56 overflow-y-auto rounded-xl bg-surface-2 p-3 shadow-xl">
            <div className="flex flex-col gap-1.5">{settings}</div>
          </div>
        )}
        {hint && !isOpen && (
          <span role="status" className="rounded-full bg-black/70 px-3 py-1 text-white">
            {hint}
          </span>
        )}
        <div className="pointer-events-auto flex shrink-0 items-center gap-1 rounded-full bg-surface-2/95 p-1 shadow-xl">
          {controls}
          {settings && (
            <IconButton
              icon="tune"
              title="Einstellungen"
              active={isOpen}
              aria-expanded={isOpen}
              onClick={() => setOpen(!isOpen)}
            />
          )}
          <SmallButton onClick={leave}>{doneLabel}</SmallButton>
        </div>
      </div>
    </div>
  )
}

/** Choices that show their icons alone. */
export const iconOptions = <Value extends string>(
  options: readonly { value: Value; icon: string; title: string }[],
) => options.map(({ icon, ...option }) => ({ ...option, label: <Icon name={icon} size={16} /> }))
