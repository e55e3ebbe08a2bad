import { failed } from '@/host/ground'
import { handleAnswering, handleJob } from '@/host/handlers'
import { archiveProject } from '../archive/archive'
import { gatherMedium } from '../assets/gatherMedium'
import { createProjectStructure } from '../disk/structure'
import { refusalToWrite } from '../opening/currentProject'
import { readJournal, writeJournal } from '../timeline/journal'

/** Keeps a project's files together, and what was not saved yet. */
export function registerCareHandlers() {
  handleAnswering('project:gatherMedium', async (_, projectPath, mediaId, filePath) => {
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : gatherMedium(projectPath, mediaId, filePath)
  })
  handleJob('project:archive', ({ projectPath, targetPath }, { progress, signal }) =>
    archiveProject(projectPath, targetPath, progress, signal),
  )
  handleAnswering('timeline:writeJournal', async (_, projectPath, journal) => {
    const refusal = await refusalToWrite(projectPath)
    if (refusal) return failed(refusal)
    await writeJournal(projectPath, journal && new TextDecoder().decode(journal))
    return { success: true as const }
  })
  handleAnswering('timeline:readJournal', async (_, projectPath) => ({
    success: true as const,
    journal: await readJournal(projectPath),
  }))
  handleAnswering(
    'project:createStructure',
    async (_, projectName) => createProjectStructure(projectName) as never,
    {
      created: [],
      skipped: [],
      errors: [],
    },
  )
}
