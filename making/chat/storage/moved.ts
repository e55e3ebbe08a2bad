/*
 * Compares the folder that each listed chat has noted with the folder its project has now, and
 * rewrites paths inside messages where the two differ. Moves are collected first and then applied
 * to every listed chat, since a card may name a film of another project.
 */
import { inNewPlace } from '@/common/media'
import { projectChatId } from './ids'
import { guarded, loadChatList } from './list'
import { loadChatMessages, upsertChatMessages } from './messages'

interface Place {
  projectId: string
  projectPath?: string | null
}

/** Cards name films and projects by absolute paths: when a project lies elsewhere by now, those of all chats follow. */
export const followMovedProjects = (projects: readonly Place[]): void =>
  guarded('follow moved projects', undefined, () => {
    const chats = loadChatList()
    const formerly = new Map(chats.map(({ id, projectPath }) => [id, projectPath]))
    // A chat noted at /a whose project now lies at /b gives the pair [/a, /b]. Projects without a
    // listed chat or without a path give none.
    const moves = projects.flatMap(({ projectId, projectPath }) => {
      const former = formerly.get(projectChatId(projectId)!)
      return former && projectPath && former !== projectPath ? [[former, projectPath] as const] : []
    })
    if (moves.length === 0) return
    for (const { id } of chats) {
      const messages = loadChatMessages(id)
      const now = messages.map((message) =>
        moves.reduce((moved, [from, to]) => inNewPlace(moved, from, to), message),
      )
      // Comparing by identity leaves untouched messages out, so a chat without changes is neither
      // written nor announced.
      const changed = now.filter((message, index) => message !== messages[index])
      if (changed.length > 0) upsertChatMessages(id, changed, 'moved')
    }
  })
