import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { type EditorAgent, runRegistry, runSnapshots } from '@/ui/ai/runs'
import { Button, Icon, IconButton, PanelHeader } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import { type AIChat, type CreateProjectForPrompt, type ProjectHandoff, useAIChat } from '../hook'
import type { ChatListEntry } from '../storage'
import { ChatInput, type ChatInputProps } from './composer/ChatInput'
import { CraftPanel } from './composer/CraftPanel'
import { QueuedPromptsList } from './composer/QueuedPromptsList'
import { RunningJobBar } from './composer/RunningJobBar'
import { ModeRow } from './ModeRow'
import { ChatMessageList } from './messages/MessageList'
import { ChatsSidebar } from './sidebar/ChatsSidebar'
import { useChatActions } from './useChatActions'
import { useBackendStatus, useMissingModel } from './useServices'
import { ChatWelcome } from './welcome/ChatWelcome'

const LONGEST_LABEL = 20

export interface AIChatSectionProps extends Pick<ChatInputProps, 'onUndo' | 'onRedo'> {
  /** The panel is in view. */
  isActive?: boolean
  /** A request from another screen, for the field. */
  incomingPrompt?: string
  onPromptConsumed?: () => void
  /** The chat of the open project. */
  pinnedChatId?: string | null
  agent?: EditorAgent | null
  /** Deletes the project of a chat that is being deleted. */
  onDeleteProjectChat?: (chat: ChatListEntry) => void
  onCreateProjectForPrompt?: CreateProjectForPrompt | null
  onStartRunInProject?: ProjectHandoff | null
  /** Its chat can't be deleted here. */
  lockedProjectId?: string | null
  headerExtras?: ReactNode
}

function labelHint({ activeChatMeta: { isProject, isDraft, label } }: AIChat): string {
  if (isProject) return `Chat zum Projekt „${label}“`
  return isDraft ? 'Das Projekt entsteht mit dem ersten Prompt.' : 'Dieser Chat gehört zu keinem Projekt.'
}

interface HeaderProps {
  chat: AIChat
  extras?: ReactNode
  isListOpen: boolean
  onOpenList: () => void
}

function Header({ chat, extras, isListOpen, onOpenList }: HeaderProps) {
  const { label } = chat.activeChatMeta
  return (
    <PanelHeader
      title="KI-Chat"
      subtitle={
        <span title={labelHint(chat)}>
          {label.length > LONGEST_LABEL ? `${label.slice(0, LONGEST_LABEL)}…` : label}
        </span>
      }
      leading={
        <IconButton icon="left_panel_open" title="Alle Chats" active={isListOpen} onClick={onOpenList} />
      }
      actions={
        <>
          {extras}
          {!chat.isPinned && (
            <Button
              size="xs"
              variant="secondary"
              title="Leerer Chat — das Projekt entsteht mit dem ersten Prompt."
              onClick={chat.newChat}
            >
              <Icon name="edit_square" size={16} />
              Neuer Chat
            </Button>
          )}
        </>
      }
    />
  )
}

const Told = ({ icon, text }: { icon: string; text: string }) => (
  <p role="alert" className="flex items-start gap-2 px-1 text-error text-xs">
    <Icon name={icon} size={16} className="shrink-0" />
    <span className="select-text wrap-anywhere">{text}</span>
  </p>
)

/** Runs need to know which chat is in view: its results need no other sign. */
function useFocus({ chatId, isPinned }: AIChat, isActive: boolean) {
  useEffect(() => {
    if (!isActive) return
    const place = isPinned ? 'editorChatId' : 'dashboardChatId'
    runRegistry.setFocus({ [place]: chatId })
    return () => runRegistry.setFocus({ [place]: null })
  }, [chatId, isPinned, isActive])
}

/** "/style" asks for saved styles; nothing saves one yet. */
function useStylePicker({ stylePickerWanted, consumeStylePicker }: AIChat) {
  useEffect(() => {
    if (!stylePickerWanted) return
    consumeStylePicker()
    globalToast.info('Es gibt noch keine gespeicherten Schnittstile.')
  }, [stylePickerWanted, consumeStylePicker])
}

/** Opens the chat that another screen asks for. */
function useOpenRequests({ isPinned, openChat }: AIChat) {
  const wanted = useStoreSelector(runSnapshots, ({ openRequest }) => openRequest?.chatId ?? null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request is followed once
  useEffect(() => {
    if (isPinned || !wanted) return
    openChat(wanted)
    runRegistry.clearOpenRequest()
  }, [wanted, isPinned])
}

/** All talk with the assistant: requests, what became of them, and the runs behind. */
export function AIChatSection(props: AIChatSectionProps) {
  const { isActive = true, incomingPrompt, onPromptConsumed, onDeleteProjectChat } = props
  const chat = useAIChat({
    pinnedChatId: props.pinnedChatId,
    agent: props.agent,
    onProjectHandoff: props.onStartRunInProject,
    onCreateProjectForPrompt: props.onCreateProjectForPrompt,
  })
  const { activeRun, messages, isStreaming, returnedPrompt, clearReturnedPrompt } = chat
  const [isListOpen, setListOpen] = useState(false)
  const [seedPrompt, setSeedPrompt] = useState('')
  const actions = useChatActions(chat)
  const services = useBackendStatus(isActive)
  const missingModel = useMissingModel(isActive)
  useStylePicker(chat)
  useFocus(chat, isActive)
  useOpenRequests(chat)

  useEffect(() => {
    if (!incomingPrompt) return
    setSeedPrompt(incomingPrompt)
    onPromptConsumed?.()
  }, [incomingPrompt, onPromptConsumed])
  const onSeedConsumed = useCallback(() => {
    setSeedPrompt('')
    clearReturnedPrompt()
  }, [clearReturnedPrompt])

  const runBusy = activeRun !== null && activeRun.status !== 'waiting'
  const busy = isStreaming || runBusy
  return (
    <section aria-label="KI-Chat" className="relative flex h-full min-h-0 flex-col overflow-hidden">
      <Header
        chat={chat}
        extras={props.headerExtras}
        isListOpen={isListOpen}
        onOpenList={() => {
          chat.refreshChatList()
          setListOpen(true)
        }}
      />
      <ChatsSidebar
        open={isListOpen}
        onClose={() => setListOpen(false)}
        chats={chat.chatList}
        activeChatId={chat.chatId}
        onOpenChat={chat.openChat}
        onDeleteChat={(entry) => {
          onDeleteProjectChat?.(entry)
          chat.deleteChat(entry.id)
        }}
        onNewChat={
          chat.isPinned
            ? undefined
            : () => {
                setListOpen(false)
                chat.newChat()
              }
        }
        lockedProjectId={props.lockedProjectId}
      />
      <div className="min-h-0 flex-1">
        {messages.length > 0 || busy ? (
          <ChatMessageList
            messages={messages}
            streamingText={chat.streamingText}
            isStreaming={isStreaming}
            actions={actions}
          />
        ) : (
          <ChatWelcome
            modelTier={chat.modelTier}
            backendStatus={services.report}
            backendStatusLoading={services.isLoading}
            onUsePrompt={setSeedPrompt}
          />
        )}
      </div>
      <div className="mx-auto flex w-full max-w-208 flex-col gap-2 px-3 pt-1 pb-3">
        {missingModel && <Told icon="info" text={missingModel} />}
        {chat.error && <Told icon="error" text={chat.error} />}
        {chat.modelTier === 'standard' && chat.handsOffToProject && (
          <p className="text-center text-muted text-xs">
            Die KI setzt den Prompt hier im Chat im Projekt um — der Editor muss dafür nicht offen sein.
          </p>
        )}
        <RunningJobBar job={activeRun} onStop={() => activeRun && runRegistry.cancel(activeRun.id)} />
        <CraftPanel runId={activeRun?.id ?? null} />
        <QueuedPromptsList items={chat.queuedPrompts} onCancel={chat.cancelQueuedPrompt} />
        <ChatInput
          chatId={chat.chatId}
          isStreaming={busy}
          onSend={(text) => void chat.sendPrompt(text)}
          onStop={chat.stopStreaming}
          seedText={seedPrompt || returnedPrompt}
          onSeedConsumed={onSeedConsumed}
          onUndo={props.onUndo}
          onRedo={props.onRedo}
          footer={<ModeRow chat={chat} busy={busy} />}
        />
      </div>
    </section>
  )
}
