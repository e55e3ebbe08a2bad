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
  const [newName, setNewName] = useState<string | null>(null)
  const [error, setError] = useState('')
  const errorId = useId()
  // Newer browsers answer scrollTo with a promise, which must not become the clean-up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of a long path is what matters
  useEffect(() => void steps.current?.scrollTo({ left: 99_999 }), [path])

  const close = () => {
    setNewName(null)
    setError('')
  }
  const create = async () => {
    const name = newName?.trim()
    if (!name) return close()
    const answer = await createFolder(path, name)
    if ('error' in answer) return setError(answer.error)
    close()
    onOpen(answer.path)
  }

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
        {newName !== null && (
          <input
            autoFocus
            value={newName}
            aria-label="Name des neuen Ordners"
            aria-invalid={error !== ''}
            aria-describedby={error ? errorId : undefined}
            placeholder="Neuer Ordner"
            className={`${inputClass({ size: 'xs', errored: error !== '', fullWidth: false })} w-52`}
            onChange={(event) => {
              setError('')
              setNewName(event.target.value)
            }}
            onBlur={close}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' && event.key !== 'Escape') return
              consume(event)
              if (event.key === 'Enter') void create()
              else close()
            }}
          />
        )}
        {canCreate && newName === null && (
          <IconButton
            icon="create_new_folder"
            size="xs"
            title="Neuer Ordner"
            onClick={() => setNewName('')}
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
