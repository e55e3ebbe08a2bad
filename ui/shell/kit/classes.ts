/**
 * Holds the class strings that the kit's controls share and the helper that joins them. The size
 * and variant types are derived from the keys of the tables, so a new entry there becomes a valid
 * prop value at once.
 */
type ClassValue = string | false | null | undefined | 0

/**
 * Skips falsy entries, so conditions can stand inline: 'a', false, 'b' gives 'a b'. Conflicts
 * aren't resolved: of two classes for one property the style sheet's order decides, not the order
 * here.
 */
export const cx = (...classes: ClassValue[]): string => classes.filter(Boolean).join(' ')

export const BUTTON_SIZES = {
  xs: 'h-7 px-3',
  sm: 'h-8 px-4',
  md: 'h-9 px-4',
  lg: 'h-10 px-6',
} as const

export const ICON_BUTTON_SIZES = {
  xs: 'size-7',
  sm: 'size-8',
  md: 'size-9',
} as const

/**
 * `not-disabled:` keeps a disabled button from reacting to the pointer.
 */
export const BUTTON_VARIANTS = {
  primary: 'bg-accent text-on-accent not-disabled:hover:opacity-90',
  secondary: 'bg-text/10 text-text not-disabled:hover:bg-text/15',
  danger: 'bg-error-container text-on-error-container not-disabled:hover:opacity-90',
  ghost: 'text-muted not-disabled:hover:bg-text/5 not-disabled:hover:text-text',
} as const

export type ButtonSize = keyof typeof BUTTON_SIZES
export type IconButtonSize = keyof typeof ICON_BUTTON_SIZES
export type ButtonVariant = keyof typeof BUTTON_VARIANTS

export const FIELD_LABEL_CLASS = 'mb-1.5 block text-[13px] font-medium text-muted'
const INPUT_HEIGHTS = { xs: 'h-8 px-2.5', sm: 'h-9 px-3', md: 'h-11 px-3.5' } as const

interface InputClassOptions {
  size?: keyof typeof INPUT_HEIGHTS
  errored?: boolean
  fullWidth?: boolean
}

/** The look of a one-line text input. */
export const inputClass = ({ size = 'md', errored = false, fullWidth = true }: InputClassOptions = {}) =>
  cx(
    fullWidth && 'w-full',
    INPUT_HEIGHTS[size],
    'rounded-lg border bg-text/5 text-[13px] text-text outline-none transition-colors',
    'placeholder:text-muted hover:bg-text/8 focus:border-accent disabled:opacity-50',
    errored ? 'border-error/60' : 'border-transparent',
  )

/** Floating surfaces: menus, pickers and small panels over the page. */
export const FLOATING_CLASS = 'rounded-lg border border-line bg-surface-2 shadow-float'
