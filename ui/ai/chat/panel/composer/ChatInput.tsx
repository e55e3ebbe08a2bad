import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { Button, Icon, IconButton } from '@/ui/shell/kit'
import { CommandList } from './CommandList'
import { useCommands } from './useCommands'

export interface ChatInputProps {
  onSend: (text: string) => void
  /** The chat works; what is written now waits. */
  isStreaming: boolean
  /** Missing while there is nothing to stop yet. */
  onStop?: () => void
  seedText?: string
  onSeedConsumed?: () => void
  /** With nothing written these keys mean the project. */
  onUndo?: () => void
  onRedo?: () => void
  footer?: ReactNode
}

/** Where people write to the assistant. */
export function ChatInput(props: ChatInputProps) {
  const { isStreaming: busy, onSend, onStop, seedText, onSeedConsumed } = props
  const [text, setText] = useState('')
  const field = useRef<HTMLTextAreaElement>(null)
  const listId = useId()

  const send = (sent: string) => {
    setText('')
    onSend(sent)
  }
  const commands = useCommands(text, send)

  useEffect(() => {
    if (!seedText) return
    setText(seedText)
    onSeedConsumed?.()
    requestAnimationFrame(() => {
      field.current?.focus()
      field.current?.setSelectionRange(seedText.length, seedText.length)
    })
  }, [seedText, onSeedConsumed])

  const canSend = text.trim() !== ''

  const onKeyDown = (event: KeyboardEvent) => {
    if (commands.onKey(event)) return
    const isUndo = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'z'
    const takeBack = event.shiftKey ? props.onRedo : props.onUndo
    if (!text && isUndo && takeBack) {
      event.preventDefault()
      return takeBack()
    }
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (canSend) send(text)
  }

  return (
    <div className="relative rounded-2xl border border-line bg-surface-2 p-2 focus-within:border-accent">
      <CommandList id={listId} commands={commands.found} chosen={commands.chosen} onChoose={send} />
      <textarea
        ref={field}
        rows={1}
        aria-label="Prompt"
        aria-controls={commands.chosen && listId}
        aria-activedescendant={commands.chosen && `${listId}-${commands.chosen.name}`}
        placeholder={busy ? 'Nächste Anweisung schreiben — sie kommt danach dran…' : 'Beschreibe dein Video…'}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
        className="field-sizing-content block max-h-50 min-h-9 w-full resize-none overflow-y-auto bg-transparent px-2 py-2 text-[13px] leading-5 outline-none placeholder:text-muted"
      />
      <div className="flex min-h-8 items-end gap-2">
        <div className="min-w-0 flex-1">{props.footer}</div>
        {busy && onStop && (
          <IconButton icon="stop" filled title="Stoppen" aria-label="Generieren stoppen" onClick={onStop} />
        )}
        {(!busy || text !== '') && (
          <Button
            size="sm"
            title={busy ? 'Wartet oben in der Liste, bis der laufende Schritt fertig ist' : 'Senden (Enter)'}
            aria-label="Senden"
            disabled={!canSend}
            className="size-8 px-0!"
            onClick={() => send(text)}
          >
            <Icon name={busy ? 'playlist_add' : 'arrow_upward'} size={18} />
          </Button>
        )}
      </div>
    </div>
  )
}
