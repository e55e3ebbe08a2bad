import type { CSSProperties, ReactNode, SyntheticEvent } from 'react'
import { createPortal } from 'react-dom'
import { cx, FLOATING_CLASS } from '../classes'
import type { Popover } from './usePopoverPosition'

const stopHere = (event: SyntheticEvent) => event.stopPropagation()

interface PopoverSurfaceProps {
  popover: Popover<HTMLElement>
  width?: number | string
  className?: string
  style?: CSSProperties
  role?: string
  label?: string
  children?: ReactNode
}

/** The floating surface of a popover, above everything that clips or scrolls; nothing while closed. */
export function PopoverSurface(props: PopoverSurfaceProps) {
  const { popover, width, className, style, role, label, children } = props
  if (!popover.pos) return null
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents lint/a11y/useAriaPropsSupportedByRole: only keeps events from the screen that opened it
    <div
      ref={popover.popoverRef}
      data-popover=""
      // The selected clips would go with it.
      data-owns-keys="Delete Backspace"
      role={role}
      aria-label={label}
      className={cx(FLOATING_CLASS, 'animate-drop-in', className ?? 'overflow-y-auto p-1')}
      style={{ ...popover.style, width, ...style }}
      onClick={stopHere}
      onMouseDown={stopHere}
      onPointerDown={stopHere}
      onDoubleClick={stopHere}
      onContextMenu={stopHere}
    >
      {children}
    </div>,
    document.body,
  )
}
