import { type KeyboardEvent, useRef, useState } from 'react'
import type { Point, TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { writtenTitle } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'

interface TextFieldProps {
  clip: TimelineClip
  /** Seconds after its start. */
  time: number
  anchor: Point
  onEnd: () => void
}

/** Edits a text that is not drawn at the moment. */
export function TextField({ clip, time, anchor, onEnd }: TextFieldProps) {
  const { dispatch, getState } = useEditor()
  const [before] = useState(textOf(clip, time))
  const [typed, setTyped] = useState(before)
  const isDone = useRef(false)
  const end = (isSaved: boolean) => {
    if (isDone.current) return
    isDone.current = true
    const text = typed.trim()
    if (isSaved && text && text !== before) {
      const { canvasWidth: width, canvasHeight: height } = getState()
      const props = writtenTitle(clip, text, { width, height })
      dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, time, props } })
    }
    onEnd()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key === 'Escape') end(false)
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    end(true)
  }
  return (
    <textarea
      autoFocus
      rows={2}
      aria-label="Text auf dem Bild"
      value={typed}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => end(true)}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={onKeyDown}
      className="absolute min-h-10 min-w-30 -translate-x-1/2 -translate-y-1/2 resize-none border border-accent border-dashed bg-transparent text-center text-2xl text-white outline-none [text-shadow:0_2px_4px_black]"
      style={{ left: `${anchor.x}%`, top: `${anchor.y}%`, fontFamily: 'Inter, sans-serif' }}
    />
  )
}
