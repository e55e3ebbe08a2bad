/*
 * Draws a panel that slides in from one side above a scrim. It stays mounted while closed, so it
 * can slide both ways and its children keep their state; closed means shifted out of the clipped
 * frame and `inert`. The caller owns `open`: Escape, the scrim and the header only call `onClose`.
 */
import { type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import { cx } from '../classes'
import { PanelHeader, type PanelHeaderProps } from '../headers'
import { focusAgain } from './focus'
import { useLayer } from './layers'

interface SideDrawerProps
  extends Pick<PanelHeaderProps, 'title' | 'icon' | 'actions' | 'className' | 'children'> {
  open: boolean
  onClose: () => void
  footer?: ReactNode
  /**
   * In pixels, but at most 80% of the frame: 320 in a frame of 300 becomes 240.
   */
  width?: number
  side?: 'left' | 'right'
  position?: 'absolute' | 'fixed'
}

export function SideDrawer(props: SideDrawerProps) {
  const { open, onClose, width = 320, side = 'left', position = 'absolute' } = props
  const panel = useRef<HTMLDivElement>(null)
  const titleId = useId()
  // As a popover it gets Escape, but Tab isn't kept inside and `isModalOpen` doesn't count it.
  useLayer('popover', open, panel, onClose)
  // What is chosen there may take the focus: it is given back before that.
  useLayoutEffect(() => {
    if (!open) return
    const before = document.activeElement
    // The panel is still shifted out at this moment, and scrolling to the field would move the
    // frame. Without an input the focus stays where it was.
    panel.current?.querySelector('input')?.focus({ preventScroll: true })
    return () => focusAgain(before)
  }, [open])
  const hidden = side === 'left' ? '-translate-x-full' : 'translate-x-full'
  return (
    <div className={cx('inset-0 z-40 overflow-hidden', position, !open && 'pointer-events-none')}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press beside the panel closes it, as Escape does */}
      <div
        role="presentation"
        onClick={onClose}
        className={cx('absolute inset-0 bg-scrim transition-opacity', open ? 'opacity-100' : 'opacity-0')}
      />
      <div
        ref={panel}
        role="dialog"
        aria-labelledby={titleId}
        aria-hidden={!open}
        inert={!open}
        className={cx(
          'absolute inset-y-0 flex max-w-[80%] flex-col bg-surface-1 transition-transform duration-200',
          side === 'left' ? 'left-0 border-r border-line' : 'right-0 border-l border-line',
          !open && hidden,
          props.className,
        )}
        style={{ width }}
      >
        <PanelHeader
          title={props.title}
          titleId={titleId}
          icon={props.icon}
          actions={props.actions}
          onClose={onClose}
        />
        <div className="min-h-0 flex-1 overflow-y-auto">{props.children}</div>
        {props.footer}
      </div>
    </div>
  )
}
