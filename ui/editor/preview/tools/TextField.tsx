/*
 * Lets a text be typed over the picture at a given place, in a textarea that keeps its own value.
 * It starts with what useWriting returns as before and is selected on focus, so that typing
 * replaces it; useWriting reads the field back through the ref and supplies the remaining
 * handlers.
 */
import { useRef } from 'react'
import type { Point, TimelineClip } from '@/common/project'
import { useWriting } from './useWriting'

interface TextFieldProps {
  clip: TimelineClip
  /** Seconds after its start. */
  time: number
  /**
   * Percent of the positioned parent's size; the translate classes put the field's middle there,
   * not its corner.
   */
  anchor: Point
  /** False when the user gave it up. */
  onEnd: (isKept: boolean) => void
}

/** Edits a text that is not drawn at the moment. */
export function TextField({ clip, time, anchor, onEnd }: TextFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const { before, ...ends } = useWriting(clip, time, () => field.current?.value ?? '', onEnd)
  return (
    <textarea
      ref={field}
      autoFocus
      rows={2}
      aria-label="Text auf dem Bild"
      defaultValue={before}
      onFocus={({ target }) => target.select()}
      {...ends}
      onClick={(event) => event.stopPropagation()}
      className="absolute min-h-10 min-w-30 -translate-x-1/2 -translate-y-1/2 resize-none border border-accent border-dashed bg-transparent text-center text-2xl text-white outline-none [text-shadow:0_2px_4px_black]"
      style={{ left: `${anchor.x}%`, top: `${anchor.y}%`, fontFamily: 'Inter, sans-serif' }}
    />
  )
}
