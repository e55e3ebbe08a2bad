import { lazy, type ReactNode, Suspense, useCallback, useEffect, useRef, useState } from 'react'
import { inWords } from '@/common/reasons'
import type { SavedItem } from '@/making/chat/saved'
import type { ChatListEntry } from '@/making/chat/storage'
import { type EditorAgent, runRegistry } from '@/making/runs'
import { useRoomTaken } from '@/ui/ai/runs'
import { SettingsLink } from '@/ui/settings/dialog'
import { cx, Icon } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { type ProjectHandoff, useAIChat } from '../hook'
import { ChatHeader } from './ChatHeader'
import { AttachmentRow } from './composer/AttachmentRow'
import { ChatInput, type ChatInputProps } from './composer/ChatInput'
import { QueuedPromptsList } from './composer/QueuedPromptsList'
import { RunningJobBar } from './composer/RunningJobBar'
import { CraftPanel } from './craft/CraftPanel'
import { useFocus, useOpenRequests } from './inView'
import { ModeRow } from './ModeRow'
import { isToldIn } from './messages/errors'
import { ChatMessageList } from './messages/MessageList'
import { ChatsSidebar } from './sidebar/ChatsSidebar'
import { useChatActions } from './useChatActions'
import { useBackendStatus, useMissingModel } from './useServices'
import { ChatWelcome } from './welcome/ChatWelcome'

/** It knows every engine and voice: only those who order films need that. */
const AutoBriefForm = lazy(() => import('./brief/AutoBriefForm'))

interface AIChatSectionProps extends Pick<ChatInputProps, 'onUndo' | 'onRedo'> {
  isGraphic?: boolean
  /** The panel is in view. */
  isActive?: boolean
  /** A request from another screen, for the field. */
  incomingPrompt?: string
  onPromptConsumed?: () => void
  /** Something saved, to go along with the next request. */
  incomingItem?: SavedItem | null
  onItemConsumed?: () => void
  pinnedChatId?: string | null
  agent?: EditorAgent | null
  /** Deletes the project of a chat that is being deleted; false when both stay for now. */
  onDeleteProjectChat?: (chat: ChatListEntry) => boolean
  onStartRunInProject?: ProjectHandoff | null
  /** Shows the project of a chat in the editor. */
  onOpenProject?: (path: string) => void
  /** Its chat can't be deleted here. */
  lockedProjectId?: string | null
  headerExtras?: ReactNode
}

interface ToldProps {
  text: string
  isError?: boolean
  onSettings?: (isOpen: boolean) => void
}

const Told = ({ text, isError = false, onSettings }: ToldProps) => (
  <p role="alert" className={cx('flex flex-wrap items-start gap-2 px-1 text-xs', isError && 'text-error')}>
    <Icon
      name={isError ? 'error' : 'info'}
      size={16}
      className={cx('shrink-0', !isError && 'text-warning')}
    />
    <span className="flex-1 basis-40 select-text wrap-anywhere">{text}</span>
    <SettingsLink message={text} onOpen={onSettings} />
  </p>
)

/** Its settings stay open when the model answers while people still enter it. */
function MissingModel({ text }: { text: string | null }) {
  const [isEntered, setEntered] = useState(false)
  const told = useRef('')
  if (text) told.current = text
  return (text || isEntered) && <Told text={told.current} onSettings={setEntered} />
}

/** All talk with the assistant: requests, what became of them, and the runs behind. */
export function AIChatSection(props: AIChatSectionProps) {
  const { isActive = true, incomingPrompt, onPromptConsumed, incomingItem, onItemConsumed } = props
  const chat = useAIChat({
    pinnedChatId: props.pinnedChatId,
    agent: props.agent,
    onProjectHandoff: props.onStartRunInProject,
  })
  const { agent, activeRun, messages, preparedRequest, returnedPrompt, clearReturnedPrompt } = chat
  // A graphic's panel may show the chat of a film.
  const isGraphic = Boolean(agent) && props.isGraphic
  const [isListOpen, setListOpen] = useState(false)
  const [seedPrompt, setSeedPrompt] = useState('')
  const actions = useChatActions(chat, props)
  const services = useBackendStatus(isActive)
  const missingModel = useMissingModel(isActive)
  const foot = useRoomTaken('--chat-field', 8, isActive)
  useFocus(chat, isActive)
  useOpenRequests(chat)

  const { newChat, returnPrompt, attachSaved, chatType, setChatType, setAiVideos } = chat
  const busy = chat.busy !== null
  const isInUse = messages.length > 0 || busy
  useEffect(() => {
    if (!incomingPrompt) return
    // A new film must not change the one that was talked about last.
    if (isInUse) newChat()
    returnPrompt(incomingPrompt)
    onPromptConsumed?.()
  }, [incomingPrompt, onPromptConsumed, isInUse, newChat, returnPrompt])
  useEffect(() => {
    if (!incomingItem) return
    // What is saved is for cutting videos, and no film that a model makes would follow it.
    if (chatType === 'advanced_ai') setChatType('auto_edit')
    setAiVideos(false)
    void attachSaved(incomingItem).then(({ ok, error }) => ok || globalToast.error(error!))
    onItemConsumed?.()
  }, [incomingItem, onItemConsumed, attachSaved, chatType, setChatType, setAiVideos])
  const onSeedConsumed = useCallback(
    () => (seedPrompt ? setSeedPrompt('') : clearReturnedPrompt()),
    [seedPrompt, clearReturnedPrompt],
  )

  const isToldAbove = missingModel !== null && isToldIn(messages, missingModel)
  return (
    <section aria-label="KI-Chat" className="relative flex h-full min-h-0 flex-col overflow-hidden">
      <ChatHeader
        chat={chat}
        extras={props.headerExtras}
        isListOpen={isListOpen}
        onOpenProject={props.onOpenProject}
        onOpenList={() => {
          chat.refreshChatList()
          setListOpen(true)
        }}
      />
      <ChatsSidebar
        open={isListOpen && isActive}
        onClose={() => setListOpen(false)}
        chats={chat.chatList}
        activeChatId={chat.chatId}
        onOpenChat={chat.openChat}
        onDeleteChat={(entry) => props.onDeleteProjectChat?.(entry) !== false && chat.deleteChat(entry.id)}
        onNewChat={chat.isPinned ? undefined : newChat}
        lockedProjectId={props.lockedProjectId}
      />
      <div className="min-h-0 flex-1">
        {isInUse ? (
          <ChatMessageList
            key={chat.chatId}
            messages={messages}
            isBusy={busy}
            isThinking={chat.busy === 'pc'}
            preparedRequest={preparedRequest}
            actions={actions}
          />
        ) : (
          <ChatWelcome
            isGraphic={isGraphic}
            modelTier={chat.modelTier}
            backendStatus={services.report}
            backendStatusLoading={services.isLoading}
            onUsePrompt={setSeedPrompt}
          />
        )}
      </div>
      <div
        ref={foot}
        data-beside-field=""
        className="mx-auto flex min-h-0 w-full max-w-208 flex-col gap-2 px-3 pt-1 pb-3 [@media(max-height:850px)]:[&:has([data-craft])_[data-spare]]:hidden"
      >
        <MissingModel text={isToldAbove ? null : missingModel} />
        {chat.error && <Told isError text={inWords(chat.error)} />}
        {!missingModel && chat.modelTier === 'standard' && chat.handsOffToProject && (
          <p className="text-center text-muted text-xs">
            Die KI setzt den Prompt hier im Chat im Projekt um — der Editor muss dafür nicht offen sein.
          </p>
        )}
        {chat.modelTier === 'auto' && chat.handsOffToProject && (
          <p data-spare className="text-center text-muted text-xs">
            Das Video entsteht hier im Chat, im Projekt dieses Chats oder in einem neuen. Der Editor bleibt
            zu. Die Kosten werden vorher angezeigt.
          </p>
        )}
        {chat.mode === 'auto' && (chat.handsOffToProject || props.agent) && (
          <Suspense fallback={null}>
            <div data-spare className="flex min-h-9 shrink-[999] flex-col">
              <AutoBriefForm
                chatId={chat.chatId}
                project={agent}
                disabled={busy}
                isMaking={activeRun !== null}
                simple={chat.chatType !== 'advanced_ai'}
              />
            </div>
          </Suspense>
        )}
        <RunningJobBar job={activeRun} onStop={() => activeRun && runRegistry.stop(activeRun.id)} />
        <CraftPanel run={activeRun} />
        <QueuedPromptsList items={chat.queuedPrompts} run={activeRun} onCancel={chat.cancelQueuedPrompt} />
        <ChatInput
          key={chat.visit}
          chatId={chat.chatId}
          autoFocus={chat.visit > 0 && !chat.isPinned}
          isActive={isActive}
          videos={chat.attachments}
          subject={isGraphic ? 'deine Grafik' : undefined}
          attachments={!isGraphic && <AttachmentRow chat={chat} />}
          isBusy={busy}
          onSend={(text) => void chat.sendPrompt(text)}
          onStop={chat.stopStreaming}
          seedText={seedPrompt || returnedPrompt}
          isOwnSeed={!seedPrompt}
          onSeedConsumed={onSeedConsumed}
          onUndo={agent ? props.onUndo : undefined}
          onRedo={agent ? props.onRedo : undefined}
          footer={<ModeRow chat={chat} busy={busy} isGraphic={isGraphic} />}
        />
      </div>
    </section>
  )
}
