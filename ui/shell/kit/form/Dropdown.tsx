/*
 * A button that opens a menu in which one of several options is chosen. The chosen value belongs
 * to the caller; only whether the menu is open is kept here, and the position hook, the menu keys
 * and the rows share one close function. The value is looked up among the options on each render,
 * and the option found supplies the button's text, icon and tooltip as well as the checked row. A
 * choice hands back the whole option, not just its value.
 */
import { type ButtonHTMLAttributes, Fragment, isValidElement, type ReactNode, useState } from 'react'
import { MenuRow, PlainButton } from '../buttons'
import { cx } from '../classes'
import { Icon } from '../icons/Icon'
import { MenuHeading } from '../popover/Menu'
import { useMenuKeys } from '../popover/menuKeys'
import { PopoverSurface } from '../popover/Popover'
import { usePopoverPosition } from '../popover/usePopoverPosition'

/** An icon id of the application, or a ready element. */
export type IconLike = string | ReactNode

/**
 * A string that is not empty names an icon and an element is drawn as it is; anything else, such
 * as an empty string, a number or false, draws nothing.
 */
export const drawIcon = (icon: IconLike, size: number): ReactNode =>
  typeof icon === 'string' && icon ? <Icon name={icon} size={size} /> : isValidElement(icon) ? icon : null

export interface DropdownOption<Value = string> {
  value: Value
  label: ReactNode
  /** Stands on the closed button in place of the label. */
  selectedLabel?: ReactNode
  icon?: IconLike
  title?: string
  hint?: ReactNode
  /**
   * A heading appears where this differs from the option before, so options of one group must
   * stand next to each other: a, b, a would print the heading of a twice.
   */
  group?: string
  groupLabel?: string
  disabled?: boolean
}

type NativeButton = Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'value' | 'onChange'>

export interface DropdownProps<Value> extends NativeButton {
  value: Value | null | undefined
  onChange: (option: DropdownOption<Value>) => void
  options: readonly DropdownOption<Value>[]
  icon?: IconLike
  placeholder?: string
  /** A width class of the menu. */
  width?: string
  errored?: boolean
}

/**
 * Finds the first part that is a string, since titles and data attributes cannot take elements. An
 * empty string counts as found and ends the search.
 */
const asText = (...parts: unknown[]) => parts.find((part): part is string => typeof part === 'string')

export function Dropdown<Value = string>({
  value,
  onChange,
  options,
  icon,
  placeholder = 'Keine',
  width = 'w-40',
  disabled = false,
  errored = false,
  className,
  title,
  ...rest
}: DropdownProps<Value>) {
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  // The guess is 36 per option plus 8, at most 320: three options give 116, nine would give 332
  // and are cut to 320. Headings are not counted.
  const popover = usePopoverPosition(open, close, {
    estimatedHeight: Math.min(36 * options.length + 8, 320),
  })
  useMenuKeys(popover.popoverRef, open, close)
  // Compared with ===, so 3 does not find "3", and an object has to be the very same one. Of
  // duplicates the first wins and is the only row shown as checked.
  const selected = options.find((option) => option.value === value)
  const tooltip =
    title ??
    asText(selected?.title, selected?.selectedLabel, selected?.label, selected ? undefined : placeholder)
  return (
    <>
      <PlainButton
        {...rest}
        ref={popover.triggerRef}
        disabled={disabled}
        title={tooltip}
        aria-haspopup="menu"
        aria-expanded={open}
        className={cx(
          'inline-flex h-8 min-w-0 items-center gap-2 rounded-lg border bg-text/5 px-2.5 text-left text-[13px]',
          'transition-colors not-disabled:hover:bg-text/8 disabled:cursor-not-allowed disabled:opacity-50',
          errored ? 'border-error/60' : open ? 'border-accent' : 'border-transparent',
          className,
        )}
        onMouseDown={(event) => {
          // The menu reacts to the press of the main button, not its release. Preventing the
          // default keeps the press from moving the focus.
          if (event.button !== 0) return
          event.preventDefault()
          setOpen(!open)
        }}
        onClick={(event) => {
          event.stopPropagation()
          // A click from the keyboard has detail 0. A mouse click has at least 1 and was already
          // handled on the press; toggling here as well would shut the menu at once.
          if (event.detail === 0) setOpen(!open)
        }}
      >
        {drawIcon(selected?.icon ?? icon, 15)}
        <span className={cx('min-w-0 flex-1 truncate', !selected && 'text-muted')}>
          {selected ? (selected.selectedLabel ?? selected.label) : placeholder}
        </span>
        <Icon name="expand_more" size={16} className="text-muted" />
      </PlainButton>
      <PopoverSurface
        popover={popover}
        className={cx('max-w-[calc(100vw-16px)] overflow-y-auto p-1', width)}
        style={{ minWidth: popover.triggerRef.current?.offsetWidth }}
      >
        <div role="menu" aria-label={rest['aria-label'] ?? tooltip}>
          {options.map((option, index) => (
            <Fragment key={index}>
              {option.group && option.group !== options[index - 1]?.group && (
                <MenuHeading>{option.groupLabel ?? option.group}</MenuHeading>
              )}
              <MenuRow
                role="menuitemradio"
                aria-checked={option === selected}
                active={option === selected}
                disabled={option.disabled}
                title={option.title}
                data-label={asText(option.label)}
                className="h-auto! min-h-8 gap-2! px-2.5! py-1"
                onClick={() => {
                  close()
                  onChange(option)
                }}
              >
                {drawIcon(option.icon, 14)}
                <span className="min-w-0 flex-1 truncate">{option.label}</span>
                {option.hint != null && (
                  <span className="shrink-0 text-[11px] text-muted">{option.hint}</span>
                )}
              </MenuRow>
            </Fragment>
          ))}
        </div>
      </PopoverSurface>
    </>
  )
}
