import { type PointerEvent, useEffect, useEffectEvent } from 'react'
import { endingAll } from '@/common/store'
import { isModalOpen, isPopoverOpen, isTypingTarget, listen, onEscape } from '@/ui/shell/kit'

const CHOICES = '[role=listbox], [role=menu], [role=dialog]'

let isHeld = false

/** While something on the picture holds the pointer, Escape takes that back, as a touch that breaks off does. */
export function giveUpOnEscape({ target, pointerId }: PointerEvent): void {
  const over = () => {
    isHeld = false
    stop()
  }
  const giveUp = () => {
    over()
    target.dispatchEvent(new globalThis.PointerEvent('pointercancel', { pointerId, bubbles: true }))
  }
  const stop = endingAll(
    listen(window, { pointerup: over, lostpointercapture: over }, true),
    onEscape(giveUp),
  )
  isHeld = true
}

/**
 * Keys of a tool in the viewer, before those of the window. Whoever types, chooses from a list or answers a dialog
 * has them first. `press` answers whether the key means the tool.
 */
export function useToolKeys(press: (event: KeyboardEvent) => boolean, isOn = true) {
  const pressNow = useEffectEvent(press)
  useEffect(() => {
    if (!isOn) return
    const keydown = (event: KeyboardEvent) => {
      const isChoosing = event.target instanceof Element && event.target.closest(CHOICES)
      const isClosing = event.key === 'Escape' && isPopoverOpen()
      if (isTypingTarget(event.target, event.key) || isChoosing || isClosing || isHeld || isModalOpen())
        return
      if (!pressNow(event)) return
      event.preventDefault()
      event.stopPropagation()
    }
    return listen(window, { keydown }, true)
  }, [isOn])
}

/** Takes away a point of what a tool edits. Who means its clip, or a marker, has clicked that. */
export const isRemoving = ({ key, target }: KeyboardEvent) =>
  /^(Delete|Backspace)$/.test(key) && !(target as Element).closest('[data-clip-id], [data-owns-keys~=Delete]')

/** Leaves a tool that knows no other key. */
export const useEscape = (leave: () => void, isOn?: boolean) =>
  useToolKeys(({ key }) => {
    if (key !== 'Escape') return false
    leave()
    return true
  }, isOn)
