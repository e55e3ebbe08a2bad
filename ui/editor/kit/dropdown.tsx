import { type CSSProperties, type ReactNode, type Ref, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'

/** An open flag that a press outside of the root and Escape turn off. */
export function useMenu<Root extends HTMLElement = HTMLDivElement>() {
  const [open, setOpen] = useState(false)
  const rootRef = useRef<Root>(null)
  useEffect(() => {
    if (!open) return
    const press = (event: MouseEvent) => {
      if (!rootRef.current?.contains(event.target as Node)) setOpen(false)
    }
    const key = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      setOpen(false)
      rootRef.current?.querySelector<HTMLElement>('button')?.focus()
    }
    addEventListener('mousedown', press, true)
    addEventListener('keydown', key, true)
    return () => {
      removeEventListener('mousedown', press, true)
      removeEventListener('keydown', key, true)
    }
  }, [open])
  return { open, setOpen, toggle: () => setOpen(!open), close: () => setOpen(false), rootRef }
}

/** Arrow keys walk through the rows of a menu. */
function walkRows(event: React.KeyboardEvent<HTMLElement>) {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('button:not(:disabled), [tabindex="0"]')]
  const at = rows.indexOf(document.activeElement as HTMLElement)
  const next = {
    ArrowDown: (at + 1) % rows.length,
    ArrowUp: (at < 0 ? rows.length : at + rows.length - 1) % rows.length,
    Home: 0,
    End: rows.length - 1,
  }[event.key]
  if (next === undefined || (event.target as HTMLElement).matches('input, textarea, select')) return
  event.preventDefault()
  event.stopPropagation()
  rows[next]?.focus()
}

const RIGHT_BELOW: CSSProperties = { top: 'calc(100% + 4px)', right: 0 }
const LEFT_BELOW: CSSProperties = { top: 'calc(100% + 4px)', left: 0 }

export interface DropdownPanelProps {
  /** Where it stands inside its relative parent; 'left' and 'right' align it below the trigger. */
  anchor?: CSSProperties | 'left' | 'right'
  width?: number
  positioned?: boolean
  className?: string
  label?: string
  children: ReactNode
}

export function DropdownPanel({
  anchor = 'right',
  width = 176,
  positioned = true,
  className = '',
  label,
  children,
}: DropdownPanelProps) {
  const place = anchor === 'right' ? RIGHT_BELOW : anchor === 'left' ? LEFT_BELOW : anchor
  return (
    <div
      role="menu"
      tabIndex={-1}
      aria-label={label}
      onClick={(event) => event.stopPropagation()}
      data-owns-keys="ArrowUp ArrowDown Home End Space"
      onKeyDown={walkRows}
      style={positioned ? { ...place, width } : { width }}
      className={`z-50 rounded-lg border border-line bg-surface-2 p-1 text-text shadow-xl outline-none ${
        positioned ? 'absolute' : ''
      } ${className}`}
    >
      {children}
    </div>
  )
}

export const MenuDivider = () => <hr className="mx-1 my-1 border-0 border-line border-t" />

export const MenuHeading = ({ children }: { children: ReactNode }) => (
  <div className="px-2 pt-1 pb-1.5 font-medium text-[11px] text-muted">{children}</div>
)

export interface PortalDropdownProps {
  popoverRef: Ref<HTMLDivElement>
  pos?: unknown
  style?: CSSProperties
  width?: number
  label?: string
  className?: string
  children: ReactNode
}

/** A menu at the end of the document, above every clipping container. */
export function PortalDropdown({
  popoverRef,
  pos,
  style,
  width = 176,
  label,
  className = '',
  children,
}: PortalDropdownProps) {
  if (!pos || typeof document === 'undefined') return null
  return createPortal(
    <div ref={popoverRef} style={style}>
      <DropdownPanel
        positioned={false}
        width={width}
        label={label}
        className={`flex max-h-[inherit] ${className}`}
      >
        <div className="min-w-0 flex-1 overflow-y-auto [scrollbar-width:none]">{children}</div>
      </DropdownPanel>
    </div>,
    document.body,
  )
}
