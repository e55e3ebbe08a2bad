import type { ReactNode } from 'react'
import { cx, Icon } from '@/ui/shell/kit'

/** What became of a card. */
export const Outcome = ({ icon, children }: { icon: string; children: ReactNode }) => (
  <p className="flex items-start gap-2 text-muted text-xs">
    <Icon name={icon} size={16} className="shrink-0" />
    <span className="wrap-anywhere">{children}</span>
  </p>
)

interface CardFrameProps {
  icon?: string
  title?: ReactNode
  /** At the right end of the title's row. */
  aside?: ReactNode
  failed?: boolean
  label?: string
  children?: ReactNode
}

export const CardFrame = ({ icon, title, aside, failed = false, label, children }: CardFrameProps) => (
  <section
    aria-label={label ?? (typeof title === 'string' ? title : undefined)}
    className={cx(
      'flex flex-col gap-3 rounded-xl border bg-surface-2 p-3 text-[13px]',
      failed ? 'border-error/40' : 'border-line',
    )}
  >
    {title && (
      <header className={cx('flex items-center gap-2', failed && 'text-error')}>
        {icon && <Icon name={icon} className={failed ? '' : 'text-accent'} />}
        <h3 className="min-w-0 flex-1 font-semibold wrap-anywhere">{title}</h3>
        {aside}
      </header>
    )}
    {children}
  </section>
)
