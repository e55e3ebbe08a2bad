import { useEffect, useEffectEvent } from 'react'
import { editorSettings, matchesShortcut } from '@/ui/settings'
import { consume, isModalOpen, isPointerHeld, isPopoverOpen, isTypingTarget, listen } from '@/ui/shell/kit'

const CHOICES = '[role=listbox], [role=menu], [role=dialog]'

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
      if (isTypingTarget(event.target, event.key) || isChoosing || isClosing || isModalOpen()) return
      if (isPointerHeld() || !pressNow(event)) return
      consume(event)
    }
    return listen(window, { keydown }, true)
  }, [isOn])
}

/** Takes away a point of what a tool edits. Who means its clip, or a marker, has clicked that. */
export const isRemoving = ({ key, target }: KeyboardEvent) =>
  /^(Delete|Backspace)$/.test(key) && !(target as Element).closest('[data-clip-id], [data-owns-keys~=Delete]')

/** Takes back what a tool has drawn, before anything of it is a step of the film. */
export const isUndoing = (event: KeyboardEvent, drawn: readonly unknown[]) =>
  matchesShortcut(event, editorSettings.getShortcut('edit.undo')) && (drawn.length > 0 || event.repeat)

/** Leaves a tool that knows no other key. */
export const useEscape = (leave: () => void, isOn?: boolean) =>
  useToolKeys(({ key }) => {
    if (key !== 'Escape') return false
    leave()
    return true
  }, isOn)
