import { memo, useLayoutEffect, useMemo, useRef } from 'react'
import { IconButton } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import type { ChatMessage } from '../../messages'
import type { ChatActions } from './actions'
import { ChatMessageView } from './MessageView'

const Row = memo(function Row({ message, actions }: { message: ChatMessage; actions: ChatActions }) {
  const { onDeleteMessage } = actions
  return (
    <div className="group relative" data-message={message.role}>
      <ChatMessageView message={message} actions={actions} />
      {onDeleteMessage && (
        <IconButton
          icon="close"
          iconSize={14}
          size="xs"
          title="Nachricht löschen"
          className="absolute! -top-2 -right-2 size-6! border border-line bg-surface-3! opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
          onClick={() => onDeleteMessage(message.id)}
        />
      )}
    </div>
  )
})

const Thinking = () => (
  <p
    role="status"
    aria-label="Antwort wird geladen"
    className="flex items-center gap-2 text-[13px] text-muted"
  >
    <span className="size-2 animate-pulse rounded-full bg-accent" />
    <span className="animate-pulse">Denkt nach…</span>
  </p>
)

interface ChatMessageListProps {
  messages: readonly ChatMessage[]
  streamingText: string
  isStreaming: boolean
  actions: ChatActions
}

/** A chat from its first message to its newest, which always stays in sight. */
export function ChatMessageList({ messages, streamingText, isStreaming, actions }: ChatMessageListProps) {
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is new counts, not its content
  useLayoutEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [messages, streamingText, isStreaming])
  // Only the newest run can be tried again.
  const newest = messages.findLast(({ role }) => role === 'run_summary')
  const withoutRetry = useMemo(() => ({ ...actions, onRetryTurn: undefined }), [actions])
  return (
    <div ref={list} role="log" aria-label="Nachrichten" className="h-full overflow-y-auto">
      <div className="mx-auto flex max-w-208 flex-col gap-4 px-4 py-4">
        {messages.map((message) => (
          <Row key={message.id} message={message} actions={message === newest ? actions : withoutRetry} />
        ))}
        {isStreaming && (streamingText ? <Markdown text={streamingText} /> : <Thinking />)}
      </div>
    </div>
  )
}
