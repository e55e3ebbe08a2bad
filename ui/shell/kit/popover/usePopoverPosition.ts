import { type CSSProperties, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { endingAll } from '@/common/store'
import { focusAgain } from '../dialog/focus'
import { popoverOrder, useLayer } from '../dialog/layers'
import { listen } from '../events'
import { type AnchorRect, type PopoverPosition, popoverPosition } from './placement'

/** Opening often scrolls or resizes something itself. */
const GRACE_MS = 150

interface PopoverOptions {
  estimatedHeight?: number
  align?: 'left' | 'right'
  /** In place of a trigger, for menus that open at the pointer. */
  anchor?: AnchorRect
  /** In place of closing it as a press elsewhere does. */
  onEscape?: () => void
}

export interface Popover<Trigger extends HTMLElement> {
  triggerRef: RefObject<Trigger | null>
  popoverRef: RefObject<HTMLDivElement | null>
  /** Null while closed. */
  pos: PopoverPosition | null
  style: CSSProperties
  /** To what had it before: a dialog that is opened from here gives it there, too. */
  returnFocus: () => void
}

/** Places a floating element beside its trigger and closes it when the user turns elsewhere. */
export function usePopoverPosition<Trigger extends HTMLElement = HTMLButtonElement>(
  open: boolean,
  onClose: () => void,
  { estimatedHeight = 240, align = 'right', anchor, onEscape }: PopoverOptions = {},
): Popover<Trigger> {
  const triggerRef = useRef<Trigger>(null)
  const popoverRef = useRef<HTMLDivElement>(null)
  const [pos, setPos] = useState<PopoverPosition | null>(null)
  const order = useRef(0)
  const close = useRef(onClose)
  const before = useRef<Element | null>(null)
  close.current = onClose
  const isDrawn = pos !== null
  const anchorKey = anchor && `${anchor.left} ${anchor.top} ${anchor.right} ${anchor.bottom}`

  // Runs again once the popover is drawn, with its true size in place of the estimate.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `anchorKey` stands for `anchor`
  useLayoutEffect(() => {
    const at = anchor ?? triggerRef.current?.getBoundingClientRect()
    if (!open || !at) {
      setPos(null)
      return
    }
    const drawn = popoverRef.current
    // A field of its own has the focus once it is drawn.
    if (!drawn) before.current = document.activeElement
    const size = drawn
      ? { width: drawn.offsetWidth, height: Math.max(drawn.offsetHeight, drawn.scrollHeight) }
      : { width: 0, height: estimatedHeight }
    setPos(popoverPosition(at, size, align))
    order.current = popoverOrder()
  }, [open, isDrawn, estimatedHeight, align, anchorKey])

  useLayer('popover', open, popoverRef, onEscape ?? onClose)

  useEffect(() => {
    if (!open) return
    const openedAt = performance.now()
    const { innerWidth: width, innerHeight: height } = window
    const placeNow = () => {
      const { left, top } = triggerRef.current?.getBoundingClientRect() ?? {}
      return `${left} ${top}`
    }
    const place = placeNow()
    const isInside = (target: EventTarget | null) =>
      target instanceof Node &&
      (triggerRef.current?.contains(target) || popoverRef.current?.contains(target) || false)
    const onPress = (event: MouseEvent) => {
      // A dialog that was opened from here lies above.
      if (!isInside(event.target) && popoverOrder() <= order.current) close.current()
    }
    const onScroll = (event: Event) => {
      if (performance.now() - openedAt < GRACE_MS) return
      const { target } = event
      const movesTrigger =
        target === document ||
        target === document.documentElement ||
        (target instanceof Element && triggerRef.current !== null && target.contains(triggerRef.current))
      // A busy window tells late of what happened before.
      if (movesTrigger && (!triggerRef.current || placeNow() !== place)) close.current()
    }
    const onResize = () => {
      const isOther = innerWidth !== width || innerHeight !== height
      if (isOther && performance.now() - openedAt >= GRACE_MS) close.current()
    }
    return endingAll(
      listen(document, { pointerdown: onPress, scroll: onScroll }, true),
      listen(window, { resize: onResize }),
    )
  }, [open])

  useEffect(() => {
    // The focus was in the popover and went with it.
    const giveBack = () => document.activeElement === document.body && focusAgain(before.current)
    return isDrawn ? () => void giveBack() : undefined
  }, [isDrawn])

  const style: CSSProperties = pos
    ? {
        position: 'fixed',
        zIndex: order.current,
        top: pos.top,
        bottom: pos.bottom,
        maxHeight: pos.maxHeight,
        // No transform: it would catch the fixed positions of submenus.
        ...(align === 'right' ? { right: window.innerWidth - pos.left } : { left: pos.left }),
      }
    : {}
  const returnFocus = () => {
    focusAgain(before.current)
    before.current = null
  }
  return { triggerRef, popoverRef, pos, style, returnFocus }
}

/** A popover that a press on its trigger opens and closes. */
export function usePopover(options?: PopoverOptions) {
  const [isOpen, setOpen] = useState(false)
  const close = () => setOpen(false)
  const popover = usePopoverPosition(isOpen, close, options)
  const trigger = { ref: popover.triggerRef, 'aria-expanded': isOpen, onClick: () => setOpen(!isOpen) }
  return { popover, trigger, isOpen, close }
}
