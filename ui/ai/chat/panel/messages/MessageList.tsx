import { memo, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { endingAll } from '@/common/store'
import type { ChatMessage } from '@/making/chat/messages'
import { runRegistry } from '@/making/runs'
import { runSnapshots } from '@/ui/ai/runs'
import { listen, SmallButton, SmallIconButton, whenResized } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { backfillSaveRefs } from '../../saved'
import type { ChatActions } from '../useChatActions'
import { MessageBoundary } from './MessageBoundary'
import { ChatMessageView } from './MessageView'
import { UserMessageBubble } from './UserMessageBubble'

/** A run would wait for ever at a card that is gone. */
const isAwaited = (id: string) =>
  Boolean(
    runRegistry.jobForGateMessage(id) ??
      runRegistry.jobForQuestionMessage(id) ??
      runRegistry.jobForReviewMessage(id),
  )

const Row = memo(function Row({ message, actions }: { message: ChatMessage; actions: ChatActions }) {
  const { onDeleteMessage } = actions
  const mustStay = useStoreSelector(runSnapshots, () => isAwaited(message.id))
  return (
    <div className="group relative" data-message={message.role} data-beside-field="">
      <MessageBoundary>
        <ChatMessageView message={message} {...actions} />
      </MessageBoundary>
      {onDeleteMessage && !mustStay && (
        <SmallIconButton
          icon="close"
          title="Nachricht löschen"
          className="absolute! -top-2 -right-2 size-6! border border-line bg-surface-3! opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
          onClick={() => onDeleteMessage(message.id)}
        />
      )}
    </div>
  )
})

const Thinking = ({ label = 'Denkt nach…' }: { label?: string }) => (
  <p
    role="status"
    aria-label="Antwort wird geladen"
    className="flex items-center gap-2 text-[13px] text-muted"
  >
    <span className="size-2 animate-pulse rounded-full bg-accent" />
    <span className="animate-pulse">{label}</span>
  </p>
)

/** Long chats open as fast as short ones: what came before is drawn when somebody asks for it. */
const SHOWN_AT_FIRST = 60
const SHOWN_MORE = 200

/** Keeps the newest message in sight, also when the chat was hidden while it came, but for who reads earlier ones. */
function useNewestInSight(messages: readonly ChatMessage[], text: string) {
  const list = useRef<HTMLDivElement>(null)
  const seen = useRef<{ isReading: boolean; top: number; said?: string }>({ isReading: false, top: 0 })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is new counts
  useLayoutEffect(() => {
    const element = list.current
    const said = messages.findLast(({ role }) => role === 'user')?.id
    if (!element || (seen.current.isReading && said === seen.current.said)) return
    // What has to be judged is read from its beginning.
    const review = element.querySelector('[data-message="auto_review"]:last-child')
    const above = review ? review.getBoundingClientRect().top - element.getBoundingClientRect().top - 16 : 0
    element.scrollTo({ top: review ? element.scrollTop + above : element.scrollHeight })
    seen.current = { isReading: false, top: element.scrollTop, said }
  }, [messages, text])
  useEffect(() => {
    const element = list.current
    if (!element) return
    let height = element.clientHeight
    let isAtEnd = true
    let length = element.scrollHeight
    const follow = () => {
      length = element.scrollHeight
      isAtEnd = element.scrollHeight - element.scrollTop - element.clientHeight < 8
      const { isReading, top, said } = seen.current
      const { scrollTop } = element
      seen.current = { isReading: !isAtEnd && (isReading || scrollTop < top), top: scrollTop, said }
    }
    const resize = () => {
      // A question below takes room from the messages, and gives it back.
      if (height === 0 || isAtEnd) element.scrollTo({ top: element.scrollHeight })
      height = element.clientHeight
    }
    // Pictures and films only get their height once they are loaded.
    const stay = () => {
      if (isAtEnd && element.scrollHeight > length) element.scrollTo({ top: element.scrollHeight })
      length = element.scrollHeight
    }
    return endingAll(
      whenResized(element, resize),
      listen(element, { scroll: follow }, { passive: true }),
      listen(element, { load: stay, loadedmetadata: stay }, true),
    )
  }, [])
  return { list, seen }
}

interface ChatMessageListProps {
  messages: readonly ChatMessage[]
  /** Something works in the chat: another press would have it done twice. */
  isBusy: boolean
  isThinking: boolean
  preparedRequest: string | null
  actions: ChatActions
}

/** A chat from its first message to its newest, which always stays in sight. */
export function ChatMessageList(props: ChatMessageListProps) {
  const { isBusy, isThinking, preparedRequest, actions } = props
  const messages = useMemo(() => backfillSaveRefs(props.messages), [props.messages])
  // What somebody has asked for or reads stays when others come.
  const [asked, setAsked] = useState<number | null>(null)
  const { list, seen } = useNewestInSight(messages, `${isThinking}${preparedRequest}`)
  const newestFrom = useRef(0)
  if (!seen.current.isReading) newestFrom.current = Math.max(0, messages.length - SHOWN_AT_FIRST)
  const first = asked ?? newestFrom.current
  // Only the newest run can be tried again.
  const newest = messages.findLast(({ role }) => role === 'run_summary')
  const canRetry = (message: ChatMessage) =>
    !isBusy && (message === newest || (message.role === 'review_plan' && message.runId === newest?.runId))
  const withoutRetry = useMemo(() => ({ ...actions, onRetryTurn: undefined }), [actions])
  const showMore = () => {
    const element = list.current!
    const below = element.scrollHeight - element.scrollTop
    flushSync(() => setAsked(Math.max(0, first - SHOWN_MORE)))
    element.scrollTo({ top: element.scrollHeight - below })
  }
  return (
    <div ref={list} role="log" aria-label="Nachrichten" className="clear-of-runs h-full overflow-y-auto">
      <div className="mx-auto flex max-w-208 flex-col gap-4 px-4 py-4">
        {first > 0 && (
          <SmallButton variant="ghost" className="self-center" onClick={showMore}>
            Frühere Nachrichten zeigen
          </SmallButton>
        )}
        {messages.slice(first).map((message) => (
          <Row key={message.id} message={message} actions={canRetry(message) ? actions : withoutRetry} />
        ))}
        {preparedRequest && (
          <>
            <UserMessageBubble message={{ id: 'prepared', role: 'user', text: preparedRequest }} />
            <Thinking label="Projekt wird vorbereitet…" />
          </>
        )}
        {isThinking && <Thinking />}
      </div>
    </div>
  )
}
