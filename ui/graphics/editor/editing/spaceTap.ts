/*
 * Lets Space act on the picture in two ways: as a state that is true while the key is down, and as
 * a short tap that toggles playback. Both hooks listen on the window and take a key press only
 * when no text field, dialog or focused control has a claim to it. Their state is cleared on every
 * release of Space and when the window loses focus, wherever the focus is by then, so the key
 * can't appear stuck.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { GraphicCompBody } from '@/common/graphics'
import { endingAll } from '@/common/store'
import { isDialogOpen, isKeyOwnedByFocus, isTypingTarget } from '@/ui/editor/frame'
import { usePlayheadContext } from '@/ui/editor/state'
import { listen } from '@/ui/shell/kit'
import { togglePlayback } from './playback'

/** A longer press is the hand that moves the picture. */
const TAP_MS = 250

/** Whether a press of Space belongs to the picture and its time, and to nothing that has the focus. */
const isFreeSpace = (event: KeyboardEvent): boolean =>
  event.code === 'Space' &&
  !isTypingTarget(event.target) &&
  !isTypingTarget(document.activeElement) &&
  !isDialogOpen() &&
  !isKeyOwnedByFocus(event)

/** While Space is held, every tool is the hand. */
export function useSpaceHeld(): boolean {
  const [held, setHeld] = useState(false)
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (!isFreeSpace(event)) return
      event.preventDefault()
      setHeld(true)
    }
    const release = (event: KeyboardEvent) => event.code === 'Space' && setHeld(false)
    return listen(window, { keydown: press, keyup: release, blur: () => setHeld(false) })
  }, [])
  return held
}

export function useSpaceTapPlayback(comp: GraphicCompBody | null) {
  const playhead = usePlayheadContext()
  // The listeners below are attached once, and the effect event still gives them the composition
  // and playhead of the latest render.
  const toggle = useEffectEvent(() => togglePlayback(playhead, comp))
  useEffect(() => {
    let press: { at: number; moved: boolean } | null = null
    const keyDown = (event: KeyboardEvent) => {
      if (!isFreeSpace(event)) return
      event.preventDefault()
      // Only the first keydown sets the time. A held key repeats, and a repeat that set it anew
      // would make a long hold end as a tap.
      if (!event.repeat && !press) press = { at: performance.now(), moved: false }
    }
    const keyUp = (event: KeyboardEvent) => {
      if (event.code !== 'Space') return
      const ended = press
      press = null
      if (!isFreeSpace(event)) return
      event.preventDefault()
      if (ended && !ended.moved && performance.now() - ended.at < TAP_MS) toggle()
    }
    // A pointer that moves or presses while Space is down makes this a drag, so even a release
    // after 100 ms leaves playback alone.
    const moved = () => {
      if (press) press.moved = true
    }
    const forget = () => {
      press = null
    }
    return endingAll(
      listen(window, { keydown: keyDown, keyup: keyUp, blur: forget }),
      listen(window, { pointerdown: moved, pointermove: moved }, true),
    )
  }, [])
}
