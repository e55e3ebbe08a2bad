/*
 * Shows the chats in a drawer with a search field, and asks before one is deleted. The list is
 * filtered anew on each render from `chats` and the search text, so only the text and the chat
 * waiting for confirmation are kept as state. Opening, deleting and starting chats is left to the
 * callbacks. The drawer closes after a chat is opened only if `onOpenChat` returns true.
 */
import { useState } from 'react'
import { searchable } from '@/common/basics'
import type { ChatListEntry } from '@/making/chat/storage'
import { EmptyState, IconButton, SearchField, SideDrawer } from '@/ui/shell/kit'
import { DeleteConfirmDialog } from '../../dialogs'
import { ChatListRow } from './ChatListRow'

interface ChatsSidebarProps {
  open: boolean
  onClose: () => void
  chats: readonly ChatListEntry[]
  activeChatId: string | null
  /** Answers whether the chat could be opened. */
  onOpenChat: (id: string) => boolean
  /**
   * Called only after the user has confirmed the dialog.
   */
  onDeleteChat: (chat: ChatListEntry) => void
  /**
   * Without it the drawer has no button for a new chat.
   */
  onNewChat?: () => void
  /** The project that an editor has open. */
  lockedProjectId?: string | null
}

export function chatsMatching(chats: readonly ChatListEntry[], search: string): readonly ChatListEntry[] {
  // Query and texts go through the same `searchable`, so they are compared in the same form. Each
  // text is tested by itself: a query that begins in the title and ends in the project name finds
  // nothing.
  const query = searchable(search.trim())
  return chats.filter(({ title, preview, projectName }) =>
    [title, preview, projectName].some((text) => searchable(text ?? '').includes(query)),
  )
}

export function ChatsSidebar(props: ChatsSidebarProps) {
  // `lockedProjectId` is checked for being set before it is compared; otherwise, with no project
  // open, a chat without a `projectId` would count as locked, since undefined equals undefined.
  const { open, onClose, chats, activeChatId, onOpenChat, onDeleteChat, onNewChat, lockedProjectId } = props
  const [search, setSearch] = useState('')
  // Holds the entry itself, not its id, so the dialog can still name the chat if the list changes
  // meanwhile.
  const [doomed, setDoomed] = useState<ChatListEntry | null>(null)
  const shown = chatsMatching(chats, search)
  const startChat = () => {
    onClose()
    onNewChat?.()
  }
  return (
    <>
      <SideDrawer
        open={open}
        onClose={onClose}
        title="Chats"
        icon="forum"
        actions={onNewChat && <IconButton icon="edit_square" title="Neuer Chat" onClick={startChat} />}
      >
        <SearchField value={search} onChange={setSearch} placeholder="Chats durchsuchen…" />
        {shown.length === 0 ? (
          <EmptyState
            icon="forum"
            message={search.trim() ? 'Keine Treffer.' : 'Noch keine Chats. Jedes Projekt bekommt einen.'}
          />
        ) : (
          <section className="px-2 pb-3">
            <h3 className="px-3 py-1.5 text-[11px] font-medium text-muted">Projekte</h3>
            <ul className="flex flex-col gap-px">
              {shown.map((chat) => (
                <ChatListRow
                  key={chat.id}
                  chat={chat}
                  isActive={chat.id === activeChatId}
                  onOpen={() => onOpenChat(chat.id) && onClose()}
                  onDelete={
                    lockedProjectId && chat.projectId === lockedProjectId ? undefined : () => setDoomed(chat)
                  }
                />
              ))}
            </ul>
          </section>
        )}
      </SideDrawer>
      {doomed && (
        <DeleteConfirmDialog
          title="Chat und Projekt löschen"
          body={`„${doomed.projectName || doomed.title}" wirklich löschen?`}
          detail="Der Chat und das Projekt gehören zusammen. Projektordner, Medien und Timeline werden mit gelöscht."
          onClose={() => setDoomed(null)}
          onConfirm={() => {
            // Closes the dialog first; `doomed` keeps its value within this render, so the next
            // line still passes the chat on.
            setDoomed(null)
            onDeleteChat(doomed)
          }}
        />
      )}
    </>
  )
}
