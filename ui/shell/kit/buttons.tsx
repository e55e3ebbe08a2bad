/*
 * Draws the kit's buttons as layers over one native button: the wrappers choose defaults and class
 * strings and hand the remaining props down by spreading them to `PlainButton`. Where a spread
 * stands decides who wins: a prop written before it can be replaced by the caller, one written
 * after it can't. None of the components keeps state; whether something is pressed, open or
 * starred comes in from the caller.
 */
import type { ButtonHTMLAttributes, ReactNode, Ref } from 'react'
import {
  BUTTON_SIZES,
  BUTTON_VARIANTS,
  type ButtonSize,
  type ButtonVariant,
  cx,
  ICON_BUTTON_SIZES,
  type IconButtonSize,
} from './classes'
import { alone } from './events'
import { Icon } from './icons/Icon'

/**
 * `ref` is an ordinary prop here, so it travels with the rest props down to the native element.
 */
type NativeButton = ButtonHTMLAttributes<HTMLButtonElement> & { ref?: Ref<HTMLButtonElement> }

/** Looks as its classes say, and sends no form. Its `label` is its tooltip and its accessible name. */
export const PlainButton = ({ label, ...props }: NativeButton & { label?: string }) => (
  <button type="button" title={label} aria-label={label} {...props} />
)

interface ButtonProps extends NativeButton {
  variant?: ButtonVariant
  size?: ButtonSize
  /**
   * Also disables the button, so a second click can't start the same work while it runs.
   */
  loading?: boolean
}

/**
 * What stands after the spread is fixed: `disabled` can't undo `loading`, and `className` adds to
 * the built-in classes. A size or variant unknown at run time falls back to `sm` or `primary`.
 * `data-variant` is read by the dialog card, which skips ghost buttons when it looks for the one
 * that Enter presses.
 */
export const Button = ({
  variant = 'primary',
  size = 'sm',
  loading = false,
  disabled = false,
  className,
  children,
  ...rest
}: ButtonProps) => (
  <PlainButton
    {...rest}
    disabled={disabled || loading}
    aria-busy={loading || undefined}
    data-variant={variant}
    className={cx(
      'inline-flex shrink-0 items-center justify-center gap-1.5 rounded-full text-[13px] font-semibold whitespace-nowrap',
      'transition-[background-color,color,opacity] disabled:cursor-not-allowed disabled:opacity-50',
      BUTTON_SIZES[size] ?? BUTTON_SIZES.sm,
      BUTTON_VARIANTS[variant] ?? BUTTON_VARIANTS.primary,
      className,
    )}
  >
    {loading && <Icon name="progress_activity" size={14} className="animate-spin" />}
    {children}
  </PlainButton>
)

/** For rows, cards and panels. */
export const SmallButton = (props: ButtonProps) => <Button size="xs" variant="secondary" {...props} />

export interface IconButtonProps extends NativeButton {
  /**
   * Wins over `children`, which are drawn only when this is missing or empty.
   */
  icon?: string
  size?: IconButtonSize
  /** Whether a switch is on. */
  pressed?: boolean
  /**
   * Follows `pressed` if left out. Given alone, it highlights the button without announcing a
   * switch.
   */
  active?: boolean
  /**
   * Shows only together with `active`; an idle button looks the same with or without it.
   */
  danger?: boolean
  iconSize?: number
  filled?: boolean
}

/**
 * The first match wins: active, danger and disabled together give just the faded 'text-muted
 * opacity-30'.
 */
function iconButtonTone(active: boolean, danger: boolean, disabled: boolean): string {
  if (disabled) return 'text-muted opacity-30'
  if (active) return danger ? 'bg-error-container/40 text-error' : 'bg-accent/15 text-accent'
  return 'text-muted hover:bg-text/8 hover:text-text'
}

/** Its `title` is the tooltip and, without an `aria-label`, the accessible name. */
export const IconButton = ({
  icon,
  size = 'sm',
  pressed,
  active = pressed === true,
  danger = false,
  disabled = false,
  iconSize = 18,
  filled = false,
  className,
  children,
  title,
  ...rest
}: IconButtonProps) => (
  <PlainButton
    title={title ?? rest['aria-label']}
    aria-label={title}
    aria-pressed={pressed}
    {...rest}
    disabled={disabled}
    className={cx(
      'inline-flex shrink-0 items-center justify-center rounded-full transition-colors disabled:cursor-not-allowed',
      ICON_BUTTON_SIZES[size] ?? ICON_BUTTON_SIZES.sm,
      iconButtonTone(active, danger, disabled),
      className,
    )}
  >
    {icon ? <Icon name={icon} size={iconSize} filled={filled} /> : children}
  </PlainButton>
)

/** For rows and cards. */
export const SmallIconButton = (props: IconButtonProps) => <IconButton size="xs" iconSize={14} {...props} />

/** Opens and closes what belongs to a card or row. */
export const FoldButton = ({ isOpen, ...more }: { isOpen: boolean } & Partial<IconButtonProps>) => (
  <IconButton
    icon={isOpen ? 'expand_more' : 'chevron_right'}
    size="xs"
    iconSize={16}
    title={isOpen ? 'Einklappen' : 'Ausklappen'}
    aria-expanded={isOpen}
    className="size-6!"
    {...more}
  />
)

interface StarButtonProps {
  isOn: boolean
  onToggle: () => void
  /** On a picture or in a row: seen while the pointer is over it, or when it is set. */
  on?: 'picture' | 'row'
  /**
   * Replaces the wording for both states, so it doesn't change with `isOn` by itself.
   */
  title?: string
  /** For tiles that a usual star would cover. */
  small?: boolean
}

/**
 * With `on`, an unset star is only transparent, not removed: Tab still reaches it and focus shows
 * it. The pointer shows it through an ancestor marked `group/tile`. The `!` classes must beat
 * those of `IconButton`: on a picture `size-6!`, or `size-4!` when small, replaces the `size-7`
 * that `xs` brings.
 */
export const StarButton = ({ isOn, onToggle, on, small, title }: StarButtonProps) => (
  <IconButton
    icon="star"
    size="xs"
    iconSize={small ? 11 : 14}
    filled={isOn}
    title={title ?? (isOn ? 'Aus Favoriten entfernen' : 'Zu Favoriten hinzufügen')}
    aria-pressed={isOn}
    onClick={alone(() => onToggle())}
    className={cx(
      isOn && 'text-warning!',
      on === 'picture' && 'absolute! bg-scrim!',
      on === 'picture' && (small ? 'top-0 right-0 size-4!' : 'top-1 right-1 size-6!'),
      on && !isOn && 'opacity-0 focus-visible:opacity-100 group-hover/tile:opacity-100',
    )}
  />
)

interface MenuRowProps extends NativeButton {
  icon?: string
  active?: boolean
  /**
   * Wins over `active`: a row with both shows no active highlight.
   */
  danger?: boolean
  children?: ReactNode
}

/**
 * Only a plain string child is cut off with an ellipsis. Text mixed with values in JSX arrives as
 * an array and is laid out as separate flex items, so pass one string where the row may get too
 * narrow.
 */
export function MenuRow(props: MenuRowProps) {
  const { icon, active = false, danger = false, className, children, ...rest } = props
  const tone = danger
    ? 'text-error not-disabled:hover:bg-error-container/50'
    : active
      ? 'bg-accent/15 text-accent'
      : 'text-text not-disabled:hover:bg-text/8'
  return (
    <PlainButton
      {...rest}
      className={cx(
        'flex h-9 w-full shrink-0 items-center gap-3 rounded-md px-3 text-left text-[13px] transition-colors',
        'disabled:cursor-not-allowed disabled:opacity-40',
        tone,
        className,
      )}
    >
      {icon && <Icon name={icon} />}
      {typeof children === 'string' ? <span className="min-w-0 truncate">{children}</span> : children}
    </PlainButton>
  )
}
