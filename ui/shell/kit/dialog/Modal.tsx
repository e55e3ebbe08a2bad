import {
  type ComponentProps,
  isValidElement,
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { cx } from '../classes'
import { PanelHeader } from '../headers'
import { useDialogFocus } from './focus'
import { DialogActions, DialogFooter } from './footer'
import { modalOrder, useLayer } from './layers'
import { useToldWidth } from './width'

const MODAL_SIZES = {
  sm: '300px',
  md: '380px',
  'md-wide': '420px',
  lg: '520px',
  xl: '720px',
  full: 'calc(100vw - 64px)',
} as const

/** With `onConfirm` in place of a footer it has a button that does it, beside one that closes. */
interface ModalProps extends Omit<ComponentProps<typeof DialogActions>, 'onCancel' | 'justify'> {
  onClose?: () => void
  title?: string
  subtitle?: ReactNode
  /** A glyph name of the icon font. */
  icon?: string
  iconClassName?: string
  variant?: 'panel' | 'plain' | 'bare'
  size?: keyof typeof MODAL_SIZES
  /** The card's largest width in place of `size`. */
  width?: number | string
  footer?: ReactNode
  dismissible?: boolean
  /** It comes in the middle of other work: the next Space or Enter is meant for that, and presses no button. */
  unasked?: boolean
  /** Whether a press beside the card closes it: if nothing is said, until something is filled in there. */
  backdropCloses?: boolean
  position?: 'fixed' | 'absolute'
  align?: 'center' | 'top'
  /** A background of the style sheet for what lies behind. */
  scrim?: string
  headerActions?: ReactNode
  bodyClassName?: string
}

const modalTitleId = (title: string): string =>
  `modal-${title
    .toLowerCase()
    .replace(/[^a-z0-9_]+/g, '-')
    .slice(0, 40)}`

// A portal's events still bubble through the component tree, to the screen that opened the dialog.
const stopHere = (event: SyntheticEvent) => event.stopPropagation()
const KEEP_INSIDE = {
  onMouseDown: stopHere,
  onMouseUp: stopHere,
  onPointerDown: stopHere,
  onDoubleClick: stopHere,
  onContextMenu: stopHere,
  onWheel: stopHere,
  onDragOver: stopHere,
  onDrop: stopHere,
}

export function Modal(props: ModalProps) {
  const {
    onClose,
    variant = 'panel',
    dismissible = true,
    backdropCloses,
    busy = false,
    unasked = false,
    position = 'fixed',
    align = 'center',
    scrim = 'var(--color-scrim)',
  } = props
  const closable = dismissible && !busy
  const overlay = useRef<HTMLDivElement>(null)
  const pressedOutside = useRef(false)
  const isFilledIn = useRef(false)
  const level = useLayer('modal', true, overlay, closable ? () => onClose?.() : null)
  const [takesNoKey] = useState(busy || unasked)
  useDialogFocus(overlay, takesNoKey)

  const backdrop = (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press beside the card closes it, as Escape does
    <div
      ref={overlay}
      role="presentation"
      tabIndex={-1}
      className={cx(
        'inset-0 flex justify-center px-4 outline-none animate-fade-in',
        position === 'fixed' ? 'fixed' : 'absolute',
        align === 'top' ? 'items-start pt-20' : 'items-center',
      )}
      style={{ zIndex: modalOrder(level), background: scrim }}
      {...KEEP_INSIDE}
      onInput={({ target }) => {
        if (!(target as Element).matches('[type=search]')) isFilledIn.current = true
      }}
      onClickCapture={({ target }) => {
        if ((target as Element).closest('[role$=radio], [role=switch]')) isFilledIn.current = true
      }}
      onSubmit={() => void (isFilledIn.current = false)}
      onPointerDown={(event) => {
        event.stopPropagation()
        // A selection dragged out of a field ends over the backdrop and is no wish to close.
        pressedOutside.current = event.target === event.currentTarget
      }}
      onClick={(event) => {
        event.stopPropagation()
        const isBeside = event.target === event.currentTarget && pressedOutside.current
        // The second of a double click belongs to the button that opened it.
        if (isBeside && event.detail < 2 && closable && (backdropCloses ?? !isFilledIn.current)) onClose?.()
      }}
    >
      {variant === 'bare' ? (
        <div className={cx('animate-pop-in', props.className)}>{props.children}</div>
      ) : (
        <Card {...props} variant={variant} closable={closable} />
      )}
    </div>
  )
  return position === 'fixed' ? createPortal(backdrop, document.body) : backdrop
}

/** One in which Enter stands for the dialog's main button; forms have their own, and a search is no answer. */
const isPlainField = (target: EventTarget): target is HTMLInputElement =>
  target instanceof HTMLInputElement &&
  !target.form &&
  !target.matches('[type=color], [type=checkbox], [type=search]')

const mainButton = (footer: HTMLElement | null) =>
  [...(footer?.querySelectorAll<HTMLButtonElement>('button:not([data-variant=ghost])') ?? [])].at(-1)

function Card(props: ModalProps & { variant: 'panel' | 'plain'; closable: boolean }) {
  const { title, subtitle, variant, size = 'md', width, className, bodyClassName, children } = props
  const { onClose, onConfirm, cancelLabel = 'Abbrechen', confirmLabel, confirmDisabled, busy } = props
  const footer = onConfirm ? (
    <DialogActions onCancel={onClose} {...{ cancelLabel, confirmLabel, confirmDisabled, busy, onConfirm }} />
  ) : (
    props.footer
  )
  const titleId = title ? modalTitleId(title) : undefined
  const isPanel = variant === 'panel'
  const card = useRef<HTMLDivElement>(null)
  const foot = useRef<HTMLDivElement>(null)
  useToldWidth(card)
  const onKeyDown = (event: KeyboardEvent) => {
    const { target, currentTarget } = event
    // Dialogs of this one are its children for React.
    if (event.key !== 'Enter' || !isPlainField(target) || !currentTarget.contains(target)) return
    if (event.defaultPrevented || event.nativeEvent.isComposing) return
    // Otherwise the button that gets the focus back is pressed by the same key.
    event.preventDefault()
    if (event.repeat) return
    // A field that ends its own editing with Enter has lost the focus by then.
    setTimeout(() => document.activeElement === target && mainButton(foot.current)?.click())
  }
  const areBareActions = isPanel && isValidElement(footer) && footer.type === DialogActions
  return (
    <div
      ref={card}
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      onKeyDown={onKeyDown}
      className={cx(
        'w-full animate-pop-in rounded-2xl border border-line bg-surface-1 shadow-dialog',
        isPanel
          ? 'flex max-h-[calc(100vh-64px)] flex-col overflow-hidden'
          : 'max-h-[80vh] overflow-y-auto p-5',
        className,
      )}
      style={{ maxWidth: width ?? MODAL_SIZES[size] ?? MODAL_SIZES.md }}
    >
      {title && isPanel && (
        <div data-dialog-header="" className="contents">
          <PanelHeader
            large
            title={title}
            subtitle={subtitle}
            icon={props.icon}
            iconClassName={props.iconClassName}
            titleId={titleId}
            actions={props.headerActions}
            onClose={props.closable ? props.onClose : undefined}
          />
        </div>
      )}
      {title && !isPanel && (
        <h2 id={titleId} className="text-[18px] leading-6 font-bold">
          {title}
        </h2>
      )}
      {title && !isPanel && subtitle && <p className="mt-1 text-[13px] text-muted">{subtitle}</p>}
      <div
        className={
          isPanel
            ? cx(
                'min-h-0 flex-1 overflow-y-auto px-5',
                bodyClassName ?? '-mt-1 flex flex-col gap-4 pt-1 pb-5',
              )
            : bodyClassName
        }
      >
        {children}
      </div>
      <div ref={foot} className="contents">
        {areBareActions ? <DialogFooter>{footer}</DialogFooter> : footer}
      </div>
    </div>
  )
}
