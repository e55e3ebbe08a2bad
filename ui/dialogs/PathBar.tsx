/*
 * Shows the current path as a row of buttons, with one for the parent folder and, where allowed, a
 * field for naming a new folder. Each way of moving ends in onOpen; the path shown changes only
 * when the parent passes a new one. A new folder is first created through the client and then
 * opened under the path that comes back, while a failure keeps the field and shows its message
 * below the bar.
 */
import { useEffect, useId, useRef, useState } from 'react'
import { consume, IconButton, inputClass, PlainButton } from '@/ui/shell/kit'
import { createFolder } from './client'
import { pathSteps } from './entries'

interface Props {
  path: string
  parent: string | null
  canCreate: boolean
  onOpen(path: string): void
}

export function PathBar({ path, parent, canCreate, onOpen }: Props) {
  const steps = useRef<HTMLDivElement>(null)
  // Null means that there is no field; an empty name means one that is open and still blank. An
  // error belongs to the name it was given for: typing sets a new object without it, which removes
  // the message.
  const [newFolder, setNewFolder] = useState<{ name: string; error?: string } | null>(null)
  const errorId = useId()
  // Newer browsers answer scrollTo with a promise, which must not become the clean-up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of a long path is what matters
  useEffect(() => void steps.current?.scrollTo({ left: 99_999 }), [path])

  const close = () => setNewFolder(null)
  // The field closes when it loses the focus, but a request under way isn't stopped by that: if it
  // succeeds, the new folder is opened all the same.
  const create = async () => {
    const name = newFolder?.name.trim()
    // A name of nothing but spaces counts as giving up, and no request is sent.
    if (!name) return close()
    const answer = await createFolder(path, name)
    // After a second Enter its field may be gone.
    if ('error' in answer) return setNewFolder((now) => now && { ...now, error: answer.error })
    close()
    onOpen(answer.path)
  }
  const error = newFolder?.error

  return (
    <>
      <div className="flex h-11 shrink-0 items-center gap-1 border-line border-b px-2">
        <IconButton
          icon="arrow_upward"
          size="xs"
          title="Übergeordneter Ordner"
          disabled={!parent}
          onClick={() => parent && onOpen(parent)}
        />
        <nav
          ref={steps}
          aria-label="Pfad"
          className="no-scrollbar flex min-w-0 flex-1 items-center overflow-x-auto"
        >
          {pathSteps(path).map((step, index) => (
            <span key={step.path} className="flex shrink-0 items-center text-[12px]">
              {index > 1 && <span className="text-muted">/</span>}
              <PlainButton
                onClick={() => onOpen(step.path)}
                className="rounded px-1.5 py-1 text-muted last:text-text hover:bg-text/8 hover:text-text"
              >
                {step.name}
              </PlainButton>
            </span>
          ))}
        </nav>
        {newFolder && (
          <input
            autoFocus
            value={newFolder.name}
            aria-label="Name des neuen Ordners"
            aria-invalid={Boolean(error)}
            aria-describedby={error ? errorId : undefined}
            placeholder="Neuer Ordner"
            className={`${inputClass({ size: 'xs', errored: Boolean(error), fullWidth: false })} w-52`}
            onChange={(event) => setNewFolder({ name: event.target.value })}
            onBlur={close}
            onKeyDown={(event) => {
              // Other keys are left to the field, so that typing works as usual.
              if (event.key !== 'Enter' && event.key !== 'Escape') return
              consume(event)
              if (event.key === 'Enter') void create()
              else close()
            }}
          />
        )}
        {canCreate && !newFolder && (
          <IconButton
            icon="create_new_folder"
            size="xs"
            title="Neuer Ordner"
            onClick={() => setNewFolder({ name: '' })}
          />
        )}
      </div>
      {error && (
        <p
          id={errorId}
          role="alert"
          className="border-line border-b px-3 py-1.5 text-right text-error text-xs"
        >
          {error}
        </p>
      )}
    </>
  )
}
