/*
 * Keeps the list of short messages on the home page and draws it as a stack near the lower edge.
 * useHomeToasts owns the list and gives back functions that add to it and remove from it;
 * ToastStack gets the list and dismiss as props and holds no state. An entry leaves by its timer,
 * its close button or its action, all through dismiss.
 */
import { type RefObject, useMemo, useState } from 'react'
import { generateId } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { CopyButton, Icon, IconButton, SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

type HomeToastType = 'success' | 'error' | 'warning' | 'undo' | 'info'

interface HomeToast {
  id: string
  message: string
  type: HomeToastType
  action?: { label: string; run: () => void }
}

const LOOKS: Record<HomeToastType, { icon: string; tone: string }> = {
  success: { icon: 'check_circle', tone: 'text-success' },
  error: { icon: 'error', tone: 'text-error' },
  warning: { icon: 'warning', tone: 'text-warning' },
  undo: { icon: 'undo', tone: 'text-accent' },
  info: { icon: 'info', tone: 'text-accent' },
}

/** The home page's own messages, with a way back from deletions. Who has gone to the editor is told there. */
export function useHomeToasts(isVisible: RefObject<boolean>) {
  const [toasts, setToasts] = useState<HomeToast[]>([])
  // The functions change the list through updaters and never read it, so they stay the same
  // between renders as long as the ref does.
  const actions = useMemo(() => {
    const dismiss = (id: string) => setToasts((list) => list.filter((toast) => toast.id !== id))
    // With a duration of 0 or less the toast stays until it is dismissed. The timer isn't stopped
    // when a toast goes earlier; its dismiss then finds no such id.
    const add = (toast: Omit<HomeToast, 'id'>, duration: number) => {
      const id = generateId('toast')
      setToasts((list) => [...list, { id, ...toast }])
      if (duration > 0) setTimeout(dismiss, duration, id)
      return id
    }
    return {
      dismiss,
      show(message: string, type: Exclude<HomeToastType, 'undo'> = 'info', duration = 5000) {
        // Read at the moment of the call, so a message after a long task goes where the user is by
        // then.
        if (isVisible.current) return add({ message, type }, duration)
        globalToast[type](message, duration)
        return ''
      },
      // Unlike show, this adds to the page's list even while the page is hidden. When the time
      // runs out, the entry goes without onUndo being called.
      showUndo: (message: string, onUndo: () => void, duration = 10_000) =>
        add({ message, type: 'undo', action: { label: 'Rückgängig', run: onUndo } }, duration),
    }
  }, [isVisible])
  return { toasts, ...actions }
}

export type HomeToasts = ReturnType<typeof useHomeToasts>

export const ToastStack = ({ toasts, dismiss }: Pick<HomeToasts, 'toasts' | 'dismiss'>) => (
  <div
    aria-live="polite"
    data-home-toasts=""
    className="pointer-events-none fixed inset-x-0 bottom-[max(24px,var(--chat-field,0px))] z-[9000] flex flex-col items-center gap-2 px-6"
  >
    {toasts.map(({ id, message, type, action }) => {
      const look = LOOKS[type] ?? LOOKS.info
      // Errors and warnings are shown as inWords puts them, while the copy button takes the
      // message as it came.
      const isTrouble = type === 'error' || type === 'warning'
      return (
        <div
          key={id}
          role={type === 'error' ? 'alert' : 'status'}
          className="pointer-events-auto flex max-w-xl animate-pop-in items-center gap-2.5 rounded-xl border border-line bg-surface-2 py-1.5 pr-1.5 pl-3.5 shadow-float"
        >
          <Icon name={look.icon} className={look.tone} />
          <span className="min-w-0 py-1 text-[13px] wrap-anywhere select-text">
            {isTrouble ? inWords(message) : message}
          </span>
          {isTrouble && <CopyButton title="Fehlermeldung kopieren" text={message} />}
          {action && (
            <SmallButton
              variant="ghost"
              className="text-accent!"
              onClick={() => {
                // The toast goes first, so it is gone even if the action throws.
                dismiss(id)
                action.run()
              }}
            >
              {action.label}
            </SmallButton>
          )}
          <IconButton icon="close" size="xs" iconSize={16} title="Schließen" onClick={() => dismiss(id)} />
        </div>
      )
    })}
  </div>
)
