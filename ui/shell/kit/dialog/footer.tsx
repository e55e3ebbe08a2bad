/*
 * Lays out the bottom of a dialog: a bar with a border, and the usual pair of buttons to cancel
 * and confirm. The buttons bring no bar of their own; a panel `Modal` puts one around them when
 * its footer is a bare `DialogActions`.
 */
import type { ReactNode } from 'react'
import { Button } from '../buttons'
import { cx } from '../classes'

interface DialogFooterProps {
  justify?: 'end' | 'between'
  className?: string
  children?: ReactNode
}

export const DialogFooter = ({ justify = 'end', className, children }: DialogFooterProps) => (
  <div
    className={cx(
      'flex min-h-16 shrink-0 items-center gap-2 border-t border-line px-5 py-3',
      justify === 'between' ? 'justify-between' : 'justify-end',
      className,
    )}
  >
    {children}
  </div>
)

interface DialogActionsProps {
  onCancel?: () => void
  onConfirm?: () => void
  cancelLabel?: ReactNode
  confirmLabel?: ReactNode
  confirmDisabled?: boolean
  /**
   * Disables both buttons and shows the spinner in the confirming one.
   */
  busy?: boolean
  justify?: 'end' | 'between'
  className?: string
  children?: ReactNode
}

/**
 * A button without its handler isn't drawn. Confirm comes last and cancel is a ghost, so the
 * card's Enter finds the confirming one.
 */
export function DialogActions({
  onCancel,
  onConfirm,
  cancelLabel = 'Abbrechen',
  confirmLabel = 'OK',
  confirmDisabled = false,
  busy = false,
  justify = 'end',
  className,
  children,
}: DialogActionsProps) {
  const buttons = (
    <>
      {onCancel && (
        <Button variant="ghost" size="md" disabled={busy} onClick={onCancel}>
          {cancelLabel}
        </Button>
      )}
      {onConfirm && (
        <Button size="md" disabled={confirmDisabled} loading={busy} onClick={onConfirm}>
          {confirmLabel}
        </Button>
      )}
    </>
  )
  // Here `children` stand right before the buttons; with 'between' they go to the far left.
  if (justify === 'end')
    return (
      <div className={cx('flex items-center justify-end gap-2', className)}>
        {children}
        {buttons}
      </div>
    )
  return (
    <div className={cx('flex w-full items-center justify-between gap-2', className)}>
      <div className="flex items-center gap-2">{children}</div>
      <div className="flex items-center gap-2">{buttons}</div>
    </div>
  )
}
