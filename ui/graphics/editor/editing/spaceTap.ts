import { useEffect, useRef } from 'react'
import type { GraphicCompBody } from '@/common/graphics'
import { isTypingTarget } from '@/ui/editor/frame'
import { usePlayheadContext } from '@/ui/editor/state'
import { isModalOpen } from '@/ui/shell/kit'
import { togglePlayback } from './playback'

/** A longer press is the hand that moves the picture. */
const TAP_MS = 250

export function useSpaceTapPlayback(comp: GraphicCompBody | null) {
  const playhead = usePlayheadContext()
  const latest = useRef(comp)
  latest.current = comp
  useEffect(() => {
    let press: { at: number; moved: boolean } | null = null
    const isOurs = ({ code, target }: KeyboardEvent) =>
      code === 'Space' && !isTypingTarget(target) && !isTypingTarget(document.activeElement) && !isModalOpen()
    const keyDown = (event: KeyboardEvent) => {
      if (!isOurs(event)) return
      event.preventDefault()
      if (!event.repeat && !press) press = { at: performance.now(), moved: false }
    }
    const keyUp = (event: KeyboardEvent) => {
      if (event.code !== 'Space') return
      const ended = press
      press = null
      if (!isOurs(event)) return
      event.preventDefault()
      if (ended && !ended.moved && performance.now() - ended.at < TAP_MS)
        togglePlayback(playhead, latest.current)
    }
    const moved = () => {
      if (press) press.moved = true
    }
    const forget = () => {
      press = null
    }
    addEventListener('keydown', keyDown)
    addEventListener('keyup', keyUp)
    addEventListener('pointerdown', moved, true)
    addEventListener('pointermove', moved, true)
    addEventListener('blur', forget)
    return () => {
      removeEventListener('keydown', keyDown)
      removeEventListener('keyup', keyUp)
      removeEventListener('pointerdown', moved, true)
      removeEventListener('pointermove', moved, true)
      removeEventListener('blur', forget)
    }
  }, [playhead])
}
