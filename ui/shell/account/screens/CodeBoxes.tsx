/*
 * Draws one input for each digit of a code and moves the focus along as they fill. The digits
 * belong to the parent: typing and pasting report a new array through `onChange`, and a full code
 * goes to `onComplete` without a button.
 */
import { type ClipboardEvent, useRef } from 'react'
import { CODE_LENGTH, pastedCode } from './codeInput'

interface CodeBoxesProps {
  digits: string[]
  disabled: boolean
  onChange: (digits: string[]) => void
  onComplete: (code: string) => void
}

export function CodeBoxes({ digits, disabled, onChange, onComplete }: CodeBoxesProps) {
  const boxes = useRef<(HTMLInputElement | null)[]>([])
  const focus = (index: number) => boxes.current[index]?.focus()

  // With "4" in the box, typing 7 gives "47" or "74", and both leave "7". Clearing the box gives
  // '', which is stored but doesn't move the focus.
  const type = (index: number, text: string) => {
    // The newest character replaces the old one, on whichever side of it.
    const digit = text.replace(digits[index]!, '').slice(-1)
    if (digit && !/\d/.test(digit)) return
    // A copy, since the parent owns `digits`; that array still holds the old value here, so
    // completeness is judged by `next`.
    const next = digits.with(index, digit)
    onChange(next)
    if (!digit) return
    // Only the last box completes the code, and only without gaps. A "0" counts as filled, being a
    // string that isn't empty.
    if (index < CODE_LENGTH - 1) focus(index + 1)
    else if (next.every(Boolean)) onComplete(next.join(''))
  }
  const onPaste = (event: ClipboardEvent) => {
    // Comes first, so that text without a code doesn't land in the box either.
    event.preventDefault()
    const code = pastedCode(event.clipboardData.getData('text'))
    if (!code) return
    onChange(code)
    focus(CODE_LENGTH - 1)
    onComplete(code.join(''))
  }

  return (
    <div className="flex justify-center gap-2">
      {digits.map((digit, index) => (
        <input
          key={index}
          ref={(box) => {
            boxes.current[index] = box
          }}
          type="text"
          inputMode="numeric"
          autoFocus={index === 0}
          autoComplete={index === 0 ? 'one-time-code' : 'off'}
          aria-label={`Digit ${index + 1}`}
          disabled={disabled}
          value={digit}
          onChange={(event) => type(index, event.target.value)}
          onKeyDown={(event) => {
            // In a filled box Backspace deletes through `onChange`; only in an empty one does it
            // step back.
            if (event.key === 'Backspace' && !digits[index] && index > 0) focus(index - 1)
          }}
          onPaste={index === 0 ? onPaste : undefined}
          className="h-12 w-10 rounded-lg border border-transparent bg-text/6 text-center font-mono text-xl outline-none focus:border-accent disabled:opacity-50"
        />
      ))}
    </div>
  )
}
