import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type Gesture, piecesOf } from '@/common/editing'
import { clipLocalTime } from '@/common/editing/effects'
import type { LayoutScene } from '@/common/layout'
import { inSight, type Point, type TimelineClip, type TimelineTrack } from '@/common/project'
import { isKeptFromTools } from '@/ui/editor/commands'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { InlineTextEditor } from './InlineTextEditor'
import { TextField } from './TextField'
import { isNear, isUnwritten, middleOf, newTextClip, textClipsAt, trackForText } from './textClips'

interface TextToolProps {
  canvasWidth: number
  canvasHeight: number
  currentTime: number
  tracks: readonly TimelineTrack[]
  /** Canvas pixels that show as one on the screen. */
  unit: number
}

/** Enough to find a text that stands by itself. */
const sceneOf = (tool: Omit<TextToolProps, 'unit'>): LayoutScene => ({
  width: tool.canvasWidth,
  height: tool.canvasHeight,
  time: tool.currentTime,
  tracks: tool.tracks,
  clips: [],
  fps: 30,
})

const drawnText = (container: Element | null | undefined, clipId: string) => {
  const layer = container?.querySelector(`[data-clip-id="${CSS.escape(clipId)}"]:not([data-standby])`)
  return layer?.querySelector<HTMLElement>('[data-text-content]') ?? null
}

/** Whether a press lies on the drawn letters' box. Texts that fill the picture can't be told apart this way. */
function isOn(element: HTMLElement | null, event: MouseEvent): boolean {
  if (!element) return false
  const [box, canvas] = [element.getBoundingClientRect(), event.currentTarget.getBoundingClientRect()]
  if (box.width >= canvas.width && box.height >= canvas.height) return false
  const { clientX: x, clientY: y } = event
  return x >= box.left && x <= box.right && y >= box.top && y <= box.bottom
}

/** Writes texts on the picture: a press opens the text there, or sets a new one. */
export function TextToolOverlay(tool: TextToolProps) {
  const isInHand = useEditorSelector((state) => state.toolMode === 'text')
  const editingId = useEditorSelector((state) => state.textEditingClipId)
  return isInHand || editingId ? <TextTool {...tool} editingId={editingId} /> : null
}

function TextTool(props: TextToolProps & { editingId: string | null }) {
  const { tracks, currentTime, editingId, unit } = props
  const canvas = { width: props.canvasWidth, height: props.canvasHeight }
  const scene = sceneOf(props)
  const editor = useEditor()
  const { beginGesture, dispatch, getState } = editor
  /** Set while a text that this tool has made is written for the first time. */
  const making = useRef<Gesture | null>(null)
  /** The press that ends the writing lies on the picture. */
  const isLeftByPress = useRef(false)
  const surface = useRef<HTMLDivElement>(null)
  const [edited] = editingId ? piecesOf(tracks, editingId) : []

  const open = (clipId: string) => {
    dispatch({ type: 'SET_TEXT_EDITING_CLIP', payload: { clipId } })
    dispatch({ type: 'SELECT_CLIP', payload: clipId })
  }
  const press = (event: MouseEvent) => {
    if (editingId) return
    event.stopPropagation()
    const box = event.currentTarget.getBoundingClientRect()
    const point: Point = {
      x: ((event.clientX - box.left) / box.width) * 100,
      y: ((event.clientY - box.top) / box.height) * 100,
    }
    const texts = textClipsAt(tracks, currentTime)
    const container = surface.current?.closest('[data-preview-container]')
    const pressed =
      texts.find(({ id }) => isOn(drawnText(container, id), event)) ??
      texts.find((clip) => isNear(middleOf(clip, scene), point))
    if (pressed) return isKeptFromTools(editor, pressed) ? undefined : open(pressed.id)
    const clip = newTextClip(point, editor.playhead.getEditTime(), canvas)
    making.current = beginGesture()
    const trackId = trackForText(inSight(tracks, getState().shyMode), clip)
    dispatch({ type: 'ADD_CLIP', payload: { trackId, clip } })
    open(clip.id)
  }
  const end = (isWanted = true) => {
    const clips = getState().tracks.flatMap((track) => track.clips)
    // A press that only wanted to leave the last text must not put an empty one into the film.
    const isKept =
      isWanted && !(isLeftByPress.current && isUnwritten(clips.find(({ id }) => id === editingId)))
    if (isKept) making.current?.end()
    else making.current?.cancel()
    making.current = null
    dispatch({ type: 'SET_TEXT_EDITING_CLIP', payload: { clipId: null } })
  }
  const isGone = Boolean(editingId && !edited)
  useEffect(() => {
    if (isGone) dispatch({ type: 'SET_TEXT_EDITING_CLIP', payload: { clipId: null } })
  }, [isGone, dispatch])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a place on the picture is chosen by pointer; the inspector edits texts by keyboard
    <div
      ref={surface}
      data-testid="text-tool"
      onClick={press}
      onPointerDown={(event) => {
        event.stopPropagation()
        isLeftByPress.current =
          Boolean(editingId) && !(event.target as Element).closest('[aria-label="Text auf dem Bild"]')
      }}
      className={`absolute inset-0 z-[99980] ${editingId ? '' : 'cursor-text'}`}
    >
      {edited && <EditSurface key={editingId} {...props} clip={edited} unit={unit} onEnd={end} />}
    </div>
  )
}

interface EditSurfaceProps extends TextToolProps {
  clip: TimelineClip
  /** False when the user gave it up. */
  onEnd: (isKept?: boolean) => void
}

/** The editor over the drawn text, or a plain field for a text that is not drawn now. */
function EditSurface({ clip: opened, unit, onEnd, ...props }: EditSurfaceProps) {
  // Somebody else may cut it meanwhile.
  const [{ clip, time }] = useState(() => ({ clip: opened, time: clipLocalTime(opened, props.currentTime) }))
  const place = useRef<HTMLSpanElement>(null)
  const [found, setFound] = useState<{ container: HTMLElement; element: HTMLElement | null } | null>(null)
  useLayoutEffect(() => {
    const container = place.current!.closest<HTMLElement>('[data-preview-container]')
    if (container) setFound({ container, element: drawnText(container, clip.id) })
  }, [clip.id])
  const anchor = middleOf(clip, sceneOf(props))
  return (
    <>
      <span ref={place} hidden />
      {found?.element && (
        <InlineTextEditor
          clip={clip}
          time={time}
          element={found.element}
          container={found.container}
          unit={unit}
          onCommit={onEnd}
        />
      )}
      {found && !found.element && <TextField clip={clip} time={time} anchor={anchor} onEnd={onEnd} />}
    </>
  )
}
