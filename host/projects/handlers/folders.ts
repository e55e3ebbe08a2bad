/*
 * Answers what pages ask about folders, about moving, copying and naming projects, and about the
 * trash. The work itself happens in the project manager, whose answers go back as they are;
 * missing options become an empty object on the way.
 */
import { handleAnswering } from '@/host/handlers'
import { followCurrentProject } from '../opening/currentProject'
import {
  copyProject,
  createFolder,
  deleteFolder,
  listFolders,
  listTrashedProjects,
  moveProjectToFolder,
  purgeTrash,
  renameFolder,
  restoreTrashedProject,
  setProjectName,
} from '../projectManager'
import { handleWriting } from './writing'

export function registerFolderHandlers() {
  handleAnswering('folders:create', (_, name, options) => createFolder(name, options ?? {}))
  handleAnswering('folders:list', () => listFolders(), { folders: [] })
  handleAnswering('folders:rename', (_, folderPath, name) => renameFolder(folderPath, name))
  handleAnswering('folders:delete', (_, folderPath, options) => deleteFolder(folderPath, options ?? {}))

  handleAnswering('project:moveToFolder', async (_, projectPath, folderPath) => {
    const answer = await moveProjectToFolder(projectPath, folderPath)
    // A move gives the project another path, so the session hears of both the old and the new one.
    // After a failed move the old path still counts.
    if (answer.success) followCurrentProject(projectPath, answer.projectPath)
    return answer
  })
  handleAnswering('project:copy', (_, projectPath, name) => copyProject(projectPath, name))
  // Goes through `handleWriting`, so a refusal for this path is answered before `setProjectName`
  // runs.
  handleWriting('project:setName', (path, name, options) => setProjectName(path, name, options ?? {}))

  handleAnswering('trash:list', () => listTrashedProjects(), { projects: [] })
  handleAnswering('trash:restore', (_, entryName) => restoreTrashedProject(entryName))
  handleAnswering('trash:purge', (_, options) => purgeTrash(options ?? {}), { removed: 0 })
}
