/*
 * Draws the title rows of panels and panes from optional parts, leaving out those that aren't
 * given. `PanelHeader` is the taller one and can end in a close button; `PaneTitleBar` takes a
 * narrower choice of the same props and draws them smaller, above a border.
 */
import type { ReactNode } from 'react'
import { IconButton } from './buttons'
import { cx } from './classes'
import { Icon } from './icons/Icon'

export interface PanelHeaderProps {
  title?: ReactNode
  subtitle?: ReactNode
  /** A glyph name of the icon font. */
  icon?: string
  iconClassName?: string
  /**
   * Put on the `h2`, so it exists only along with a `title`; a dialog can name itself by it.
   */
  titleId?: string
  /**
   * Without it there is no close button.
   */
  onClose?: () => void
  actions?: ReactNode
  leading?: ReactNode
  blur?: boolean
  /**
   * Changes height, side padding and title size together, and the icon from 18 to 22.
   */
  large?: boolean
  className?: string
  children?: ReactNode
}

export const PanelHeader = ({
  title,
  subtitle,
  icon,
  iconClassName = 'text-accent',
  titleId,
  onClose,
  actions,
  leading,
  blur = false,
  large = false,
  className,
  children,
}: PanelHeaderProps) => (
  <div
    className={cx(
      'flex shrink-0 items-center gap-2.5',
      large ? 'h-16 px-5' : 'h-12 px-3',
      blur && 'backdrop-blur-md',
      className,
    )}
  >
    {leading}
    {icon && <Icon name={icon} size={large ? 22 : 18} className={iconClassName} />}
    {(title || subtitle) && (
      <div className="flex min-w-0 flex-1 items-baseline gap-2">
        {title && (
          <h2
            id={titleId}
            className={cx('max-w-full shrink-0 truncate font-bold', large ? 'text-[18px]' : 'text-sm')}
          >
            {title}
          </h2>
        )}
        {subtitle && <span className="truncate text-[11px] text-muted">{subtitle}</span>}
      </div>
    )}
    {children}
    {actions}
    {onClose && <IconButton icon="close" iconSize={20} title="Schließen" onClick={onClose} />}
  </div>
)

/**
 * Left out is what the low bar has no place for, so passing it is a type error.
 */
type PaneTitleBarProps = Omit<
  PanelHeaderProps,
  'iconClassName' | 'titleId' | 'onClose' | 'leading' | 'blur' | 'large'
>

/**
 * `subtitle` is compared with null so that a count of 0 still shows. No title block grows here as
 * in `PanelHeader`, so `actions` are pushed to the right by their own margin.
 */
export const PaneTitleBar = ({ title, icon, subtitle, actions, className, children }: PaneTitleBarProps) => (
  <div className={cx('flex h-8 shrink-0 items-center gap-2 border-b border-line px-3', className)}>
    {icon && <Icon name={icon} size={14} className="text-muted" />}
    {title && <span className="truncate text-xs font-medium text-muted">{title}</span>}
    {subtitle != null && <span className="truncate text-[11px] text-muted">{subtitle}</span>}
    {children}
    {actions && <div className="ml-auto flex items-center gap-1">{actions}</div>}
  </div>
)
