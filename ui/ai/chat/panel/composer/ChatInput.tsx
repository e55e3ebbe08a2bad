import {
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
} from 'react'
import { Button, Icon, IconButton, Spinner } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { CommandList } from './CommandList'
import { useCommands } from './useCommands'
import { linksPending, useDeferredSend, type Videos } from './useDeferredSend'
import { placeOf, writeIn, written } from './written'

let lastSeed = ''

export interface ChatInputProps {
  chatId: string
  autoFocus?: boolean
  isActive?: boolean
  /** What is attached, and the row that shows it. */
  videos?: Videos
  attachments?: ReactNode
  onSend: (text: string) => void
  /** The chat works; what is written now waits. */
  isBusy: boolean
  onStop: () => void
  /** What the chat is about, for the empty field. */
  subject?: string
  seedText?: string
  /** They wrote it themselves, and it came back. */
  isOwnSeed?: boolean
  onSeedConsumed?: () => void
  /** With nothing written these keys mean the project, unless they bring back what was deleted. */
  onUndo?: () => void
  onRedo?: () => void
  footer?: ReactNode
}

function sendHint(busy: boolean, isWaiting: boolean, isPending: boolean): string {
  if (isWaiting) return 'Wird gesendet, sobald der Link geladen ist — klicken zum Zurücknehmen'
  if (busy) return 'Wartet oben in der Liste, bis der laufende Schritt fertig ist'
  return isPending
    ? 'Der Link lädt noch — die Nachricht geht raus, sobald das Video da ist'
    : 'Senden (Enter)'
}

/** Where people write to the assistant. */
export function ChatInput(props: ChatInputProps) {
  const { chatId, videos = [], isBusy: busy, onSend, onStop, seedText, onSeedConsumed } = props
  const { subject = 'dein Video', isActive = true, isOwnSeed = false } = props
  const place = placeOf(chatId)
  const text = useStoreSelector(written, (texts) => texts[place] ?? '')
  const changeText = useCallback((change: (now: string) => string) => writeIn(place, change), [place])
  const setText = (next: string) => changeText(() => next)
  const home = useRef(place)
  useLayoutEffect(() => {
    const draft = home.current
    home.current = place
    if (draft === place) return
    // A draft that becomes a project's chat takes along what is being written.
    const begun = written.get()[draft]
    writeIn(draft, () => '')
    if (begun) changeText(() => begun)
  }, [place, changeText])
  const field = useRef<HTMLTextAreaElement>(null)
  const isDeleted = useRef(false)
  const listId = useId()
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever comes back goes on behind what stands there
  useEffect(() => field.current?.setSelectionRange(text.length, text.length), [])

  const { linksLoading, ...deferred } = useDeferredSend({ chatId, isActive, videos, busy, send: onSend })
  const sendNow = (sent: string) => {
    setText('')
    onSend(sent)
  }
  const commands = useCommands(text, sendNow)

  useEffect(() => {
    // The home page behind an editor often shows the same chat: only one puts it into the field.
    if (!seedText || !isActive) return
    const former = lastSeed
    lastSeed = isOwnSeed ? '' : seedText
    // What people wrote meanwhile stays; a proposal that they left as it was gives way to the next.
    const isOwn = (now: string) => now.trim() !== '' && now !== former && now !== seedText
    changeText((now) => (isOwn(now) ? `${seedText}\n${now}` : seedText))
    onSeedConsumed?.()
    requestAnimationFrame(() => {
      field.current?.focus()
      field.current?.setSelectionRange(seedText.length, seedText.length)
    })
  }, [seedText, isActive, isOwnSeed, onSeedConsumed, changeText])

  const canSend = text.trim() !== '' || (!busy && (videos.length > 0 || linksLoading > 0))
  const isPending = linksPending(videos, linksLoading)
  const send = () => {
    if (deferred.isWaiting) return deferred.withdraw()
    if (!canSend) return
    if (isPending) deferred.defer(text)
    else sendNow(text)
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (commands.onKey(event)) return
    const isUndo = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'z'
    const takeBack = event.shiftKey ? props.onRedo : props.onUndo
    if (!text && !isDeleted.current && isUndo && takeBack) {
      event.preventDefault()
      return takeBack()
    }
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }

  return (
    <div className="relative rounded-2xl border border-line bg-surface-2 p-2 focus-within:border-accent">
      <CommandList id={listId} commands={commands.found} chosen={commands.chosen} onChoose={sendNow} />
      {props.attachments}
      <textarea
        ref={field}
        autoFocus={props.autoFocus}
        rows={1}
        aria-label="Prompt"
        aria-controls={commands.chosen && listId}
        aria-activedescendant={commands.chosen && `${listId}-${commands.chosen.name}`}
        placeholder={busy ? 'Nächste Anweisung schreiben — sie kommt danach dran…' : `Beschreibe ${subject}…`}
        value={text}
        onChange={({ target }) => {
          setText(target.value)
          isDeleted.current = target.value === ''
        }}
        onKeyDown={onKeyDown}
        className="field-sizing-content block max-h-50 min-h-9 w-full resize-none overflow-y-auto bg-transparent px-2 py-2 text-[13px] leading-5 outline-none placeholder:text-muted"
      />
      <div className="flex min-h-8 items-end gap-2">
        <div className="min-w-0 flex-1">{props.footer}</div>
        {busy && (
          <IconButton icon="stop" filled title="Stoppen" aria-label="Generieren stoppen" onClick={onStop} />
        )}
        {(!busy || text !== '') && (
          <Button
            title={sendHint(busy, deferred.isWaiting, isPending)}
            aria-label="Senden"
            disabled={!canSend && !deferred.isWaiting}
            className={deferred.isWaiting ? '' : 'size-8 px-0!'}
            onClick={send}
          >
            {deferred.isWaiting ? (
              <>
                <Spinner inline size={14} tone="current" />
                {linksLoading > 0 ? 'Wartet auf Link' : 'Wartet auf Video'}
              </>
            ) : (
              <Icon name={busy ? 'playlist_add' : 'arrow_upward'} />
            )}
          </Button>
        )}
      </div>
    </div>
  )
}
