/*
 * Draws what a person sees while something runs, fails or has nothing to show. No component
 * written here holds React state: the error, the share of work done and whether it is being
 * stopped come in as props, and dismissing or stopping only calls back to the owner, who then has
 * to pass new props. The row for long work draws its bar with ProgressBar, which shows either a
 * percentage or, where no share is known, a moving strip.
 */
import type { CSSProperties, ReactNode } from 'react'
import { inWords } from '@/common/reasons'
import { IconButton, SmallButton } from './buttons'
import { CopyButton } from './CopyButton'
import { cx } from './classes'
import { Icon } from './icons/Icon'

interface ErrorBannerProps {
  error?: string | null
  /**
   * Without it the banner has no close button. Calling it hides nothing by itself; the banner
   * stays until the owner clears the error.
   */
  onDismiss?: () => void
  className?: string
}

/** Whoever pressed a button of a long dialog has to see it; beside other work it moves nothing. */
const reveal = (banner: HTMLElement | null) =>
  void (banner?.closest('[role=dialog]') && banner.scrollIntoView({ block: 'nearest' }))

/** Says why something failed; what is copied for a report is the failure as it came. */
export function ErrorBanner({ error, onDismiss, className }: ErrorBannerProps) {
  // An empty string counts as no error too. After such a gap the next error mounts a new element,
  // so that reveal runs again; an error that replaces another does not scroll, as React calls an
  // unchanged ref function only on mount and unmount.
  if (!error) return null
  return (
    <div
      ref={reveal}
      role="alert"
      className={cx(
        'flex flex-wrap items-start justify-end gap-x-2 rounded-lg bg-error-container/40 py-1.5 pr-1.5 pl-3 text-[13px] text-error',
        className,
      )}
    >
      <span className="min-w-0 flex-[1_1_200px] py-0.5 select-text wrap-anywhere">{inWords(error)}</span>
      <CopyButton text={error} className="h-6! text-error!" />
      {onDismiss && (
        <IconButton
          icon="close"
          iconSize={14}
          title="Ausblenden"
          className="size-6! text-error!"
          onClick={onDismiss}
        />
      )}
    </div>
  )
}

interface SpinnerProps {
  size?: number
  tone?: 'accent' | 'current'
  inline?: boolean
  className?: string
}

/**
 * Thickens the ring in steps with its size: 10 gives 1, the default 24 gives 2, 40 gives 3 and 48
 * gives 4.
 */
function spinnerBorder(size: number): number {
  if (size <= 10) return 1
  if (size >= 48) return 4
  return size >= 40 ? 3 : 2
}

export function Spinner({ size = 24, tone = 'accent', inline = false, className }: SpinnerProps) {
  const ring: CSSProperties = { width: size, height: size, borderWidth: spinnerBorder(size) }
  const ringClass = cx(
    'inline-block shrink-0 animate-spin rounded-full',
    tone === 'accent' ? 'border-accent/30 border-t-accent' : 'border-current border-t-transparent',
  )
  // Inline, className lands on the ring itself; otherwise it goes to the centring box below, and
  // the ring keeps its own classes.
  if (inline)
    return <span role="status" aria-label="Lädt" className={cx(ringClass, className)} style={ring} />
  return (
    <div role="status" aria-label="Lädt" className={cx('flex h-32 items-center justify-center', className)}>
      <span className={ringClass} style={ring} />
    </div>
  )
}

interface EmptyStateProps {
  icon?: string
  message?: ReactNode
  className?: string
  children?: ReactNode
}

export const EmptyState = ({ icon, message, className, children }: EmptyStateProps) => (
  <div className={cx('flex flex-col items-center px-6 py-8 text-center text-muted', className)}>
    {icon && <Icon name={icon} size={32} className="mb-2 opacity-50" />}
    {message && <p className="text-[13px]">{message}</p>}
    {children}
  </div>
)

export function Divider({ className }: { className?: string }) {
  return <div className={cx('mx-1 mb-2 h-px bg-text/10', className)} />
}

interface ProgressBarProps {
  /** 0 to 1; without it the bar shows that work goes on. */
  value?: number | null
  label?: string
  className?: string
}

export function ProgressBar({ value, label, className }: ProgressBarProps) {
  // Null and undefined mean unknown, while 0 is a real share and draws an empty bar. Others are
  // clamped before rounding: 0.456 becomes 46, 1.7 becomes 100 and -0.2 becomes 0.
  const percent = value == null ? null : Math.round(Math.min(1, Math.max(0, value)) * 100)
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent ?? undefined}
      className={cx('h-1 overflow-hidden rounded-full bg-text/12', className)}
    >
      <div
        className={cx(
          'h-full rounded-full bg-accent',
          percent === null ? 'w-2/5 animate-working' : 'transition-[width] duration-150 ease-linear',
        )}
        style={percent === null ? undefined : { width: `${percent}%` }}
      />
    </div>
  )
}

interface WorkProgressProps {
  text: string
  /** 0 to 1, while it is known. */
  share?: number | null
  /**
   * Disables the stop button, so that a stop already asked for is not asked for again.
   */
  isStopping?: boolean
  /** Missing where somebody else ends it. */
  onStop?: () => void
}

/** How far long work is, with the way to end it. */
export const WorkProgress = ({ text, share, isStopping, onStop }: WorkProgressProps) => (
  <div className="flex items-center gap-2 text-muted text-xs">
    <span role="status" className="min-w-0 flex-1">
      {text}
      <ProgressBar value={share} label={text} className="mt-1" />
    </span>
    {onStop && (
      <SmallButton disabled={isStopping} onClick={onStop}>
        Abbrechen
      </SmallButton>
    )}
  </div>
)
