import type { MessageOptions } from '@/common/dialogs'
import { orThrow } from '@/common/results'
import { NOT_WHOLE } from '@/host/bridge/longText'
import { failed } from '@/host/ground'
import { handleAnswering, handleJob } from '@/host/handlers'
import { archiveProject, linkedPlaces } from '../archive/archive'
import { gatherMedium } from '../assets/gatherMedium'
import { isOnlyShown } from '../opening/currentProject'
import { copyProject } from '../shelf/copyProject'
import { readJournal, writeJournal } from '../timeline/journal'
import { keepLastState } from '../timeline/timelineManager'
import { textFrom } from './sentText'
import { handleWriting } from './writing'

/** Shows a question; answers the index of its button. */
export type Ask = (question: MessageOptions) => Promise<number>

/** Whether an archive or a copy takes along what a project only links to; fails when there shall be none. */
async function takesLinked(projectPath: string, title: string, ask: Ask): Promise<boolean> {
  const links = await linkedPlaces(projectPath)
  if (links.length === 0) return true
  const answer = await ask({
    type: 'question',
    title,
    message: 'Teile dieses Projekts liegen in anderen Ordnern. Sollen sie mitkommen?',
    detail: links.map(({ name, target }) => `${name} → ${target}`).join('\n'),
    buttons: ['Weglassen', 'Mitnehmen', 'Abbrechen'],
  })
  if (answer === 2) throw new DOMException('Abgebrochen', 'AbortError')
  return answer === 1
}

/** Keeps a project's files together, and what was not saved yet. */
export function registerCareHandlers(ask: Ask) {
  handleWriting('project:gatherMedium', gatherMedium)
  handleJob('project:archive', async ({ projectPath, targetPath }, { progress, signal }) =>
    archiveProject(
      projectPath,
      targetPath,
      progress,
      signal,
      await takesLinked(projectPath, 'Archivieren', ask),
    ),
  )
  handleJob('project:duplicate', async ({ projectPath, name, place }, { progress: onProgress, signal }) => {
    const withLinked = place !== undefined && (await takesLinked(projectPath, 'Speichern unter', ask))
    return orThrow(await copyProject(projectPath, name, { place, withLinked, onProgress, signal }))
  })
  handleAnswering('timeline:writeJournal', async (page, projectPath, journal) => {
    const text = journal && textFrom(page, journal)
    if (journal && text === null) return NOT_WHOLE
    // While its disk is away, or another computer has it, a project has no other place for what is not saved yet.
    if (isOnlyShown(projectPath)) return failed('Dieses Projekt ist nur zum Lesen geöffnet.')
    await writeJournal(projectPath, text)
    return { success: true as const }
  })
  handleAnswering('timeline:readJournal', async (_, projectPath) => {
    const found = await readJournal(projectPath)
    const keptOther = found?.basedOn ? await keepLastState(projectPath, found.basedOn) : undefined
    return { success: true, journal: found && { ...found, keptOther } }
  })
}
