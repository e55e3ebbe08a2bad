/*
 * Frames a dialog, keeps the document title in step with it and turns Escape into `onCancel`. At
 * the top level it fills the window; inside a frame it is a centred card on a scrim with its own
 * heading.
 */
import { type ReactNode, useEffect } from 'react'
import { cx, listen } from '@/ui/shell/kit'

interface Props {
  title: string
  /**
   * Applies to the card alone; in a window of its own the dialog takes the full size.
   */
  className?: string
  onCancel(): void
  children: ReactNode
}

const isOwnWindow = self === top

/** The frame of every dialog: a card above the page, or the whole of a window of its own. */
export function DialogCard({ title, className, onCancel, children }: Props) {
  useEffect(() => {
    document.title = title
    const onKey = (event: KeyboardEvent) => {
      // A control that has used Escape for itself can call `preventDefault`, and the dialog then
      // stays open.
      if (event.key === 'Escape' && !event.defaultPrevented) onCancel()
    }
    return listen(window, { keydown: onKey })
  }, [title, onCancel])

  return (
    <div className={cx('flex h-full', !isOwnWindow && 'items-center justify-center bg-scrim p-6')}>
      <section
        role="dialog"
        aria-modal
        aria-label={title}
        className={cx(
          'flex max-h-full flex-col bg-surface-2',
          isOwnWindow ? 'h-full w-full' : cx('rounded-lg border border-line shadow-dialog', className),
        )}
      >
        {!isOwnWindow && (
          <h1 className="border-line border-b px-5 py-3 font-semibold text-[13px] text-text">{title}</h1>
        )}
        {children}
      </section>
    </div>
  )
}
