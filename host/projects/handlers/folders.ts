import { failed } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { followCurrentProject, refusalToWrite } from '../opening/currentProject'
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

export function registerFolderHandlers() {
  handleAnswering('folders:create', (_, name, options) => createFolder(name, options ?? {}))
  handleAnswering('folders:list', () => listFolders(), { folders: [] })
  handleAnswering('folders:rename', (_, folderPath, name) => renameFolder(folderPath, name))
  handleAnswering('folders:delete', (_, folderPath, options) => deleteFolder(folderPath, options ?? {}))

  handleAnswering('project:moveToFolder', async (_, projectPath, folderPath) => {
    const answer = await moveProjectToFolder(projectPath, folderPath)
    if (answer.success) followCurrentProject(projectPath, answer.projectPath)
    return answer
  })
  handleAnswering('project:copy', (_, projectPath, name) => copyProject(projectPath, name))
  handleAnswering('project:setName', async (_, projectPath, name, options) => {
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : setProjectName(projectPath, name, options ?? {})
  })

  handleAnswering('trash:list', () => listTrashedProjects(), { projects: [] })
  handleAnswering('trash:restore', (_, entryName) => restoreTrashedProject(entryName))
  handleAnswering('trash:purge', (_, options) => purgeTrash(options ?? {}), { removed: 0 })
}
