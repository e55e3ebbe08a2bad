/*
 * Draws one chat as a row: a button with its name, a second line and its age, and at the right
 * edge either a delete button or a lock. Whether `onDelete` is given decides between the two, so a
 * caller locks a row by leaving it out. The delete button lies beside the opening button, not
 * inside it, so a click on it doesn't open the chat as well.
 */
import type { ChatListEntry } from '@/making/chat/storage'
import { cx, Icon, PlainButton, SmallIconButton } from '@/ui/shell/kit'
import { relativeChatTime } from './relativeChatTime'

interface ChatListRowProps {
  chat: ChatListEntry
  isActive: boolean
  onOpen: () => void
  /** Missing while the project is open. */
  onDelete?: () => void
}

export function ChatListRow({ chat, isActive, onOpen, onDelete }: ChatListRowProps) {
  const name = chat.projectName || chat.title || 'Projekt'
  // The title appears here only if it isn't the name already. Without a preview, project 'Film'
  // with title 'Hafen' shows 'Hafen' below 'Film'; without a project name the title moves up and
  // this line stays empty.
  const more = chat.preview || (chat.title === name ? '' : chat.title)
  return (
    <li className={cx('group relative rounded-lg hover:bg-text/6', isActive && 'bg-accent/12')}>
      <PlainButton
        title={chat.projectPath || name}
        aria-current={isActive || undefined}
        onClick={onOpen}
        className="flex h-13 w-full items-center gap-3 rounded-lg pr-10 pl-3 text-left"
      >
        <Icon name="movie" filled={isActive} className={isActive ? 'text-accent' : 'text-muted'} />
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="truncate text-[13px] font-medium">{name}</span>
          <span className="flex gap-2 text-[11px] text-muted">
            <span className="min-w-0 flex-1 truncate">{more}</span>
            <span className="shrink-0">{relativeChatTime(chat.timestamp)}</span>
          </span>
        </span>
      </PlainButton>
      {onDelete ? (
        <SmallIconButton
          icon="delete"
          iconSize={16}
          title="Chat und Projekt löschen"
          className="absolute! top-3 right-1.5 text-error! opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
          onClick={onDelete}
        />
      ) : (
        <span
          title="Dieses Projekt ist gerade geöffnet und kann hier nicht gelöscht werden."
          className="absolute top-4.5 right-3 text-muted opacity-0 group-hover:opacity-100"
        >
          <Icon name="lock" size={16} />
        </span>
      )}
    </li>
  )
}
