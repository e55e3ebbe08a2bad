import type { MessageOptions } from '@/common/dialogs'
import { NOT_WHOLE } from '@/host/bridge/longText'
import { failed, pathExists } from '@/host/ground'
import { handleAnswering, handleJob } from '@/host/handlers'
import { archiveProject, linkedPlaces } from '../archive/archive'
import { gatherMedium } from '../assets/gatherMedium'
import { refusalToWrite } from '../opening/currentProject'
import { readJournal, writeJournal } from '../timeline/journal'
import { textFrom } from './sentText'

/** Shows a question; answers the index of its button. */
export type Ask = (question: MessageOptions) => Promise<number>

/** Whether an archive takes along what a project only links to; fails when there shall be none. */
async function takesLinked(projectPath: string, ask: Ask): Promise<boolean> {
  const links = await linkedPlaces(projectPath)
  if (links.length === 0) return false
  const answer = await ask({
    type: 'question',
    title: 'Archivieren',
    message: 'Teile dieses Projekts liegen in anderen Ordnern. Sollen sie mit ins Archiv?',
    detail: links.map(({ name, target }) => `${name} → ${target}`).join('\n'),
    buttons: ['Weglassen', 'Mitnehmen', 'Abbrechen'],
  })
  if (answer === 2) throw new DOMException('Abgebrochen', 'AbortError')
  return answer === 1
}

/** Keeps a project's files together, and what was not saved yet. */
export function registerCareHandlers(ask: Ask) {
  handleAnswering('project:gatherMedium', async (_, projectPath, mediaId, filePath) => {
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : gatherMedium(projectPath, mediaId, filePath)
  })
  handleJob('project:archive', async ({ projectPath, targetPath }, { progress, signal }) =>
    archiveProject(projectPath, targetPath, progress, signal, await takesLinked(projectPath, ask)),
  )
  handleAnswering('timeline:writeJournal', async (page, projectPath, journal) => {
    const text = journal && textFrom(page, journal)
    if (journal && text === null) return NOT_WHOLE
    const refusal = await refusalToWrite(projectPath)
    // Without its disk a project has no other place for what is not saved yet.
    if (refusal && (await pathExists(projectPath))) return failed(refusal)
    await writeJournal(projectPath, text)
    return { success: true as const }
  })
  handleAnswering('timeline:readJournal', async (_, projectPath) => ({
    success: true as const,
    journal: await readJournal(projectPath),
  }))
}
