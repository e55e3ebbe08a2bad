/*
 * Supplies the building blocks that the account screens share: the dialog frame, the error line,
 * the hint, the labelled input and the text link. They keep no state; the screens pass in values,
 * errors and handlers. Field ties its label, input and error text together by id, so an id must
 * not occur twice on a page.
 */
import type { ComponentProps, InputHTMLAttributes, ReactNode } from 'react'
import { FIELD_LABEL_CLASS, inputClass, Modal, PlainButton } from '@/ui/shell/kit'

/** A dialog in an empty window: nothing lies behind it. */
export const AccountScreen = (props: ComponentProps<typeof Modal>) => (
  <Modal position="absolute" scrim="transparent" {...props} />
)

/**
 * Renders nothing for an empty text, so screens can pass their error without a test. The alert
 * role lets screen readers announce it as it appears.
 */
export const ErrorLine = ({ children }: { children: ReactNode }) =>
  children ? (
    <div
      role="alert"
      className="flex min-h-8 items-center rounded-lg bg-error-container/30 px-3 py-1 text-[13px] text-error"
    >
      {children}
    </div>
  ) : null

export const Hint = ({ children }: { children: ReactNode }) => (
  <p className="rounded-lg bg-accent/10 px-3 py-2 text-xs text-accent">{children}</p>
)

/** What every form asks for. */
export const EMAIL_FIELD = {
  label: 'Email',
  type: 'email',
  autoComplete: 'username',
  placeholder: 'you@example.com',
}

export interface FieldProps extends InputHTMLAttributes<HTMLInputElement> {
  id: string
  label: string
  error?: string
  hint?: string
}

/**
 * The caller's attributes are spread after required and name, which they may replace, but before
 * id, the aria attributes and the class, which they can't. aria-invalid follows the error text
 * unless it is given by itself, as for the reset address: that input is marked although no text
 * stands below it.
 */
export const Field = ({
  id,
  label,
  error,
  hint,
  'aria-invalid': isInvalid = Boolean(error),
  ...input
}: FieldProps) => (
  <div>
    <label htmlFor={id} className={FIELD_LABEL_CLASS}>
      {label}
    </label>
    <input
      required
      // Password managers look for these names.
      name={input.type === 'email' || input.type === 'password' ? input.type : id}
      {...input}
      id={id}
      aria-invalid={isInvalid}
      aria-describedby={error ? `${id}-error` : undefined}
      className={inputClass({ errored: Boolean(isInvalid) })}
    />
    {hint && <p className="mt-1 text-xs text-muted">{hint}</p>}
    {error && (
      <p id={`${id}-error`} className="mt-1 text-xs text-error">
        {error}
      </p>
    )}
  </div>
)

export const LinkButton = (props: { onClick: () => void; disabled?: boolean; children: ReactNode }) => (
  <PlainButton
    {...props}
    className="rounded text-[13px] font-medium text-accent not-disabled:hover:underline disabled:opacity-50"
  />
)
