import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { clamp } from '@/common/basics'
import { type TimelineClip, textLookWhere } from '@/common/project'
import { breaksAtFrame } from '@/common/titles'
import { whenResized } from '@/ui/shell/kit'
import { useWriting } from './useWriting'

interface InlineTextEditorProps {
  clip: TimelineClip
  /** Seconds after its start. */
  time: number
  /** What draws the clip's text now. */
  element: HTMLElement
  /** The canvas around it. */
  container: HTMLElement
  /** Canvas pixels that show as one on the screen. */
  unit: number
  /** False when the user gave it up. */
  onCommit: (isKept: boolean) => void
}

const TAKEN = textLookWhere(({ isFont }) => isFont)

const MIN_WIDTH = 60
const MIN_HEIGHT = 24
/** Screen pixels between the text and its hint. */
const HINT_GAP = 12

/** Where the lines break, as they will in the title. */
function linesOf(clip: TimelineClip, drawn: CSSStyleDeclaration, width: number, most: number): CSSProperties {
  const { autoWrap, fixed } = clip.props?.textFit ?? {}
  if (drawn.whiteSpace !== 'pre' || (autoWrap && fixed)) return { whiteSpace: 'pre-wrap', width }
  if (!autoWrap && !breaksAtFrame(clip)) return { whiteSpace: 'pre', minWidth: width }
  return { whiteSpace: 'pre-wrap', width: 'max-content', minWidth: width, maxWidth: Math.max(width, most) }
}

/** The look and place of the drawn text, in canvas pixels. */
function placeOver(clip: TimelineClip, element: HTMLElement, container: HTMLElement): CSSProperties {
  const drawn = getComputedStyle(element)
  const [box, canvas] = [element.getBoundingClientRect(), container.getBoundingClientRect()]
  const scale = canvas.width / container.offsetWidth
  const { a, b, c, d } = new DOMMatrix(drawn.transform)
  // A text that has only begun to grow would be edited too small to read.
  const turned = Math.abs(a * d - b * c) > 0.01 ? ` matrix(${a}, ${b}, ${c}, ${d}, 0, 0)` : ''
  const width = Math.max(MIN_WIDTH, element.offsetWidth)
  // Here the last letter has its spacing behind it, too.
  const behind = (Number.parseFloat(drawn.letterSpacing) || 0) / 2
  const isPassing =
    box.bottom <= canvas.top ||
    box.top >= canvas.bottom ||
    box.right <= canvas.left ||
    box.left >= canvas.right
  // What is on its way into the picture is written in its middle.
  const { left, top, width: wide, height: high } = isPassing ? canvas : box
  return {
    ...Object.fromEntries(TAKEN.map((key) => [key, drawn[key as keyof CSSStyleDeclaration]])),
    ...linesOf(clip, drawn, width, container.offsetWidth / (Math.hypot(a, b) || 1)),
    left: (left + wide / 2 - canvas.left) / scale + a * behind,
    top: (top + high / 2 - canvas.top) / scale + b * behind,
    transform: `translate(-50%, -50%)${turned}`,
    minHeight: Math.max(MIN_HEIGHT, element.offsetHeight),
  }
}

/** What is written near an edge moves into the picture as it grows. */
function keepInside(field: HTMLElement, at: number, container: HTMLElement) {
  const scale = container.getBoundingClientRect().width / container.offsetWidth || 1
  const half = field.getBoundingClientRect().width / scale / 2
  const most = container.offsetWidth - half
  field.style.left = `${half > most ? at : clamp(at, half, most)}px`
}

/** Lets the user write on the picture, over the text as it is drawn. */
export function InlineTextEditor({ clip, time, element, container, unit, onCommit }: InlineTextEditorProps) {
  const field = useRef<HTMLDivElement>(null)
  const hint = useRef<HTMLParagraphElement>(null)
  const [style, setStyle] = useState(() => placeOver(clip, element, container))
  // Somebody else may choose another format meanwhile, in which the text lies elsewhere.
  useEffect(
    () => whenResized(container, () => setStyle(placeOver(clip, element, container))),
    [clip, element, container],
  )
  const { before, ...ends } = useWriting(clip, time, () => field.current?.textContent ?? '', onCommit)

  useLayoutEffect(() => {
    element.style.visibility = 'hidden'
    return () => {
      element.style.visibility = ''
    }
  }, [element])
  useLayoutEffect(() => {
    field.current!.textContent = before
    field.current!.focus({ preventScroll: true })
    getSelection()?.selectAllChildren(field.current!)
  }, [before])

  // Below the text, however many lines it gets; above it where the picture ends.
  useLayoutEffect(() => {
    const place = () => {
      keepInside(field.current!, Number(style.left), container)
      const [box, canvas] = [field.current!.getBoundingClientRect(), container.getBoundingClientRect()]
      const scale = canvas.height / container.offsetHeight || 1
      const height = hint.current!.offsetHeight
      const below = (box.bottom - canvas.top) / scale + HINT_GAP * unit
      const above = (box.top - canvas.top) / scale - HINT_GAP * unit - height
      const fits = below + height <= container.offsetHeight
      hint.current!.style.top = `${fits ? below : Math.max(0, above)}px`
    }
    place()
    return whenResized(field.current!, place)
  }, [container, unit, style])

  return (
    <>
      <div className="absolute inset-0 bg-black/20" />
      {/* biome-ignore lint/a11y/useSemanticElements: a text field doesn't grow with its words */}
      <div
        ref={field}
        role="textbox"
        tabIndex={0}
        aria-multiline="true"
        aria-label="Text auf dem Bild"
        contentEditable="plaintext-only"
        suppressContentEditableWarning
        spellCheck={false}
        {...ends}
        className="absolute flex flex-col justify-center outline-none"
        style={{ ...style, boxShadow: `0 0 0 ${1.5 * unit}px var(--color-accent)` }}
      />
      <p
        ref={hint}
        className="pointer-events-none absolute left-1/2 -translate-x-1/2 w-max max-w-full rounded bg-scrim text-center text-text"
        style={{ fontSize: 11 * unit, lineHeight: 1.6, padding: `0 ${6 * unit}px` }}
      >
        Enter to confirm · Shift+Enter for newline · Esc to cancel
      </p>
    </>
  )
}
