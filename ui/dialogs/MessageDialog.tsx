/*
 * Shows a message with its buttons and answers the dialog with the index of the one pressed.
 * Closing the card by other means answers with the cancel index, so the asker gets a number either
 * way.
 */
import { useEffect, useRef } from 'react'
import type { MessageOptions } from '@/common/dialogs'
import { Button, Icon } from '@/ui/shell/kit'
import { answer } from './client'
import { DialogCard } from './DialogCard'

const ICONS = {
  info: ['info', 'text-accent'],
  question: ['help', 'text-accent'],
  warning: ['warning', 'text-warning'],
  error: ['error', 'text-error'],
} as const

export function MessageDialog(options: MessageOptions) {
  const { type = 'info', title, message, detail, buttons = ['OK'], defaultId = 0 } = options
  // Without a cancelId the last button counts as cancelling: index 2 of three, or 0 for a lone
  // "OK". A given 0 is kept, as ?? replaces only null and undefined.
  const cancelId = options.cancelId ?? buttons.length - 1
  const [icon, colour] = ICONS[type]
  const main = useRef<HTMLButtonElement>(null)
  // The default button gets the focus once, on mounting, so Enter presses it straight away.
  useEffect(() => main.current?.focus(), [])

  return (
    <DialogCard title={title ?? 'Zerquill'} className="w-[480px]" onCancel={() => answer(cancelId)}>
      <div className="flex min-h-0 flex-1 gap-4 overflow-y-auto px-5 pt-5 pb-4">
        <Icon name={icon} size={28} className={colour} />
        <div className="min-w-0 flex-1 select-text">
          <p className="text-[14px] text-text">{message}</p>
          {detail && <p className="mt-2 whitespace-pre-line break-words text-[12px] text-muted">{detail}</p>}
        </div>
      </div>
      <div className="flex justify-end gap-2 px-5 pb-5">
        {buttons.map((label, index) => (
          <Button
            key={label}
            ref={index === defaultId ? main : undefined}
            variant={index === defaultId ? 'primary' : 'secondary'}
            onClick={() => answer(index)}
          >
            {label}
          </Button>
        ))}
      </div>
    </DialogCard>
  )
}
