import type { ReactNode } from 'react'
import { clipText } from '@/common/basics'
import { Icon, IconButton, PanelHeader, SmallButton } from '@/ui/shell/kit'
import type { AIChat } from '../hook'

const LONGEST_LABEL = 21

function labelHint({ activeChatMeta: { isProject, isDraft, label } }: AIChat): string {
  if (isProject) return `Chat zum Projekt „${label}“`
  return isDraft ? 'Das Projekt entsteht mit dem ersten Prompt.' : 'Dieser Chat gehört zu keinem Projekt.'
}

interface ChatHeaderProps {
  chat: AIChat
  extras?: ReactNode
  isListOpen: boolean
  onOpenList: () => void
  onOpenProject?: (path: string) => void
}

export function ChatHeader({ chat, extras, isListOpen, onOpenList, onOpenProject }: ChatHeaderProps) {
  const path = chat.chatList.find(({ id }) => id === chat.chatId)?.projectPath
  return (
    <PanelHeader
      title="KI-Chat"
      subtitle={<span title={labelHint(chat)}>{clipText(chat.activeChatMeta.label, LONGEST_LABEL)}</span>}
      leading={
        <span data-beside-field="">
          <IconButton icon="left_panel_open" title="Alle Chats" active={isListOpen} onClick={onOpenList} />
        </span>
      }
      actions={
        <>
          {extras}
          {onOpenProject && path && (
            <SmallButton
              title="Das Projekt dieses Chats im Editor öffnen"
              onClick={() => onOpenProject(path)}
            >
              <Icon name="folder_open" size={16} />
              Projekt öffnen
            </SmallButton>
          )}
          {!chat.isPinned && (
            <SmallButton
              title="Leerer Chat — das Projekt entsteht mit dem ersten Prompt."
              onClick={chat.newChat}
            >
              <Icon name="edit_square" size={16} />
              Neuer Chat
            </SmallButton>
          )}
        </>
      }
    />
  )
}
