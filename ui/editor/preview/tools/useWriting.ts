import { type FocusEvent, type KeyboardEvent, useRef, useState } from 'react'
import type { TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { useEditor } from '@/ui/editor/state'

/** Ends the writing of a clip's text: Enter and leaving the field keep what `read` finds there, Escape gives it up. */
export function useWriting(
  clip: TimelineClip,
  time: number,
  read: () => string,
  onEnd: (isKept: boolean) => void,
) {
  const { dispatch } = useEditor()
  const isDone = useRef(false)
  const [before] = useState(() => textOf(clip, time))
  const last = useRef(before)
  const keep = () => {
    const text = read().trim()
    if (!text || text === last.current) return
    last.current = text
    const props = { text, title: text }
    dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props, time } })
  }
  const end = (isKept: boolean) => {
    if (isDone.current) return
    isDone.current = true
    if (isKept) keep()
    onEnd(isKept)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key === 'Escape') end(false)
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    end(true)
  }
  // Whoever saves, or looks into another window, goes on writing.
  const onBlur = ({ target }: FocusEvent) => (document.activeElement === target ? keep() : end(true))
  return { before, onBlur, onKeyDown }
}
