import { cx, Icon, PopoverSurface, SmallButton, usePopover } from '@/ui/shell/kit'

export const StateNote = ({ icon, title }: { icon: string; title: string }) => (
  <span role="status" title={title} aria-label={title} className="flex px-1 text-muted">
    <Icon name={icon} size={14} />
  </span>
)

interface TroubleNoteProps {
  icon: string
  label: string
  /** Why, and what that means for the work. */
  text: string
  isError?: boolean
  /** A new try is under way. */
  busy: boolean
  onRetry: () => void
}

/** Says that the work isn't where people believe it to be; a click tells why and offers another try. */
export function TroubleNote({ icon, label, text, isError = false, busy, onRetry }: TroubleNoteProps) {
  const { popover, trigger } = usePopover({ estimatedHeight: 120 })
  return (
    <span role="status" className="shrink-0">
      <SmallButton
        {...trigger}
        variant="ghost"
        title={text}
        className={cx('whitespace-nowrap', isError ? 'text-error!' : 'text-warning!')}
      >
        <Icon name={icon} size={14} />
        {label}
      </SmallButton>
      <PopoverSurface
        popover={popover}
        width={300}
        role="dialog"
        label={label}
        className="flex flex-col items-start gap-3 p-3 text-[13px]"
      >
        <p className="wrap-anywhere select-text">{text}</p>
        <SmallButton variant="primary" autoFocus loading={busy} onClick={onRetry}>
          Nochmal versuchen
        </SmallButton>
      </PopoverSurface>
    </span>
  )
}
